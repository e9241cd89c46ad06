/*
 * Plays what happens when generated text and the user's own text meet in one article. `begin`
 * stores an article and opens it, `ask` sends an instruction, and `isFree` waits until the work is
 * over; `texts` reads the stored paragraphs, so comparisons cover what was saved and not only what
 * is on the screen. To act in the middle of a generation, a journey orders the local cloud to
 * delay or halt its answer before it asks, and lets it go later. The last journey leaves articles
 * aside and follows a stiff text through scoring, rewriting and copying.
 */
import { expect } from 'vitest'
import { plainText } from '#common/articles/blocks.ts'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { articleBody, openArticle, storedArticle } from './moves.ts'

const lines = ['早上六点，面包房的灯亮了。', '可颂要折叠二十七层。', '这个周末第二只半价。']

/** An article of three paragraphs, opened in the write view. */
async function begin(program: RunningProgram): Promise<void> {
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  // Saving names the revision it builds on, so the article is created first and both ids are taken
  // from the answer.
  const { articleId, revisionId } = await ask('create')
  const blocks = lines.map(text => ({ tag: 'p', children: [{ text }] }))
  await ask('save', { articleId, revisionId, patch: { title: '小满的早晨', blocks } })
  await openArticle(program, articleId)
  await articleBody(program)
    .getByText(lines[1] ?? '')
    .waitFor()
}

/**
 * Returns once the instruction is sent, not when the result is there: the caller waits for that
 * itself.
 */
async function ask(program: RunningProgram, text: string) {
  await program.page.getByRole('textbox', { name: '写作指令' }).fill(text)
  await press(program, '发送写作指令')
}
/**
 * The button for copying the whole text is used as the sign that no generation is under way.
 */
const isFree = (program: RunningProgram) => expect.poll(() => button(program, '复制全文').isEnabled()).toBe(true)
const texts = async (program: RunningProgram) => (await storedArticle(program)).blocks.map(block => plainText([block]))

/** Types these words before the first paragraph, and returns the stored text that holds them. */
async function addWords(program: RunningProgram, words: string): Promise<string[]> {
  await articleBody(program).locator('p').first().click()
  // The click puts the caret somewhere in the middle of the paragraph; Home takes it to the front.
  await program.page.keyboard.press('Home')
  await program.page.keyboard.type(words)
  // Typing reaches the store with a delay, so the stored text is polled before it is returned.
  await expect.poll(async () => (await texts(program))[0]).toContain(words)
  return texts(program)
}

hurriedJourney('only the chosen paragraph changes, and what is typed meanwhile stays', patient, async ({ program }) => {
  const { page, cloud } = program
  await begin(program)
  // Selects a word. A triple click would reach into the next paragraph, and the new text could be selected in its place.
  await articleBody(program)
    .getByText(lines[1] ?? '')
    .dblclick({ position: { x: 30, y: 10 } })
  await ask(program, '把这段写得更具体')
  await isFree(program)
  const changed = await texts(program)
  expect(changed[1]).not.toBe(lines[1])
  // The neighbours and the number of paragraphs are compared as well, so a result that spills over
  // or splits the paragraph fails.
  expect([changed[0], changed[2], changed.length]).toEqual([lines[0], lines[2], 3])

  // The result has taken the place of the selected text.
  const again = '把选中的段落改得更轻松'
  // Without a selection this instruction is refused: the article stays as it is, and the
  // instruction stays in its field to be sent again.
  await ask(program, again)
  await said(program, '请先在正文里选中要修改的段落')
  expect([await texts(program), await page.getByRole('textbox', { name: '写作指令' }).inputValue()]).toEqual([
    changed,
    again,
  ])

  // Ordered before the instruction is sent, or the request could pass before the delay applies.
  const late = cloud.order({ do: 'delay', path: '/v1/assistant/messages' })
  await ask(program, '改得更轻松')
  await late.met
  await articleBody(program)
    .getByText(lines[0] ?? '')
    .click()
  await page.keyboard.press('Home')
  await page.keyboard.type('我自己加的：')
  await expect.poll(async () => (await texts(program))[0]).toBe(`我自己加的：${lines[0]}`)
  late.end()
  // The article was edited during the generation, so the result doesn't overwrite it but waits
  // behind a button.
  await button(program, '使用生成结果').waitFor()
  expect((await texts(program))[0]).toBe(`我自己加的：${lines[0]}`)

  // The next generation doesn't take the waiting result away.
  const next = cloud.order({ do: 'delay', path: '/v1/assistant/messages' })
  await ask(program, '写得更短')
  await next.met
  expect(await button(program, '使用生成结果').isDisabled()).toBe(true)
  next.end()
  await isFree(program)
  const { tasks } = (await program.call('wechatGrowth', { operation: 'state' })) as GrowthState<PublicTask>
  // The first task in review holds the waiting result. It must differ from the stored text before
  // the button is pressed, or the comparison afterwards would prove nothing.
  const waiting = tasks.find(({ status }) => status === 'review')?.result?.blocks?.map(block => plainText([block]))
  expect(await texts(program)).not.toEqual(waiting)
  await press(program, '使用生成结果')
  await expect.poll(() => texts(program)).toEqual(waiting)
  expect(await articleBody(program).textContent()).not.toContain('我自己加的')
  // The instruction is cleared once it has been carried out.
  await expect.poll(() => page.getByRole('textbox', { name: '写作指令' }).inputValue()).toBe('')
  await press(program, '返回')
  await said(program, '我的文章')
})

hurriedJourney('a word that is composed while a text is generated is kept', patient, async ({ program }) => {
  const { page, cloud } = program
  await begin(program)
  const halted = cloud.order({ do: 'article', as: 'halt' })
  await ask(program, '改得更轻松')
  await articleBody(program)
    .getByText(lines[0] ?? '')
    .click()
  await page.keyboard.press('Home')
  const keyboard = await page.context().newCDPSession(page)
  // Begins a composition as an input method does: "xin" stands in the text unconfirmed while the
  // generation shows up, and `insertText` below replaces it with 新.
  await keyboard.send('Input.imeSetComposition', { text: 'xin', selectionStart: 3, selectionEnd: 3 })
  await page.getByRole('region', { name: '正在生成的文案' }).waitFor()
  halted.end()
  await keyboard.send('Input.insertText', { text: '新' })
  await page.keyboard.type('12')
  await page.keyboard.press('Backspace')
  // After the composed 新, typing 12 and deleting one character leaves 新1 before the first line, so
  // keys pressed after the composition count too.
  const own = [`新1${lines[0]}`, ...lines.slice(1)]
  await button(program, '使用生成结果').waitFor()
  await expect.poll(() => texts(program)).toEqual(own)
  await press(program, '返回')
  await press(program, '编辑')
  await expect.poll(() => articleBody(program).locator('p').allTextContents()).toEqual(own)

  const { articleId } = await storedArticle(program)
  await program.restart()
  await openArticle(program, articleId)
  await press(program, '使用生成结果')
  // After a restart both texts must still be there: the result is used first, and restoring then
  // brings back the user's own.
  await press(program, '恢复生成前的正文')
  await expect.poll(() => texts(program)).toEqual(own)
})

hurriedJourney('the text before a rewrite that ended unseen comes back', patient, async ({ program }) => {
  // Only one of the side columns has room.
  await program.page.setViewportSize({ width: 1280, height: 800 })
  await begin(program)
  await press(program, '对话')
  const late = program.cloud.order({ do: 'delay', path: '/v1/assistant/messages' })
  await ask(program, '整篇改得更轻松')
  await late.met
  await press(program, '返回')
  // The answer is let go only after the article is closed, so the rewrite ends with no editor to
  // receive it.
  late.end()
  const { tasks } = (await program.call('wechatGrowth', { operation: 'state' })) as GrowthState<PublicTask>
  const { articleId = '', key = '' } = tasks.at(-1) ?? {}
  const task = async () => (await program.call('wechatGrowth', { operation: 'task', key })) as PublicTask
  await expect.poll(async () => (await task()).status).toBe('succeeded')
  await openArticle(program, articleId)
  await button(program, '恢复生成前的正文').waitFor()
  expect(await texts(program)).not.toEqual(lines)
  // Words are added to the rewrite to tell it from the bare result: undoing the restoration must
  // bring back these words too.
  const rewritten = await addWords(program, '改过的价格')

  await press(program, '恢复生成前的正文')
  await said(program, '已恢复生成前的正文')
  await expect.poll(() => texts(program)).toEqual(lines)
  await press(program, '撤销')
  await expect.poll(() => texts(program)).toEqual(rewritten)
  await button(program, '恢复生成前的正文').waitFor()
  await press(program, '重做')
  await expect.poll(() => texts(program)).toEqual(lines)

  const continued = await addWords(program, '后来写的')
  await press(program, '返回')
  await press(program, '编辑')
  await press(program, '使用生成结果')
  // The button brings back the rewrite with the words typed into it, not the text as it was
  // generated.
  await expect.poll(() => texts(program)).toEqual(rewritten)
  await button(program, '使用生成结果').waitFor({ state: 'detached' })
  await press(program, '恢复生成前的正文')
  // What is restored is the text that was replaced last, with 后来写的 at its front, and not the three
  // original lines.
  await expect.poll(() => texts(program)).toEqual(continued)
})

hurriedJourney('a paid text that was deleted or hastily undone can be used again', patient, async ({ program }) => {
  const { page } = program
  const { articleId } = (await program.call('wechatGrowth', { operation: 'create' })) as GrowthArticle
  await openArticle(program, articleId)
  await ask(program, '写一篇早餐的文章')
  // The new article has no paragraphs, so the first stored one shows that the generated text has
  // arrived.
  await expect.poll(() => texts(program)).not.toEqual([])
  await isFree(program)
  const written = await texts(program)
  await articleBody(program).locator('p').first().click()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.press('Delete')
  await expect.poll(() => texts(program)).toEqual([])
  await press(program, '返回')
  await press(program, '编辑')
  await press(program, '使用生成结果')
  await expect.poll(() => texts(program)).toEqual(written)

  await addWords(program, '早')
  // The two words are typed and stored one after the other, so there are edits older than the
  // rewrite for the undoing below to reach.
  const own = await addWords(program, '安')
  await ask(program, '整篇改得更轻松')
  await isFree(program)
  const rewritten = await texts(program)
  expect(rewritten).not.toEqual(own)
  await articleBody(program).locator('p').first().click()
  for (const _ of [1, 2, 3]) await page.keyboard.press('ControlOrMeta+Z')
  // Typing after an undo usually discards what could be redone, so the rewrite has to come back by
  // the button.
  await page.keyboard.type('我')
  await button(program, '使用生成结果').waitFor()
  await press(program, '使用生成结果')
  await expect.poll(() => texts(program)).toEqual(rewritten)
})

hurriedJourney('a stopped text leaves the old one, and a stopped cover is paid once', patient, async ({ program }) => {
  const { cloud } = program
  await begin(program)
  const halted = cloud.order({ do: 'article', as: 'halt' })
  await ask(program, '改得更轻松')
  await halted.met
  await expect.poll(() => articleBody(program).getAttribute('contenteditable')).toBe('false')
  await press(program, '停止')
  await isFree(program)
  // The rest of the answer is released only after the stop, so anything that still arrives must
  // leave both the editor and the stored text alone.
  halted.end()
  expect(await articleBody(program).locator('p').allTextContents()).toEqual(lines)
  expect(await texts(program)).toEqual(lines)

  // Counts the cover jobs that the cloud has received; a missing entry means none yet.
  const ordered = () => cloud.counts.jobsByKind.poster ?? 0
  const before = ordered()
  const held = cloud.order({ do: 'hold-jobs', kind: 'poster', stage: 'generating' })
  await press(program, '封面生成')
  await expect.poll(ordered).toBe(before + 1)
  await press(program, '停止')
  await isFree(program)
  held.end()
  // The stopped job had already been ordered. Asking again must show its cover and leave the count
  // at one more than before, not two.
  await press(program, '封面生成')
  await said(program, '文章封面')
  expect(ordered()).toBe(before + 1)
})

hurriedJourney('a stiff text is scored, rewritten and copied', patient, async ({ program }) => {
  const { page } = program
  const stiff = '在当今快节奏的时代，小满面包房赋能每一个清晨。我们每天六点开炉，可颂十八块。希望能帮到你。'
  await page.evaluate(() => location.assign('#/wechat-growth/deai'))
  await page.getByRole('textbox', { name: '原文' }).fill(stiff)
  await press(program, '检测分数')
  // Reads the score as text. It appears some time after the button is pressed, so callers poll
  // until it contains a digit.
  const score = (name: string) => page.getByRole('region', { name, exact: true }).locator('footer b').textContent()
  await expect.poll(() => score('原文')).toMatch(/\d/)
  await press(program, '开始改写')
  const rewrite = page.getByRole('textbox', { name: '改写结果' })
  await expect.poll(() => rewrite.inputValue()).toContain('十八块')
  await expect.poll(() => score('改写结果')).toMatch(/\d/)
  // The rewrite must score lower than the original. If either text weren't a plain number,
  // `Number` would give NaN and the comparison would fail.
  expect(Number(await score('改写结果'))).toBeLessThan(Number(await score('原文')))
  await press(program, '复制')
  await said(program, '已复制')
  const copied = await rewrite.inputValue()
  const source = page.getByRole('textbox', { name: '原文' })
  await source.fill('')
  // Pastes into the emptied source field to read the clipboard, which must hold exactly the
  // rewrite.
  await source.press('ControlOrMeta+v')
  expect(await source.inputValue()).toBe(copied)
})
