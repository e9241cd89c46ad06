/*
 * Drives the script editor in a browser with real keys, mouse moves and input-method compositions,
 * then compares the copy, the marks and the visible field. Text and marks are read from
 * `window.trial`, the state of the page around the editor, so the tests see what the editor
 * reported and not only what the field shows. One page, one DevTools session and one clock serve
 * every test, and a page load before each test resets the content. As the clock stands still, the
 * page's timers fire only where a test runs it forward.
 */
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { VoiceAnnotation } from '#common/creation/voice.ts'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'
import type {} from './trial/page.tsx'

let page: Page
/** A DevTools session, through which input methods compose. */
let keyboard: CDPSession

beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
  keyboard = await page.context().newCDPSession(page)
  // A frozen clock: however slow the machine is, keystrokes share an undo step and messages stay.
  await page.clock.install({ time: 0 })
  // `pauseAt` only jumps forward, so the target lies an hour past the installed time, which has
  // been running since.
  await page.clock.pauseAt(3_600_000)
})
beforeEach(() => page.goto(trialAddress).then(() => field().waitFor()))
// `page` is undefined if the setup failed before assigning it, hence the optional call.
afterAll(() => page?.context().browser()?.close())

const field = () => page.getByRole('textbox', { name: '配音文案' })
const text = () => page.evaluate(() => window.trial.text)
/** Each mark as the words it covers, or as the place where it stands. */
const marks = () =>
  page.evaluate(() => window.trial.annotations.map(({ type, start, source }) => `${type} ${source || start}`))
/**
 * Text first, then one entry per mark: a pause at 2 in 今天聊厨房 gives ['今天聊厨房', 'pause 2'].
 */
const script = async () => [await text(), ...(await marks())]
const selected = () => page.evaluate(() => getSelection()?.toString())
/**
 * Without `exact`, 停顿 would also match a button such as 修改停顿 1 秒.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const item = (name: string) => page.getByRole('menuitem', { name, exact: true })
const key = (name: string) => page.keyboard.press(name)
const type = (letters: string) => page.keyboard.type(letters)

/**
 * Offsets count code points, so an emoji is one: 今天聊厨 at 1 ends at 5. With no source, start and
 * end coincide and the mark is a point.
 */
const mark = (type: VoiceAnnotation['type'], start: number, source = ''): VoiceAnnotation => ({
  id: `${type}${start}`,
  type,
  start,
  end: start + Array.from(source).length,
  source,
  ...(type === 'pause' && { pause_ms: 600 }),
})

async function give(copy: string, ...annotations: VoiceAnnotation[]) {
  await page.evaluate(script => window.trial.give(script), { text: copy, annotations })
  // React renders later than the call returns. The wait compares the text alone, so a change of
  // marks only would not be waited for.
  await page.waitForFunction(copy => window.trial.text === copy, copy)
}

/** Moves the caret by arrow keys, which also stop at marks between characters, and selects `count` characters. */
async function select(steps: number, count = 0) {
  await field().focus()
  // Steps count from the start of the copy, wherever the caret stood before.
  await key('Control+Home')
  for (let i = 0; i < steps; i++) await key('ArrowRight')
  for (let i = 0; i < count; i++) await key('Shift+ArrowRight')
}

/** Replaces the letters of an unfinished input-method composition; the caret stands behind them, or at `caret`. */
const setLetters = (text: string, caret = text.length) =>
  keyboard.send('Input.imeSetComposition', { text, selectionStart: caret, selectionEnd: caret })
async function spell(letters: string) {
  // Each call replaces the letters before it: n, ni, nih. The composition stays open afterwards.
  for (let i = 1; i <= letters.length; i++) await setLetters(letters.slice(0, i))
}
async function compose(letters: string, written: string) {
  await spell(letters)
  await keyboard.send('Input.insertText', { text: written })
}

/** Where on the screen a character of the field begins. */
const placeOf = (letter: string) =>
  field().evaluate((element, letter) => {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    // The empty loop stops at the first text node that holds the letter; a string split between
    // two nodes is not found.
    while (texts.nextNode() && !texts.currentNode.textContent?.includes(letter));
    const at = texts.currentNode.textContent?.indexOf(letter) ?? 0
    const range = new Range()
    range.setStart(texts.currentNode, at)
    range.setEnd(texts.currentNode, at + letter.length)
    const { left, top, height } = range.getBoundingClientRect()
    // Just inside the left edge, so a press here puts the caret before the character.
    return [left + 2, top + height / 2] as const
  }, letter)

async function drag(from: string, to: string) {
  // Both points lie at left edges, so a drag from 天 to 厨 selects 天聊. Dragged backwards, from 门 to
  // 房, it selects 房, the line break and 再说.
  const [start, end] = [await placeOf(from), await placeOf(to)]
  await page.mouse.move(...start)
  await page.mouse.down()
  await page.mouse.move(...end, { steps: 5 })
  await page.mouse.up()
}

test('what is typed, composed and broken into lines is the copy; the spelling never is', async () => {
  await field().click()
  await type('😀a')
  await key('Enter')
  await spell('nihao')
  expect(await text()).toBe('😀a\n')
  await keyboard.send('Input.insertText', { text: '你好' })
  await type('！')
  expect([await text(), await field().innerText()]).toEqual(['😀a\n你好！', '😀a\n你好！'])
  // The composed 你好 and the typed ！ go in one undo; the line break before them is a step of its
  // own.
  await key('Control+z')
  expect(await text()).toBe('😀a\n')
  await key('Control+z')
  expect(await text()).toBe('😀a')
  await key('Control+Shift+z')
  await key('Control+y')
  expect(await text()).toBe('😀a\n你好！')
})

test('a held key is one step: lines, a run of marks and words, a repeated paste', async () => {
  const hold = async (name: string, times = 3) => {
    // Pressing a key again without releasing it sends a repeat, as a held key does.
    for (let i = 0; i < times; i++) await page.keyboard.down(name)
    await page.keyboard.up(name)
  }
  const given = '一二三四五'
  await give(given, mark('pause', 2), mark('breath', 3))
  // Six stops: 一, 二, the pause, 三, the breath, 四. The next key therefore selects 五, which is
  // copied for the paste below.
  await select(6)
  await key('Shift+ArrowRight')
  await key('Control+c')
  const states = [await script()]
  // The three held line breaks replace 五 and a single Enter adds a fourth. Seven Backspaces then
  // take four line breaks, 四, the breath and 三, which leaves 一二 and the pause.
  const steps = [
    () => hold('Enter'),
    () => key('Enter'),
    () => hold('Backspace', 7),
    async () => {
      await page.keyboard.down('Control')
      await hold('v')
      await page.keyboard.up('Control')
    },
  ]
  for (const step of steps) {
    await step()
    states.push(await script())
  }
  expect(states.at(-1)).toEqual(['一二五五五', 'pause 2'])
  const back = []
  // Reads a state, then undoes one step. If a held key left several steps, the states read here
  // would fall out of line with those recorded.
  for (const _ of states) {
    back.unshift(await script())
    await key('Control+z')
  }
  expect(back).toEqual(states)
})

// The number counts arrow presses, one for the emoji and one for each point mark. 你好！ adds three
// code points, so a mark behind the caret moves from 3 to 6 while one before it stays. Writing
// inside the emphasised word drops its emphasis.
test.each([
  ['before a word', 1, ['😀你好！今天聊厨房', 'emphasis 今天', 'pause 6', 'breath 6']],
  ['inside a word', 2, ['😀今你好！天聊厨房', 'pause 6', 'breath 6']],
  ['behind a word, before a pause', 3, ['😀今天你好！聊厨房', 'emphasis 今天', 'pause 6', 'breath 6']],
  ['between a pause and a breath', 4, ['😀今天你好！聊厨房', 'emphasis 今天', 'pause 3', 'breath 6']],
  ['behind both', 5, ['😀今天你好！聊厨房', 'emphasis 今天', 'pause 3', 'breath 3']],
])('an input method writes %s', async (_, steps, expected) => {
  await give('😀今天聊厨房', mark('emphasis', 1, '今天'), mark('pause', 3), mark('breath', 3))
  await select(steps)
  // Some input methods keep the caret before their letters. These are deleted again.
  await setLetters('n', 0)
  await setLetters('')
  await compose('ni', '你')
  await compose('hao', '好')
  await type('！')
  expect(await script()).toEqual(expected)
})

test('a copy that the page gives while the user spells waits for the input method', async () => {
  await give('旧稿')
  await select(2)
  await spell('ni')
  // Returns although the field still shows the old copy, because it waits for the page's state and
  // not for the field.
  await give('新的文案')
  expect(await field().innerText()).toBe('旧稿ni')
  await setLetters('')
  expect([await text(), await field().innerText()]).toEqual(['新的文案', '新的文案'])
})

test('after a pause is set, typing goes on behind it, and Backspace deletes it like a character', async () => {
  await give('今天聊厨房')
  await select(2)
  await press('停顿')
  await item('长停顿 · 1 秒').click()
  await type('先')
  expect(await script()).toEqual(['今天先聊厨房', 'pause 2'])
  await key('Backspace')
  await key('Backspace')
  expect(await script()).toEqual(['今天聊厨房'])
  // Brings back the pause alone: the two Backspaces were separate steps.
  await key('Control+z')
  await page.getByRole('button', { name: '修改停顿 1 秒' }).waitFor()
  expect(await script()).toEqual(['今天聊厨房', 'pause 2'])
})

test('of a web page only the text comes in, as one step; only text leaves', async () => {
  await page.locator('#web').selectText()
  await key('Control+c')
  await give('今天聊厨房', mark('pause', 1), mark('emphasis', 3, '厨房'))
  // Passes 今, the pause and 天, then selects 聊, which the paste replaces.
  await select(3, 1)
  await key('Control+v')
  await type('了')
  expect(await script()).toEqual(['今天网页里的句子\n第二行了厨房', 'pause 1', 'emphasis 厨房'])
  expect(await field().locator('a, b').count()).toBe(0)
  await key('Control+z')
  await key('Control+z')
  expect(await script()).toEqual(['今天聊厨房', 'pause 1', 'emphasis 厨房'])

  // A pause alone is no text.
  await select(1, 1)
  // The cut removes the pause and leaves an empty text to paste, so the web text copied earlier
  // must not come back.
  await key('Control+x')
  await key('Control+v')
  expect(await script()).toEqual(['今天聊厨房', 'emphasis 厨房'])
  await key('Control+a')
  await key('Control+x')
  expect(await script()).toEqual([''])
  // The words return without their emphasis, since the clipboard carried text only.
  await key('Control+v')
  expect(await script()).toEqual(['今天聊厨房'])
})

test('a drag selects words, also inside a mark; a click on the mark opens its menu', async () => {
  await give('😀今天聊厨房\n再说门店', mark('laughing', 1, '今天聊厨'))
  await drag('天', '厨')
  // A click opens its menu from a timer. Without this step a count of 0 would prove nothing.
  await page.clock.runFor(1)
  expect([await selected(), await page.getByRole('menu').count()]).toEqual(['天聊', 0])
  await press('重音')
  await drag('门', '房')
  await press('重音')
  expect(await marks()).toEqual(['laughing 今天聊厨', 'emphasis 天聊', 'emphasis 房\n再说'])

  await page.mouse.click(...(await placeOf('今')))
  await page.clock.runFor(1)
  await item('删除标注').click()
  expect(await marks()).toEqual(['emphasis 天聊', 'emphasis 房\n再说'])
})

test('the menus work with the keys alone, and their Enter never reaches the copy', async () => {
  await give('面团发酵一夜')
  await select(2, 2)
  await press('读音')
  await page.getByLabel('自定义读音，回车应用').fill(' fā jiào ')
  await key('Enter')
  expect([await script(), await selected()]).toEqual([['面团发酵一夜', 'reading 发酵'], '发酵'])

  await press('停顿')
  await key('ArrowUp')
  expect(await item('长停顿 · 1 秒').evaluate(element => element === document.activeElement)).toBe(true)
  await key('Tab')
  // Above the limit of 10 seconds, so the menu stays open with a message and the value can be
  // overwritten; 2.35 then becomes 2350 ms.
  await type('10.5')
  await key('Enter')
  await page.getByText('停顿为0.05至10秒').waitFor()
  await key('Control+a')
  await type('2.35')
  await key('Enter')
  expect(await text()).toBe('面团发酵一夜')
  expect(await page.evaluate(() => window.trial.annotations)).toMatchObject([
    { reading: 'fā jiào', reading_mode: 'pinyin' },
    { start: 4, pause_ms: 2350 },
  ])

  await press('呼吸')
  await key('Escape')
  expect([await page.getByRole('menu').count(), await selected()]).toEqual([0, '发酵'])
  await key('Shift+Tab')
  await key('End')
  await key('Enter')
  await item('笑声').waitFor()
  await key('Enter')
  expect(await script()).toEqual(['面团发酵一夜', 'reading 发酵', 'pause 4', 'laughter 4'])
})

test('what would pass the limit is refused whole, however it comes', async () => {
  await page.locator('#web').selectText()
  await key('Control+c')
  // Leaves room for two characters. The ten of the web text and the three of 你好吗 are refused as a
  // whole, while 一二三 is typed singly, so 一 and 二 fit and 三 and the line break do not.
  const long = '字'.repeat(4998)
  await give(long)
  await field().focus()
  await key('Control+End')
  await key('Control+v')
  await page.getByText('文案最多5000字').waitFor()
  // The message goes away by a timer, so the frozen clock has to be moved.
  await page.clock.runFor(2500)
  await page.getByText('文案最多5000字').waitFor({ state: 'hidden' })
  await compose('nihaoma', '你好吗')
  await type('一二三')
  await key('Enter')
  expect([await text(), await field().innerText()]).toEqual([`${long}一二`, `${long}一二`])
})
