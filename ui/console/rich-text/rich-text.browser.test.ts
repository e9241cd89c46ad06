/*
 * Drives the editor in a real browser, on the page from the `trial` folder, and checks the HTML
 * that its form would store. The helpers act on the surface and read the result through
 * `window.richTrial`; `holds` polls, because a change reaches the React state a little after the
 * key press or event. The tests share one page, which is loaded anew before each of them, so text,
 * recorded requests and switches start fresh. The first two tests call the sanitizer directly,
 * without the editor.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'
import type {} from './trial/held.ts'

let page: Page
/**
 * An id the sanitizer accepts: 32 small letters. The same id in capitals or with 31 characters is
 * dropped in the first test.
 */
const id = 'a'.repeat(32)

beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
})
beforeEach(async () => {
  // `crypto.randomUUID` needs a secure origin.
  await page.goto(trialAddress.replace('http:', 'https:'))
  // The surface appears once React has drawn, and by then `value` and `give` no longer throw.
  await surface().waitFor()
})
// The optional chaining avoids a second error here if `beforeAll` failed before there was a page.
afterAll(() => page?.context().browser()?.close())

const surface = () => page.getByRole('textbox', { name: '富文本内容' })
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const value = () => page.evaluate(() => window.richTrial.value())
/**
 * The live markup, which can hold more than the stored value, such as the `src` of a loaded
 * picture.
 */
const shown = () => surface().evaluate(element => element.innerHTML)
const holds = (html: string) => expect.poll(value).toBe(html)

async function give(html: string) {
  await page.evaluate(html => window.richTrial.give(html), html)
  await expect.poll(value).toBe(html)
}
/** Selects a word on the surface, or puts the caret behind it. */
const select = (word: string, caret = false) =>
  surface().evaluate(
    (element, [word, caret]) => {
      // Searches one text node at a time and takes the first match, so a word that formatting
      // splits over two nodes isn't found.
      const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
      while (texts.nextNode()) {
        const at = texts.currentNode.textContent?.indexOf(word) ?? -1
        if (at < 0) continue
        element.focus()
        const end = at + word.length
        // For 甲 in 甲乙 the offsets are 0 and 1: a selection runs from 0 to 1, a caret has both ends
        // at 1.
        getSelection()?.setBaseAndExtent(texts.currentNode, caret ? end : at, texts.currentNode, end)
        return
      }
      throw new Error(`No ${word}`)
    },
    [word, caret] as const,
  )
/**
 * Sends a scripted event with its own data, so the system clipboard isn't involved. The browser
 * inserts nothing by itself for such an event; a change must come from the editor's handlers.
 */
const transfer = (kind: 'paste' | 'drop', data: Record<string, string>) =>
  surface().evaluate(
    (element, [kind, data]) => {
      const content = new DataTransfer()
      for (const [type, text] of Object.entries(data)) content.setData(type, text)
      const more = { bubbles: true, cancelable: true }
      element.dispatchEvent(
        kind === 'paste'
          ? new ClipboardEvent(kind, { ...more, clipboardData: content })
          : new DragEvent(kind, { ...more, dataTransfer: content }),
      )
    },
    [kind, data] as const,
  )

test('only the small part of HTML survives', async () => {
  const long = 'x'.repeat(3000)
  // Pairs of input and result. Among them, a colour given by name leaves a bare `<span>`,
  // `width="0100"` goes because of its leading zero while `height="9999"` stays, and a description
  // of 3000 characters is cut to 2000. Inputs named `tagName` and `nodeType` hide these properties
  // of their form, and the words around it must survive that.
  const cases = [
    ['<b>x</b><i>y</i><div>z</div>', '<strong>x</strong><em>y</em><p>z</p>'],
    ['<font color="#f00">x</font>', '<span style="color: rgb(255, 0, 0);">x</span>'],
    ['<span style="color:#E03E2D;font-size:9px" class="a">x</span>', '<span style="color: rgb(224, 62, 45);">x</span>'],
    ['<span style="color:red">x</span><a href="javascript:1">y</a><u>z</u>', '<span>x</span>yz'],
    ['<script>1</script><style>a{}</style><iframe>b</iframe><svg><text>c</text></svg><!--d--><button>e</button>', 'e'],
    [`<img src="x" onerror="1"><img data-asset-id="${id.toUpperCase()}"><img data-asset-id="${id.slice(1)}">`, ''],
    [
      `<img data-asset-id="${id}" alt="${long}" width="0100" height="9999" src="https://a.cn">`,
      `<img data-asset-id="${id}" alt="${long.slice(0, 2000)}" height="9999">`,
    ],
    ['a<form><input name="tagName"><input name="nodeType"></form>b', 'ab'],
    ['&lt;b&gt; & 🏴‍☠️', '&lt;b&gt; &amp; 🏴‍☠️'],
    ['y'.repeat(25_000), 'y'.repeat(20_000)],
  ] as const
  const clean = (list: readonly string[], pasted: boolean) =>
    page.evaluate(([list, pasted]) => list.map(html => window.richTrial.sanitizeRichHtml(html, null, pasted)), [
      list,
      pasted,
    ] as const)
  const results = await clean(
    cases.map(([html]) => html),
    false,
  )
  expect(results).toEqual(cases.map(([, result]) => result))
  // Cleaning a result again must change nothing, so the `rgb()` colours and escaped characters
  // that the sanitizer writes have to be valid input for it too.
  expect(await clean(results, false)).toEqual(results)
  // Pasted HTML also loses its colours, and headings, list items and table rows become paragraphs.
  // The cells of a row are joined by a space, unless one holds several paragraphs, like 甲 and 乙:
  // then each stands alone.
  const pasted = [
    ['<b><span style="color:rgb(1, 2, 3)">x</span></b>', '<strong>x</strong>'],
    [
      '<h2>价格</h2><ul><li>吐司</li><li><p>蛋糕</p><p>现做</p></li></ul>',
      '<p>价格</p><p>吐司</p><p>蛋糕</p><p>现做</p>',
    ],
    ['<ol><li>甲<ul><li>乙</li></ul>丙</li><li>丁</li></ol>', '<p>甲</p><p>乙</p><p>丙</p><p>丁</p>'],
    [
      '<table><tr><th>吐司</th><td><p>12元</p></td></tr><tr><td>蛋糕</td><td>188元</td></tr></table>',
      '<p>吐司 12元</p><p>蛋糕 188元</p>',
    ],
    ['<table><tr><td><p>甲</p><p>乙</p></td><td>丙</td></tr></table>', '<p>甲</p><p>乙</p><p>丙</p>'],
    ['<section><section>甲</section><section><b>乙</b>丙</section></section>', '<p>甲</p><p><strong>乙</strong>丙</p>'],
  ] as const
  expect(
    await clean(
      pasted.map(([html]) => html),
      true,
    ),
  ).toEqual(pasted.map(([, result]) => result))
})

test('no message is short enough to stop the page', async () => {
  // Leaves formatting tags open, which an HTML parser opens again in each following `<p>`. It does
  // so for at most three identical tags, so `at` makes them differ. The 190 `<i>` tags take 1,223
  // characters with their `<p>`, which leaves room for 4,694 times `<p>x`; opening all tags again
  // in each would make about 890,000 elements.
  const open = (count: number, tag: (at: number) => string) =>
    `<p>${Array.from({ length: count }, (_, at) => tag(at)).join('')}`
  const hostile = [open(1500, at => `<b ${at}>`), open(190, at => `<i ${at}>`), open(9, () => '<b><i><u><s>')]
  const sizes = await page.evaluate(
    list => list.map(start => window.richTrial.sanitizeRichHtml(start.padEnd(20_000, '<p>x')).length),
    hostile,
  )
  // An input of 20,000 characters must grow to less than 25 times its length, and the time limit
  // of the test covers the work.
  expect(Math.max(...sizes)).toBeLessThan(500_000)
}, 20_000)

test('colours come and go in one step, and leave bold text bold', async () => {
  await surface().click()
  await page.keyboard.type('今天有新品')
  await select('新品')
  for (const key of ['Control+u', 'Control+b']) await page.keyboard.press(key)
  expect(await shown()).not.toContain('<u>')
  await press('展开字体颜色')
  await page.getByRole('menuitemradio', { name: '红色', exact: true }).click()
  await page.getByRole('button', { name: '字体颜色 红色' }).waitFor()
  // Kept as a whole, because a single undo below has to bring back exactly this markup.
  const colored = await value()
  expect(colored).toContain('color: rgb(224, 62, 45)')

  await select('新品')
  await press('展开字体颜色')
  await page.getByRole('menuitem', { name: '移除颜色' }).click()
  await holds('今天有<strong>新品</strong>')
  await page.getByRole('button', { name: '字体颜色 黑色' }).waitFor()
  await press('撤销')
  await holds(colored)
  await page.keyboard.press('Control+y')
  await holds('今天有<strong>新品</strong>')

  // The caret in bold text: what follows stays bold.
  await select('新品', true)
  await press('展开字体颜色')
  await page.getByRole('menuitem', { name: '移除颜色' }).click()
  await page.keyboard.type('哦')
  await holds('今天有<strong>新品哦</strong>')
})

test('a colour of one’s own, and an emoji where the selection was', async () => {
  await give('开门了')
  await select('开门')
  await press('展开字体颜色')
  await page.getByRole('menuitem', { name: '自定义颜色' }).click()
  const hex = page.getByLabel('十六进制颜色代码')
  // Four digits are an unfinished code, so it can't be saved. Six digits are accepted without the
  // number sign.
  await hex.fill('#2dc2')
  expect(await page.getByRole('button', { name: '保存' }).isDisabled()).toBe(true)
  await hex.fill('2dc26b')
  // Home takes the saturation to zero and keeps the brightness, so the largest channel, c2, fills
  // all three. End takes it to the full: the smallest channel falls to 00 and blue becomes (107 −
  // 45) / (194 − 45) × 194 ≈ 81, which is 51 in hexadecimal. The hue must outlast the grey in
  // between, which has none.
  await page.getByLabel('饱和度和明度').press('Home')
  expect(await hex.inputValue()).toBe('c2c2c2')
  await page.getByLabel('饱和度和明度').press('End')
  expect(await hex.inputValue()).toBe('00c251')
  await hex.fill('2dc26b')
  await press('保存')
  await page.getByRole('button', { name: '字体颜色 绿色' }).waitFor()
  await holds('<span style="color: rgb(45, 194, 107);">开门</span>了')

  await select('了', true)
  await press('Emojis')
  await page.getByLabel('搜索表情').fill('HEART')
  await page.getByRole('button', { name: 'heart', exact: true }).click()
  await holds('<span style="color: rgb(45, 194, 107);">开门</span>了❤️')
  // There is no click before this, so the text must have got the focus back from the dialog, with
  // the caret behind the emoji.
  await page.keyboard.type('！')
  await expect.poll(value).toMatch(/了❤️！$/)
})

test('what is pasted or dropped brings its words, not its looks', async () => {
  await give('开头')
  await select('开头', true)
  // The line breaks between blocks have to vanish, while the one within the list item becomes a
  // space.
  const copied = `<html>\r\n<body>\r\n<!--StartFragment--><p style="color:red">第一<a href="https://a.cn">段</a></p>\n\n  <ul>\n <li><b>第二</b>\n段</li>\n</ul><img src="https://a.cn/b.png"><!--EndFragment-->\r\n</body></html>`
  await transfer('paste', { 'text/html': copied, 'text/plain': '不用' })
  await expect.poll(value).toContain('第一段')
  expect(await value()).not.toMatch(/\n|span|href|img|不用/)
  expect(await value()).toMatch(/<strong>第二<\/strong> 段/)
  // A spreadsheet marks the rows inside their table.
  const cells =
    '\r\n <col width=64>\r\n <tr>\r\n  <td>吐司</td>\r\n  <td>12元</td>\r\n </tr>\r\n <tr><td>蛋糕</td><td>188元</td></tr>'
  await give('')
  await transfer('paste', { 'text/html': `<table>\r\n<!--StartFragment-->${cells}\r\n<!--EndFragment-->\r\n</table>` })
  await holds('<p>吐司 12元</p><p>蛋糕 188元</p>')
  // A word processor marks nothing.
  const whole =
    '<html>\n<head>\n\t<meta charset="utf-8">\n\t<title></title>\n</head>\n<body lang="zh-CN">\n<p>吐司</p>\n</body>\n</html>\n'
  await give('')
  await transfer('paste', { 'text/html': whole })
  await holds('<p>吐司</p>')
  await give('甲乙')
  await select('甲', true)
  // A drop counts as plain text even if it brings HTML, so the tags arrive as visible, escaped
  // characters.
  await transfer('drop', { 'text/plain': '<b>丙</b>', 'text/html': '<b>丙</b>' })
  await holds('甲&lt;b&gt;丙&lt;/b&gt;乙')

  // A picture of the message itself is kept, however large its bytes are; one from elsewhere doesn't replace the
  // selection.
  const picture = `<img data-asset-id="${id}" alt="可颂">`
  const bytes = `src="data:image/png;base64,${'A'.repeat(50_000)}"`
  await give('甲乙')
  await select('乙')
  // Neither a picture without an asset id nor an empty drop may touch the selection: 乙 must still
  // be selected for the next paste to replace it.
  await transfer('paste', { 'text/html': `<img ${bytes}>` })
  await transfer('drop', {})
  // The raw HTML has over 55,000 characters and would be refused; it passes because the length is
  // taken after `pastedHtml`. The 5000 line breaks shrink to one space.
  await transfer('paste', { 'text/html': `${picture.replace('>', ` ${bytes}>`)}${'\n'.repeat(5000)}丙` })
  await holds(`甲${picture} 丙`)

  // Right after the key press that selects, as happens when the page is busy.
  await surface().evaluate(element => {
    // Selecting and pasting share one script run, so no `selectionchange` event arrives in
    // between. The editor has to read the selection as it is when the paste comes.
    getSelection()?.selectAllChildren(element)
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '全换')
    element.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }))
  })
  await holds('全换')
})

test('nothing is cut from a message that is full', async () => {
  // Leaves room for two characters, so of the typed "abc" the last is refused.
  const full = 'x'.repeat(19_998)
  await give(full)
  await surface().press('Control+End')
  await page.keyboard.type('abc')
  await holds(`${full}ab`)
  await page.getByText('消息最长 20000 个字符').first().waitFor()
  // At 20,000 characters nothing more may come in, and bold would add the 17 characters of its two
  // tags.
  await transfer('paste', { 'text/plain': '更多' })
  await page.keyboard.press('Control+a')
  await press('粗体')
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Control+End')
  // Composed input, as for Chinese, is sent over the DevTools protocol, which ties this test to
  // Chromium. The browser doesn't let a page cancel a composition in advance, so the text has to
  // be right again afterwards.
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: '面包', selectionStart: 2, selectionEnd: 2 })
  await keyboard.send('Input.insertText', { text: '面包' })
  await holds(`${full}ab`)
  await page.keyboard.press('Backspace')
  await holds(`${full}a`)
  // Exactly 20,000 characters, the last two of them selected. Typing over them gives 19,999, so it
  // must be admitted, although a check that ignored the selection would refuse it.
  await give(`${full}尾巴`)
  await select('尾巴')
  await page.keyboard.type('。')
  await holds(`${full}。`)
})

test('a click on a picture selects it: an emoji and a new line go behind it, and Backspace takes it away', async () => {
  const picture = `<img data-asset-id="${id}" alt="可颂">`
  await give(`新品${picture}19.9元`)
  // The caret starts at the far end, so the emoji lands behind the picture only if the click has
  // moved the selection.
  await select('元', true)
  await surface().locator('img').click()
  await press('Emojis')
  await page.getByLabel('搜索表情').fill('HEART')
  await page.getByRole('button', { name: 'heart', exact: true }).click()
  await holds(`新品${picture}❤️19.9元`)
  await surface().locator('img').click()
  await page.keyboard.press('Enter')
  await holds(`新品${picture}<p>❤️19.9元</p>`)
  await page.keyboard.press('Control+z')
  await surface().locator('img').click()
  await page.keyboard.press('Backspace')
  await holds('新品❤️19.9元')
})

test('a picture is imported once, stands where it belongs and keeps its description', async () => {
  await give(`新品<img data-asset-id="${id}" alt="旧的" width="40" height="30">来了`)
  await expect.poll(shown).toContain('src="data:image/png')
  await surface().locator('img').click()
  await press('插入/编辑图片')
  const dialog = page.getByRole('dialog', { name: '插入/编辑图片' })
  // Saving doesn't drop a picture that is only picked.
  await dialog.getByRole('tab', { name: '上传' }).click()
  const picked = { name: '价目.png', mimeType: 'image/png', buffer: Buffer.from('new prices') }
  await dialog.locator('input[type=file]').setInputFiles(picked)
  await dialog.getByText('图片还没有保存').waitFor()
  expect(await dialog.getByRole('button', { name: '保存', exact: true }).isDisabled()).toBe(true)
  expect(await dialog.getByRole('tab', { name: '一般' }).isDisabled()).toBe(true)
  await dialog.getByRole('button', { name: '取消' }).first().click()
  await dialog.getByRole('tab', { name: '一般' }).click()
  await dialog.getByLabel('宽度').fill('200')
  // The ratio of 40 to 30 is kept: 200 × 30 / 40 = 150. The width of 80 further down gives a
  // height of 60 in the same way.
  expect(await dialog.getByLabel('高度').inputValue()).toBe('150')
  await dialog.getByLabel('宽度').fill('0120')
  await dialog.getByText('尺寸须为1–9999的整数').waitFor()
  await dialog.getByLabel('宽度').fill('80')

  await dialog.getByLabel('地址').fill('https://a.cn/b.png')
  // From here on the answer to an import is a 503, though the request is recorded. The dialog must
  // then ask what became of that request instead of importing again, which the count of POST
  // requests confirms below.
  await page.evaluate(() => void Object.assign(window.richTrial, { losing: true }))
  await dialog.getByRole('button', { name: '保存' }).click()
  await dialog.getByText('导入结果尚未确认。').waitFor()
  await dialog.getByRole('button', { name: '查询原导入请求' }).click()
  await dialog.getByRole('button', { name: '保存' }).click()
  await dialog.waitFor({ state: 'detached' })
  await holds(`新品<img data-asset-id="${'c'.repeat(32)}" alt="旧的" width="80" height="60">来了`)
  const { posts, busy } = await page.evaluate(() => ({
    posts: window.richTrial.requests.filter(({ method }) => method === 'POST').length,
    busy: window.richTrial.busy,
  }))
  expect([posts, busy]).toEqual([1, false])

  await page.evaluate(() => void Object.assign(window.richTrial, { failing: true }))
  // This id hasn't been used before, so its picture has to be fetched while fetching fails.
  await give(`<img data-asset-id="${id.replace(/^a/, 'b')}" alt="可颂">`)
  await surface().getByTitle('图片暂时无法读取').waitFor()
  await surface().press('Control+End')
  // Typing makes the editor report its content anew, and the notice on the broken picture must not
  // end up in the stored description.
  await page.keyboard.type('！')
  await expect.poll(value).toContain('alt="可颂"')
})
