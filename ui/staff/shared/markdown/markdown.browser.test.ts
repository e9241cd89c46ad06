/*
 * Drives the Markdown field in a real browser, on a trial page that hands its converters and its
 * state out through window.markdownTrial. Some tests call the converters directly with tables of
 * input and expected output; the others put a value in, act with mouse, keyboard, clipboard or
 * input method, and poll the value that comes out. One page serves all the tests and is loaded
 * anew before each, so no text or count carries over.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../../tests/support/trial.ts'
import type {} from './trial/held.ts'

let page: Page
beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
})
beforeEach(async () => {
  await page.goto(trialAddress)
  // Until Trial has rendered once, give and insert do nothing, so a test that began sooner would
  // lose its text.
  await surface().waitFor()
})
afterAll(() => page?.context().browser()?.close())

const surface = () => page.getByRole('textbox', { name: '可编辑的 Markdown' })
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const value = () => page.evaluate(() => window.markdownTrial.value)
/**
 * The value follows an edit only after React has rendered, so it is polled rather than read once.
 */
const holds = (text: string) => expect.poll(value).toBe(text)
async function give(text: string) {
  await page.evaluate(text => window.markdownTrial.give(text), text)
  await holds(text)
}

// Reading and writing back are checked together: list numbers restart at 1 and "-" turns into "*",
// so "3. a" comes back as "1. a", while a single "#" or seven of them stay plain text.
test('the dialect is read as it is written, and comes back', async () => {
  /** The Markdown, its HTML, and the editor's own spelling if that differs. */
  const cases: [string, string, string?][] = [
    ['', '<p><br></p>'],
    ['# a\nb\n####### c', '<p># a<br>b<br>####### c</p>'],
    [
      '## **a**\n> b\n>c\nd',
      '<h2><strong>a</strong></h2><blockquote><p>b<br>c</p></blockquote><p>d</p>',
      '## **a**\n\n> b\n> c\n\nd',
    ],
    ['- a\n\n- b\n1. c', '<ul><li>a</li><li>b</li></ul><ol><li value="1">c</li></ol>', '* a\n* b\n\n1. c'],
    [
      '3. a\n   b\n4. c\n  - d\n\n  - e',
      '<ol><li value="1">a<br>b</li><li value="2">c<ul><li>d</li><li>e</li></ul></li></ol>',
      '1. a\n  b\n2. c\n  * d\n  * e',
    ],
    ['~~a~~ <u>b</u> *c* **d', '<p><s>a</s> <u>b</u> <em>c</em> **d</p>', '~~a~~ <u>b</u> *c* \\*\\*d'],
    ['\\*a\\* \\<u> \\d "&', '<p>*a* &lt;u&gt; \\d &quot;&amp;</p>', '\\*a\\* \\<u> \\d "&'],
    ['  > a\nb > c', '<p>  &gt; a<br>b &gt; c</p>', '  > a\nb > c'],
  ]
  const results = await page.evaluate(
    texts =>
      texts.map(text => [
        window.markdownTrial.markdownToHtml(text),
        window.markdownTrial.toMarkdown(window.markdownTrial.markdownToHtml(text)),
      ]),
    cases.map(([text]) => text),
  )
  expect(results).toEqual(cases.map(([text, html, written = text]) => [html, written]))
})

// Markers are closed and reopened at each line break, an inner mark with the same sign is dropped,
// and words behind a nested list move ahead of it, because list() writes an item's words before
// its sublists.
test('what a browser makes of formats is never written so that it reads otherwise', async () => {
  const cases = [
    ['<b>甲<br>乙</b><b></b>', '**甲**\n**乙**'],
    ['<i>甲<b>乙</b></i>', '*甲乙*'],
    ['甲<b>乙</b>丙<div>丁</div>', '甲**乙**丙\n\n丁'],
    ['<ul><li>价格<p>吐司 12元</p><p>蛋糕 188元</p>现做</li></ul>', '* 价格\n  吐司 12元\n  蛋糕 188元\n  现做'],
    ['<ol><li><p>甲</p><ul><li><div>乙</div><b><p>丙</p></b></li></ul></li></ol>', '1. 甲\n  * 乙\n    **丙**'],
    ['<ul><li>价格<ul><li>吐司</li></ul>现做</li></ul>', '* 价格\n  现做\n  * 吐司'],
  ] as const
  expect(await page.evaluate(list => list.map(([html]) => window.markdownTrial.toMarkdown(html)), cases)).toEqual(
    cases.map(([, text]) => text),
  )
})

test('a clipboard brings what the dialect holds, and nothing that runs', async () => {
  // The two repeated inputs near the end stay under the limit on characters, so they reach the
  // other limits: 5001 empty formats exceed 5000 nodes, and 40 nested elements exceed a depth of
  // 32.
  const cases = [
    [
      '<ol start="5"><li value="5">a</li><li>b</li></ol>',
      '<ol start="5"><li value="5">a</li><li value="6">b</li></ol>',
    ],
    ['<table><tr><td>a</td><th onclick="x">b</th></tr></table>', '<p>a</p><p>b</p>'],
    // As articles are built.
    [
      '<section><h1>价目</h1><section><span>吐司</span></section>\n<section>蛋糕<br>要提前订</section></section>',
      '<p>价目</p><p>吐司</p><p>蛋糕<br>要提前订</p>',
    ],
    ['<ul><li><section>吐司</section> <section>12元</section></li></ul>', '<ul><li>吐司<br>12元</li></ul>'],
    [
      '<section><strong><section>吐司</section></strong><strong><section>蛋糕</section></strong></section>',
      '<p><strong>吐司</strong><br><strong>蛋糕</strong></p>',
    ],
    ['<script>x</script><img src=x onerror=y><a href="z"><b>c</b></a>', '<p><strong>c</strong></p>'],
    // Left open, every format would be repeated in all later paragraphs.
    [
      Array.from({ length: 300 }, (_, index) => `<p><b alt="${index}">a`).join(''),
      '<p><strong>a</strong></p>'.repeat(300),
    ],
    ['<i></i>'.repeat(5001), null],
    [`${'<div>'.repeat(40)}a`, null],
    ['', null],
  ] as const
  expect(
    await page.evaluate(list => list.map(([html]) => window.markdownTrial.sanitizeClipboardHtml(html)), cases),
  ).toEqual(cases.map(([, clean]) => clean))
})

test('only an edit is told, and one that is taken back leaves the text as it was spelt', async () => {
  await give('- 先问需求\n- 再报价')
  await surface().click()
  await page.getByRole('tab', { name: 'Markdown' }).click()
  await page.getByRole('tab', { name: '富文本' }).click()
  await surface().press('Control+End')
  expect(await page.evaluate(() => window.markdownTrial.told)).toBe(0)
  await page.keyboard.type('。')
  await holds('* 先问需求\n* 再报价。')
  await page.keyboard.press('Backspace')
  // The surface reads as it did when loaded, so report() hands back the loaded value with its "-"
  // and not the surface's own spelling.
  await holds('- 先问需求\n- 再报价')

  await page.getByRole('tab', { name: 'Markdown' }).click()
  await surface().fill('- 一\n- 二')
  await page.getByRole('tab', { name: '富文本' }).click()
  await holds('* 一\n* 二')
})

test('paragraphs pasted into a list keep their lines', async () => {
  const paste = (data: Record<string, string>) =>
    surface().evaluate((element, data) => {
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text)
      // The browser inserts nothing for a scripted paste event, so text that arrives was put in by
      // the field's own handler.
      element.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }))
    }, data)
  const lines = ['吐司 12元', '蛋糕 188元', '可颂 15元']
  const clipboards: Record<string, string>[] = [
    { 'text/html': lines.map(line => `<p>${line}</p>`).join('') },
    { 'text/plain': lines.join('\n') },
  ]
  for (const data of clipboards) {
    await give('* 价格：')
    await surface().press('Control+End')
    await paste(data)
    // Waits for the last line, so that the single read below sees the whole paste.
    await expect.poll(value).toContain('可颂')
    // Strips "* " and indents, so it doesn't matter whether a pasted line became an item of its
    // own or a further line of the first.
    const stored = (await value()).split('\n').map(line => line.replace(/^[*\s]+/, ''))
    expect(stored).toEqual(['价格：吐司 12元', '蛋糕 188元', '可颂 15元'])
  }
})

/** Spells a word by an input method, then chooses it. */
async function compose(...spelt: string[]) {
  // Playwright's keyboard can't compose text; the protocol session that can is there only in
  // Chromium.
  const keyboard = await page.context().newCDPSession(page)
  for (const text of spelt)
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await keyboard.send('Input.insertText', { text: spelt.at(-1) ?? '' })
}

test('the caret stays while an input method spells in the middle of a text', async () => {
  await give('欢迎，请问')
  await surface().click()
  await page.keyboard.press('Home')
  for (const _ of [1, 2]) await page.keyboard.press('ArrowRight')
  await compose('g', 'guang', '光临')
  // Goes in wherever the caret was left: had the surface been filled anew during the composition,
  // this could land elsewhere.
  await page.keyboard.type('本店')
  await holds('欢迎光临本店，请问')
})

test.each([
  ['全屏编辑', '', '新品'],
  ['全屏编辑', '先问需求\n\n* 再报', '先问需求\n\n* 再报新品'],
  ['全屏编辑', '**先问**', '**先问新品**'],
  ['加粗', '', '**新品**'],
  ['加粗', '先问', '先问**新品**'],
  ['无序列表', '', '* 新品'],
  ['有序列表', '先问需求\n再报', '先问需求\n\n1. 再报新品'],
])('after "%s" an input method writes on at the end of "%s"', async (tool, text, result) => {
  await give(text)
  // Nothing has been clicked in the text, so the tool itself has to bring the caret to the end.
  await press(tool)
  await compose('x', 'xin', 'xinpin', '新品')
  await holds(result)
})

test('formats, lists and texts that are put in, also over the whole window', async () => {
  await give('甲\n\n乙')
  const insert = (text: string) => page.evaluate(text => window.markdownTrial.insert(text), text)
  await insert('丙*')
  // Inserted text counts as words, not as Markdown, so its asterisk is written escaped.
  await holds('甲\n\n乙丙\\*')
  await press('无序列表')
  await holds('甲\n\n* 乙丙\\*')
  await page.keyboard.press('Control+a')
  await press('加粗')
  await holds('**甲**\n\n* **乙丙\\***')
  await give('标题')
  await page.getByLabel('文本样式').selectOption('h2')
  await holds('## 标题')

  await press('全屏编辑')
  const large = page.getByRole('dialog', { name: '话术约束' })
  // There is no click first: opening the dialog has to leave the focus in the text, with the caret
  // at its end.
  await page.keyboard.type('。')
  await holds('## 标题。')
  await page.keyboard.press('Backspace')
  await large.getByRole('tab', { name: 'Markdown' }).click()
  await insert('一')
  await holds('## 标题一')
  await large.getByRole('button', { name: '退出全屏' }).click()
  await large.waitFor({ state: 'detached' })
  expect(await surface().innerText()).toBe('标题一')
})
