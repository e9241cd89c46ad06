/*
 * Drives the script editor through `editing`, which replaces the clock, the ids and the window
 * size with fixed ones, so that undo steps, marks and menu positions can be predicted. Tests
 * select or write first, then apply marks, and compare the text and a short form of the marks. The
 * last tests call the pure functions for pauses and reading modes directly.
 */
import { expect, test } from 'vitest'
import { createScriptEditor } from './editor.ts'
import { pauseOf, readingModesFor } from './menus.ts'
import { piecesOf } from './script.ts'

const anchor = { left: 100, bottom: 100 }

/** An editor with a clock that stands still, and a field that shows no marks between characters. */
function editing(copy: string) {
  // An object, so that a test can move the time after the editor has been created.
  const clock = { now: 0 }
  let ids = 0
  const editor = createScriptEditor(
    { text: copy, annotations: [] },
    {
      onChange() {},
      onSelection() {},
      now: () => clock.now,
      newId: () => `m${++ids}`,
      windowSize: () => ({ width: 1000, height: 700 }),
    },
  )
  const { read } = editor.store
  const text = () => read().script.text
  // With no points reported, a write drops every mark between characters; only marks on words can
  // survive it.
  const write = (next: string) => editor.handleInput({ text: next, points: new Map() })
  return {
    ...editor,
    clock,
    read,
    text,
    write,
    append: (letters: string) => write(text() + letters),
    select: (start: number, end = start) => editor.remember({ start, end, past: 0 }),
    marks: () => read().script.annotations.map(({ type, start, end, reading }) => `${reading ?? type} ${start}-${end}`),
  }
}

test('keys that follow each other quickly are one step; a rest or another kind of edit begins the next', () => {
  const { clock, append, select, applyAnnotation, undo, text, marks, read } = editing('')
  // Each number is the rest before its key. At 650 ms a key still joins the run, at 651 it begins
  // a new step, so 四 is undone alone.
  for (const [letter, rest] of Object.entries({ 一: 0, 二: 650, 三: 650, 四: 651 })) {
    clock.now += rest
    append(letter)
  }
  select(0, 1)
  applyAnnotation('emphasis')
  // Setting the mark ended the typing run, so this key is a step of its own although the clock
  // hasn't moved.
  append('五')
  const back = Array.from({ length: 4 }, () => {
    undo()
    return [text(), ...marks()]
  })
  expect(back).toEqual([['一二三四', 'emphasis 0-1'], ['一二三四'], ['一二三'], ['']])
  expect(read()).toMatchObject({ canUndo: false, canRedo: true })
  append('新')
  expect(read().canRedo).toBe(false)
})

test('a hundred steps are kept, also past a copy that the page gives', () => {
  const { clock, write, take, undo, text, read } = editing('0')
  // The 101 writes lie a second apart and make 101 steps. The oldest, which held 0, falls out, so
  // undoing ends at 1.
  for (let step = 1; step <= 101; step++) {
    clock.now += 1000
    write(String(step))
  }
  // Taking a copy from the page neither adds a step nor clears the earlier ones.
  take({ text: '另一篇', annotations: [] })
  while (read().canUndo) undo()
  expect(text()).toBe('1')
})

// Offsets count code points, so 今天 stands at 1-3 behind the emoji. Text before it shifts the mark
// to 2-4. The mark goes when its words are split, when the edit is ambiguous, or when its end
// would fall inside a grapheme.
test.each([
  ['before it', '😀啊今天好', ['emphasis 2-4']],
  ['behind it', '😀今天啊好', ['emphasis 1-3']],
  ['inside it', '😀今啊天好', []],
  ['its own first character before it', '😀今今天好', []],
  ['an accent that joins its last character', '😀今天\u0301好', []],
])('a mark on words and writing %s', (_, written, expected) => {
  const { select, applyAnnotation, write, marks } = editing('😀今天好')
  select(1, 3)
  applyAnnotation('emphasis')
  write(written)
  expect(marks()).toEqual(expected)
})

test('the limit counts code points, and a copy that came too long can be shortened', () => {
  const { append, take, write, text, read } = editing('字'.repeat(4998))
  // The family emoji is five code points, three figures and two joiners, which would make 5003.
  // The edit is refused before an undo step is made.
  append('👨‍👩‍👧')
  expect([text().length, read().message?.text, read().canUndo]).toEqual([4998, '文案最多5000字', false])
  // Two code points reach exactly 5000, though the string is 5002 units long.
  append('😀😀')
  expect(text()).toMatch(/😀😀$/u)
  take({ text: '字'.repeat(5005), annotations: [] })
  // Still over the limit, but shorter than the 5005 before it, so it is accepted.
  write('字'.repeat(5004))
  expect(text()).toHaveLength(5004)
})

test('a mark that lacks its words or its place says what is missing', () => {
  const { select, applyAnnotation, openAnnotationMenu, read } = editing('今天')
  const said = (act: () => void) => {
    act()
    return read().message?.text
  }
  // Nothing has been selected yet, so there is no range at all; the later calls have a caret but
  // no words.
  expect(said(() => openAnnotationMenu('pause', anchor))).toBe('请先选词或放置光标')
  select(1)
  expect(said(() => openAnnotationMenu('reading', anchor))).toBe('请先选中要修改读音的词')
  expect(said(() => applyAnnotation('emphasis'))).toBe('请先选中要标注的词语')
  expect(read()).toMatchObject({ menu: null, canUndo: false })
})

test('emphasis on the same words goes away again, on other words it joins; a pause stands behind the selection', () => {
  const { select, applyAnnotation, marks } = editing('今天聊厨房')
  select(0, 2)
  applyAnnotation('emphasis')
  select(1, 3)
  applyAnnotation('emphasis')
  // The selection is still 1-3 after the emphasis, and a pause takes only its end, hence 3-3.
  applyAnnotation('pause', { pause_ms: 300 })
  expect(marks()).toEqual(['emphasis 0-2', 'emphasis 1-3', 'pause 3-3'])
  select(0, 2)
  applyAnnotation('emphasis')
  expect(marks()).toEqual(['emphasis 1-3', 'pause 3-3'])
})

test('a changed mark stays the same mark, and its menu stays inside the window', () => {
  const { select, applyAnnotation, openAnnotationMenu, read } = editing('今天')
  select(1)
  applyAnnotation('pause', { pause_ms: 300 })
  const [mark] = read().script.annotations
  // The caret moves away on purpose: the change must apply to the menu's range at 1, not to the
  // selection.
  select(2)
  // The mark is passed twice, as the range and as the mark to replace. In a window of 1000 by 700,
  // x is capped at 1000 - 330 = 670 and y at 700 - 350 = 350.
  openAnnotationMenu('pause', { left: 990, bottom: 690 }, mark, mark)
  expect(read().menu).toMatchObject({ x: 670, y: 350 })
  applyAnnotation('pause', { pause_ms: 1000 })
  expect(read()).toMatchObject({ menu: null, script: { annotations: [{ ...mark, pause_ms: 1000 }] } })
})

test('a word has one reading; one for the whole copy leaves out words that have another', () => {
  const { select, applyAnnotation, marks, read } = editing('😀银行，行走，行家，行')
  const readAs = (reading: string, start: number, end: number, everywhere = false) => {
    select(start, end)
    applyAnnotation('reading', { reading }, everywhere)
  }
  readAs('yín', 1, 2)
  readAs('xíng zǒu', 4, 6)
  readAs('xíng', 2, 3)
  // Replaces xíng at 2-3 and adds copies at 7-8 and 10-11. The 行 at 4 is left out because the
  // reading of 行走 covers it.
  readAs('háng', 2, 3, true)
  expect(marks()).toEqual(['yín 1-2', 'xíng zǒu 4-6', 'háng 2-3', 'háng 7-8', 'háng 10-11'])
  // Each copy needs its own id, since marks are replaced and removed by id.
  expect(new Set(read().script.annotations.map(({ id }) => id)).size).toBe(5)
})

test('marks that overlap show together, a click means the reading, and pauses stand in the order of their making', () => {
  const { select, applyAnnotation, read } = editing('一二三四')
  select(0, 3)
  applyAnnotation('emphasis')
  select(1, 2)
  applyAnnotation('reading', { reading: 'èr' })
  applyAnnotation('sigh')
  applyAnnotation('breath')
  const { text, annotations } = read().script
  // The reversed list shows that the result doesn't depend on array order: pauses are sorted by
  // their `order`, and a reading owns its text even when emphasis covers it too.
  const shown = piecesOf({ text, annotations: annotations.toReversed() }).map(piece =>
    piece.kind === 'point' ? piece.mark.type : [piece.text, piece.marks.length, piece.owner?.type],
  )
  expect(shown).toEqual([
    ['一', 1, 'emphasis'],
    ['二', 2, 'reading'],
    'sigh',
    'breath',
    ['三', 1, 'emphasis'],
    ['四', 0, undefined],
  ])
})

test('a pause that is typed lies between 0.05 and 10 seconds', () => {
  // Both limits are included. The empty string parses to NaN, which fails both comparisons and
  // gives undefined.
  const typed = ['0.04', '0.05', '2.35', '10', '10.5', '']
  expect(typed.map(pauseOf)).toEqual([undefined, 50, 2350, 10_000, undefined, undefined])
})

// Pinyin is kept only where it is offered; elsewhere the first mode on offer takes over. For
// yue-CN that is the replacement text, which isn't tied to a language.
test.each([
  ['zh-CN', ['pinyin', 'replacement'], 'pinyin'],
  ['en', ['cmu', 'replacement'], 'cmu'],
  ['yue-CN', ['replacement'], 'replacement'],
])('a reading in pinyin is changed under %s', (profile, modes, mode) => {
  const { offered, chosen } = readingModesFor(profile, 'pinyin')
  expect([offered.map(each => each.mode), chosen?.mode]).toEqual([modes, mode])
})
