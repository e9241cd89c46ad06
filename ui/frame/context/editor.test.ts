/*
 * Drives the context editor through a fake bridge and checks the state that it shows after each
 * step. Requests wait in a queue until a test takes the oldest one and answers or fails it, so a
 * test can type, close or ask again while a request is under way. Most tests start from an editor
 * that has loaded a document; one starts with edits of an earlier session instead. The last test
 * needs no editor and checks the plain rules for addresses, limits and fields.
 */
import { expect, test } from 'vitest'
import type { MyContextDocument } from '#common/bridge/index.ts'
import {
  canAddCategory,
  createContextEditor,
  isDirty,
  selectedOf,
  targetCategory,
  validateContextValues,
} from './editor.ts'

const own = 'a'.repeat(32)

/**
 * Builds new objects at each call, so a test may alter its document without touching another's.
 * `more` replaces whole properties: `categories` given there take the place of both presets and
 * aren't added to them.
 */
function documentWith(name: string, more: Partial<MyContextDocument> = {}): MyContextDocument {
  return {
    categories: [
      { id: 'ip', title: 'IP 信息', preset: true, values: { name, background: '', description: '' } },
      { id: 'pains', title: '客户痛点', preset: true, values: { pains: '排队' } },
    ],
    updated_at: 0,
    writable: true,
    ...more,
  }
}

type Unsaved = Parameters<typeof createContextEditor>[0]['unsaved']

/** An editor whose bridge calls stay pending until the test answers them. */
function create(unsaved?: Unsaved) {
  const calls: { sent: unknown[]; answer(document: MyContextDocument): void; fail(error: Error): void }[] = []
  // All three bridge methods share this function, so `sent` holds the arguments but not the
  // method: a read has none, an addition has the title, a save has the id and the values.
  const call = (...sent: unknown[]) =>
    new Promise<MyContextDocument>((answer, fail) => void calls.push({ sent, answer, fail }))
  const notices: string[] = []
  const editor = createContextEditor({
    bridge: () => ({ readMyContext: call, saveMyContextCategory: call, addMyContextCategory: call }),
    stored: () => notices.push('stored'),
    unsaved,
  })
  const next = () => {
    const waiting = calls.shift()
    if (!waiting) throw new Error('Nothing was asked')
    return waiting
  }
  return { editor, next, calls, notices }
}

/**
 * `load` reaches the bridge before its first await, so its request is already queued when `next`
 * runs. Awaiting `loaded` afterwards makes sure the document is in the state.
 */
async function open(document = documentWith('小满')) {
  const opened = create()
  const loaded = opened.editor.load('ip')
  opened.next().answer(document)
  await loaded
  return opened
}

test('edits are given up only when the user agrees', async () => {
  const { editor, next } = await open()
  editor.edit('name', '小')
  // Typing the stored text again makes the editor clean, because only the texts are compared and
  // not whether anything was typed.
  editor.edit('name', '小满')
  expect(isDirty(editor.read())).toBe(false)

  editor.edit('name', '阿南')
  const ways: [() => void, string][] = [
    [() => editor.choose('pains'), '内容尚未保存，是否放弃修改？'],
    [() => editor.chooseTab('images'), '内容尚未保存，是否放弃修改？'],
    [() => editor.refresh(), '刷新会放弃尚未保存的修改，是否继续？'],
    [() => editor.startAdding(), '内容尚未保存，是否放弃修改并新增分类？'],
  ]
  // Each refusal must leave the state as it was, since the next way starts from the same unsaved
  // name.
  for (const [way, text] of ways) {
    way()
    expect(editor.read().question?.text).toBe(text)
    editor.answer(false)
    expect(editor.read()).toMatchObject({
      selectedId: 'ip',
      tab: 'context',
      newTitle: null,
      busy: null,
      question: null,
    })
    expect(editor.read().values.name).toBe('阿南')
  }

  editor.choose('pains')
  editor.answer(true)
  expect(editor.read().values).toEqual({ pains: '排队' })
  // No question this time: the agreed switch left `values` equal to `saved`. The stored name comes
  // back, so the edit is really gone.
  editor.choose('ip')
  expect(editor.read()).toMatchObject({ question: null, values: { name: '小满' } })

  editor.edit('name', '阿南')
  editor.refresh()
  editor.answer(true)
  next().answer(documentWith('别处改的'))
  // The name hasn't changed since the refresh was sent, so the stored text replaces it. `refresh`
  // returns no promise to await, hence the polling.
  await expect.poll(() => editor.read().values.name).toBe('别处改的')
})

test('a save sends exactly the trimmed fields and keeps what was typed meanwhile', async () => {
  const { editor, next, notices } = await open()
  editor.edit('name', ' 阿南 ')
  editor.edit('background', '十二年')
  const saving = editor.save()
  // Typed after the request took its copy of the values, so it must be missing from what is sent
  // and still be there after the answer.
  editor.edit('background', '十二年面包师')
  const { sent, answer } = next()
  expect(sent).toEqual(['ip', { name: '阿南', background: '十二年', description: '' }])
  const document = documentWith('阿南')
  document.categories[0] = { ...document.categories[0], values: sent[1] } as MyContextDocument['categories'][number]
  answer(document)
  expect(await saving).toBe(true)
  // The name is unchanged since sending and takes the stored, trimmed text. The background went
  // from "十二年" to "十二年面包师" meanwhile, so the typed text stays.
  expect(editor.read().values).toEqual({ name: '阿南', background: '十二年面包师', description: '' })
  // The stored "十二年" differs from the text in the field, but it is this save's own text and so
  // doesn't count as a change from elsewhere.
  expect(editor.read().others).toEqual({})
  expect(isDirty(editor.read())).toBe(true)
  expect(notices).toEqual(['stored'])
})

test('a save that fails keeps the edits and says why', async () => {
  const { editor, next, calls, notices } = await open()
  editor.edit('name', '阿南')
  const saving = editor.save()
  next().fail(new Error("Error invoking remote method 'dovrel:my-context-save': Error: 云端连接中断"))
  expect(await saving).toBe(false)
  expect(editor.read()).toMatchObject({ error: '云端连接中断', busy: null, values: { name: '阿南' } })
  expect(isDirty(editor.read())).toBe(true)

  editor.edit('name', '名'.repeat(121))
  // Can be awaited without an answer because 121 characters exceed the limit of 120 and validation
  // fails before the bridge is called.
  expect(await editor.save()).toBe(false)
  expect(editor.read().error).toBe('IP 名称不能超过 120 字或包含无效字符。')
  expect([calls, notices]).toEqual([[], []])
})

test('edits of a session that has ended are put into the newest texts', async () => {
  const values = { name: '阿南', background: '', description: '十二年' }
  const { editor, next } = create({
    selectedId: 'ip',
    values,
    saved: { name: '小满', background: '', description: '' },
    others: {},
  })
  // With no document yet and unsaved edits, the editor keeps to the category of those edits, so
  // "pains" is not opened, neither now nor by the later refresh.
  const failed = editor.load('pains')
  next().fail(new Error('云端连接中断'))
  await failed
  // Needs no question: nothing is given up.
  editor.refresh()
  const document = documentWith('别处改的')
  Object.assign(document.categories[0]?.values ?? {}, { background: '别处写的' })
  next().answer(document)
  await expect.poll(() => editor.read().document).toBe(document)
  // Each field is compared with the text its edit began from: name and description were edited and
  // stay, while the untouched background takes the newer stored text.
  expect(editor.read()).toMatchObject({ selectedId: 'ip', values: { ...values, background: '别处写的' } })
  // The newer name isn't hidden without a word, and neither of the two gets lost.
  expect(editor.read().others).toEqual({ name: '别处改的' })
  editor.exchange('name')
  expect(editor.read()).toMatchObject({ values: { name: '别处改的' }, others: { name: '阿南' } })
  editor.exchange('name')
  editor.discard()
  expect(editor.read().values).toEqual({ name: '别处改的', background: '别处写的', description: '' })
})

test('a new category is shown as soon as it exists', async () => {
  const { editor, next, calls } = await open()
  editor.startAdding()
  editor.nameNew(' 品牌故事 ')
  const adding = editor.add()
  // Has no effect while the addition is running, so the title stays, with its spaces, until the
  // outcome is known.
  editor.stopAdding()
  expect(editor.read().newTitle).toBe(' 品牌故事 ')
  next().answer(documentWith('小满'))
  // Adding first reads the current document. The title is sent only after that answer has been
  // handled, hence the polling.
  await expect.poll(() => calls).toMatchObject([{ sent: ['品牌故事'] }])
  const { answer } = next()
  const added = { id: own, title: '品牌故事', preset: false, values: { content: '' } }
  answer(documentWith('小满', { categories: [...documentWith('小满').categories, added] }))
  await adding
  expect(selectedOf(editor.read())).toEqual(added)
  expect(editor.read().newTitle).toBeNull()
})

test('a category is added once, also when its answer was lost and the user begins anew', async () => {
  const { editor, next, calls } = await open()
  const add = () => {
    editor.startAdding()
    editor.nameNew('品牌故事')
    return editor.add()
  }
  const first = add()
  next().answer(documentWith('小满'))
  await expect.poll(() => calls).toMatchObject([{ sent: ['品牌故事'] }])
  next().fail(new Error('云端连接中断'))
  await first
  // Works here because the failure has ended the busy state; it clears the title, so the second
  // attempt starts from nothing.
  editor.stopAdding()

  const second = add()
  const added = { id: own, title: '品牌故事', preset: false, values: { content: '' } }
  next().answer(documentWith('小满', { categories: [...documentWith('小满').categories, added] }))
  await second
  // The second attempt finds the title on the last category and selects it. The empty queue shows
  // that no second addition was sent.
  expect([selectedOf(editor.read()), editor.read().newTitle, calls]).toEqual([added, null, []])
})

test('a document that may only be read is never written', async () => {
  const { editor, calls } = await open(documentWith('小满', { writable: false }))
  editor.edit('name', '阿南')
  expect(await editor.save()).toBe(false)
  editor.startAdding()
  // The question stays null although the name was edited, because the check for writing comes
  // before the one for unsaved edits.
  expect([editor.read().question, editor.read().newTitle, calls]).toEqual([null, null, []])
})

test('an answer that comes after the page was left, or after a newer one was asked for, changes nothing', async () => {
  const { editor, next } = await open()
  const first = editor.load('ip')
  const second = editor.load('ip')
  // This answers the older request. It is dropped, and the editor stays busy because the newer one
  // is still pending.
  next().answer(documentWith('旧'))
  expect(await first).toBe(false)
  expect(editor.read()).toMatchObject({ busy: 'reading', values: { name: '小满' } })
  editor.close()
  next().answer(documentWith('新'))
  expect(await second).toBe(false)
  expect(editor.read().values.name).toBe('小满')
})

test('the address names the category; the user may have twelve of their own', () => {
  expect(targetCategory({})).toBe('ip')
  expect(targetCategory({ section: 'memory' })).toBe('other-memory')
  expect(targetCategory({ category: 'ip', section: 'memory' })).toBe('ip')
  const category = { id: own, title: '', preset: false, values: {} }
  const withOwn = (count: number) => documentWith('', { categories: Array(count).fill(category) })
  expect([canAddCategory(withOwn(11)), canAddCategory(withOwn(12))]).toEqual([true, false])
  // Fields that the category doesn't have, such as `name` here, are left out, and a text of spaces
  // alone becomes empty.
  expect(validateContextValues(category, { content: '  ', name: 'x' })).toEqual({ content: '' })
  expect(() => validateContextValues(category, { content: 'a\0b' })).toThrow('内容不能超过 2000 字或包含无效字符。')
})
