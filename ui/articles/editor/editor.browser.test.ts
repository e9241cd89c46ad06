/*
 * Drives the editor in a real browser and checks both what the user sees and what is stored. The
 * tests share one page, which is loaded anew before each of them, with its clock stopped. A
 * typical test opens markup with `give`, places the caret with `select`, acts by keys, toolbar,
 * clipboard or input method, and compares `html`, the body as shown, with `kept`, the stored
 * blocks as markup. The two may differ on purpose, as for an empty line that is only offered.
 * Letters typed near the end of a test often serve to reveal where the caret is.
 */
import type { CDPSession, Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { blockHtml } from '#common/articles/markup.ts'
import { pastePicture } from '../../../tests/support/moves.ts'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'
import type {} from './trial/held.ts'

let page: Page
/**
 * Assigned again before each test, because loading the page replaces the frame.
 */
let frame: Frame
/** The DevTools session: input methods compose text through it. */
let keyboard: CDPSession

beforeAll(async () => {
  page = await openTrial(`${import.meta.dirname}/trial`)
  keyboard = await page.context().newCDPSession(page)
  // However slow the machine is, nothing is saved before the test says so.
  await page.clock.install({ time: 0 })
  // One hour after the installed start. From here on, timers in the page run only when a test
  // advances the clock with `runFor`.
  await page.clock.pauseAt(3_600_000)
})
beforeEach(async () => {
  await page.goto(trialAddress)
  await body().waitFor()
  // The first frame is the page itself, the second the editor's.
  const [, inner] = page.frames()
  if (!inner) throw new Error('The editor has no frame')
  frame = inner
  // The frame exists before the editor has filled it; a test that began earlier could find no line
  // to write in.
  await frame.waitForFunction(() => document.body.childNodes.length > 0)
})
// `page` is undefined if opening the trial failed, and closing must not add an error of its own to
// that one.
afterAll(() => page?.context().browser()?.close())

const body = () => page.frameLocator('iframe').getByRole('textbox')
const html = () => frame.evaluate(() => document.body.innerHTML)
/**
 * Each press starts when the one before is done: the names are chained onto the resolved `ready`,
 * which is read only when `key` is called and may thus be declared below.
 */
const key = (...names: string[]) => names.reduce((done, name) => done.then(() => page.keyboard.press(name)), ready)
const ready = Promise.resolve()
const type = (letters: string) => page.keyboard.type(letters)
/** Holds a key until it has written or deleted this many times. */
async function hold(name: string, times: number) {
  // A key that goes down again without coming up counts as a repeat in Playwright, so 3 times
  // means one first stroke and two repeats.
  for (let i = 0; i < times; i++) await page.keyboard.down(name)
  await page.keyboard.up(name)
}
/**
 * Exact, since 插入 alone would also match 插入链接 and 插入图片.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

/** The stored article in the editor's markup. */
async function kept() {
  // Read from the store, not from the frame, so it shows what the editor has handed over. No
  // article and an empty one both give an empty string.
  const blocks = await page.evaluate(() => window.articleTrial.saving.store.read().article?.blocks ?? [])
  return blocks.map(blockHtml).join('')
}

/** Opens an article with this markup. */
const give = (markup: string, theme = 6) =>
  page.evaluate(
    ([markup, theme]) => {
      // Parsed into a document of its own and read by `blocksFromDom`, so the article receives
      // validated blocks, not the markup itself. `evaluate` passes on a single argument, hence the
      // tuple.
      const { body } = new DOMParser().parseFromString(markup, 'text/html')
      window.articleTrial.give(window.articleTrial.blocksFromDom(body), theme)
    },
    [markup, theme] as const,
  )

/** Selects from before the first text to behind the second; with a single text, only places the caret before it. */
const select = (from: string, to?: string) =>
  frame.evaluate(
    ([from, to]) => {
      // Takes the first text node that contains the text, so the text must not be divided between
      // nodes, and of equal texts the first one counts.
      const find = (text: string): [Node, number] => {
        const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
        while (texts.nextNode()) {
          const at = texts.currentNode.textContent?.indexOf(text) ?? -1
          if (at >= 0) return [texts.currentNode, at]
        }
        throw new Error(`No ${text}`)
      }
      document.body.focus()
      const [start, offset] = find(from)
      const [end, before] = to ? find(to) : [start, offset]
      // For 二 to 二 in 一二三 the offsets are 1 and 1 + 1, so the letter is selected; without `to`
      // both are 1 and the selection is a caret.
      getSelection()?.setBaseAndExtent(start, offset, end, before + (to?.length ?? 0))
    },
    [from, to] as const,
  )

/** Pastes markup, with a picture beside it if there is one. */
const paste = (markup: string, picture = '') =>
  frame.evaluate(
    ([markup, picture]) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', markup)
      if (picture) {
        clipboardData.items.add(new File([picture], 'a.png', { type: 'image/png' }))
        clipboardData.setData('text/plain', '[图片]')
      }
      // A scripted event makes the browser insert nothing by itself, so what appears was put in by
      // the editor's own handler.
      document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    },
    [markup, picture] as const,
  )

async function spell(letters: string) {
  // nihao is sent as n, ni, nih, niha, nihao. The word is still open afterwards: the caller
  // commits it with `Input.insertText`, cancels it with an empty composition, or lets something
  // else end it.
  for (let i = 1; i <= letters.length; i++)
    await keyboard.send('Input.imeSetComposition', { text: letters.slice(0, i), selectionStart: i, selectionEnd: i })
}

test('an article without a word has no blocks; one composed word is one step, and its spelling is never kept', async () => {
  expect(await kept()).toBe('')
  await body().click()
  await spell('nihao')
  // The body already shows the spelling, while the store knows nothing of it until the word is
  // committed.
  expect([await html(), await kept()]).toEqual(['<p>nihao</p>', ''])
  await keyboard.send('Input.insertText', { text: '你好' })
  await key('Enter')
  await spell('shijie')
  await keyboard.send('Input.insertText', { text: '世界' })
  expect(await kept()).toBe('<p>你好</p><p>世界</p>')
  await key('Control+z')
  // The caret is back in the empty line, not at the end of the one above.
  await type('啊')
  expect(await kept()).toBe('<p>你好</p><p>啊</p>')
  // One undo each for 啊, the new line and 你好. The redo below alternates between its two shortcuts,
  // which must do the same.
  await key('Control+z', 'Control+z', 'Control+z')
  expect(await kept()).toBe('')
  await key('Control+y', 'Control+Shift+z', 'Control+y')
  expect(await kept()).toBe('<p>你好</p><p>啊</p>')

  // Here the two views part: the emptied body keeps a paragraph for the caret, but a blank body is
  // read as no blocks at all.
  await give('<p data-wg-variant="lead">导语</p><p>正文</p>')
  await body().click()
  await key('Control+a', 'Delete')
  // The line keeps its format for what is written next.
  expect([await html(), await kept()]).toEqual(['<p data-wg-variant="lead"><br></p>', ''])
})

test('a held key is one step, and what was written before and after it are steps of their own', async () => {
  await give('<p><b>粗</b></p><p>一二三四五</p>')
  await select('粗', '粗')
  await key('Control+c')
  await select('二')
  const states = [await kept()]
  // Twelve steps, each of which must cost exactly one undo. The caret starts before 二: a and b are
  // written, three Backspaces take b, a and 一, and two Deletes take 二 and 三, which leaves 四五
  // behind the caret for the rest.
  const steps = [
    () => type('a'),
    () => type('b'),
    () => hold('Backspace', 3),
    () => hold('Delete', 2),
    () => hold('Enter', 3),
    () => hold('c', 4),
    () => type('c'),
    async () => {
      await page.keyboard.down('Control')
      await hold('v', 3)
      await page.keyboard.up('Control')
    },
    // The input method takes the first stroke of the held key.
    async () => {
      await spell('ni')
      await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', code: 'Space', windowsVirtualKeyCode: 229 })
      await keyboard.send('Input.insertText', { text: '你' })
    },
    async () => {
      // The strokes are all marked as repeats, without a first one of their own; the three still
      // write ___ as a single step.
      const space = { type: 'keyDown', code: 'Space', key: '_', text: '_', autoRepeat: true } as const
      for (let i = 0; i < 3; i++) await keyboard.send('Input.dispatchKeyEvent', space)
    },
    // Another window comes to the front, and the key is let go there.
    async () => {
      await page.keyboard.down('d')
      await page.keyboard.down('d')
      await page.getByLabel('文章标题').focus()
      await page.keyboard.up('d')
      await body().focus()
    },
    () => keyboard.send('Input.insertText', { text: '😀' }),
  ]
  for (const step of steps) {
    await step()
    states.push(await kept())
  }
  // Five c are four held and one typed. Of the three pasted 粗 the last has taken in what was
  // written behind it, so 你, ___, dd and 😀 are bold too.
  expect(states.at(-1)).toMatch(/<p>ccccc(<b>粗<.b>){2}<b>粗你___dd😀<.b>四五<.p>$/)
  const back = []
  // Reads the state first and then undoes, filling `back` from its end, so it must equal `states`
  // one by one. The last round presses undo once more than there are steps, after the final
  // reading.
  for (const _ of states) {
    back.unshift(await kept())
    await key('Control+z')
  }
  expect(back).toEqual(states)
})

test.each([
  [
    'a quote, a new line in it, and the way out',
    '<p>一</p>',
    '一',
    '引用',
    '<blockquote>一<br>二</blockquote><p>三</p>',
  ],
  ['a list out of its paragraph', '<p>一</p>', '一', '无序列表', '<ul><li>一</li><li>二</li></ul><p>三</p>'],
])('the keyboard writes on in %s', async (_, before, line, button, after) => {
  await give(before)
  await select(line)
  await key('End')
  await press(button)
  await key('Enter')
  await type('二')
  // The first Enter opens an empty line at the end, and the second finds it empty and leaves the
  // quote or list. The expected markup has no trace of that line.
  await key('Enter', 'Enter')
  await type('三')
  expect(await kept()).toBe(after)
  expect(await html()).toBe(after)
})

const box = (variant: string, ...lines: string[]) => `<section data-wg-variant="${variant}">${lines.join('')}</section>`
const p = (text: string) => `<p>${text}</p>`
const price = '<p data-wg-variant="price">九元</p>'
const list = '<ul><li>一</li></ul>'
const twoBoxes = box('lead', p('一')) + box('outro', p('二'))
const table = '<table><tbody><tr><td>一</td></tr></tbody></table>'
const picture = '<img src="data:image/png;base64,AAAA">'
/**
 * Sections without a variant. They hold together only inside the metrics box: the row that clears
 * the format expects plain paragraphs in their place.
 */
const cards = ['一', '二'].map(text => `<section>${p(text)}</section>`)

/** Clicks on the empty area above or below the article's text. */
async function clickGround(above: boolean) {
  const frameBox = await page.locator('iframe').boundingBox()
  // Measured inside the frame, so the frame's own offset on the page is added before the click:
  // 5px above the first block or 30px below the last.
  const place = await frame.evaluate(above => {
    const [first, last] = [document.body.firstElementChild, document.body.lastElementChild]
    return above ? (first?.getBoundingClientRect().top ?? 0) - 5 : (last?.getBoundingClientRect().bottom ?? 0) + 30
  }, above)
  await page.mouse.click((frameBox?.x ?? 0) + 200, (frameBox?.y ?? 0) + place)
}

// A row holds its name, the article, the text before which the caret is placed, the ways taken,
// and the article after 外 has been typed. The position of 外 is the real result: 外二 means that the
// caret moved out together with its line, 外 in a paragraph of its own that a new line was offered.
test.each([
  ['an empty line at its end', box('lead', p('一')), '一', ['End', 'Enter', 'Enter'], box('lead', p('一')) + p('外')],
  [
    'an empty line at its start',
    box('lead', p('一')),
    '一',
    ['Enter', 'ArrowUp', 'Enter'],
    p('外') + box('lead', p('一')),
  ],
  ['text without paragraphs', box('lead', '一'), '一', ['End', 'Enter', 'Enter'], box('lead', '一') + p('外')],
  ['the arrow down', box('lead', p('一')), '一', ['ArrowDown'], box('lead', p('一')) + p('外')],
  ['the arrow right', box('lead', p('一')), '一', ['ArrowRight', 'ArrowRight'], box('lead', p('一')) + p('外')],
  ['the arrow up', box('lead', p('一')), '一', ['ArrowUp'], p('外') + box('lead', p('一'))],
  ['the arrow left', '<blockquote>一</blockquote>', '一', ['ArrowLeft'], `${p('外')}<blockquote>一</blockquote>`],
  ['a click below', box('outro', p('一')), '一', ['below'], box('outro', p('一')) + p('外')],
  ['a click above', box('lead', p('一')), '一', ['above'], p('外') + box('lead', p('一'))],
  [
    '减少缩进',
    box('lead', p('一'), p('二'), p('三')),
    '二',
    ['减少缩进'],
    box('lead', p('一')) + p('外二') + box('lead', p('三')),
  ],
  ['清除格式', box('lead', p('一'), p('二')), '二', ['清除格式'], p('一') + p('外二')],
  [
    'a box in a box',
    box('product', p('一'), price),
    '九元',
    ['End', 'Enter', 'Enter'],
    box('product', p('一'), price) + p('外'),
  ],
  [
    'a quote in a box, line by line',
    box('lead', `<blockquote>${p('一')}</blockquote>`),
    '一',
    ['End', 'Enter', 'Enter', 'Enter'],
    box('lead', `<blockquote>${p('一')}</blockquote>`) + p('外'),
  ],
  [
    'a line between two boxes',
    twoBoxes,
    '一',
    ['End', 'Enter', 'Enter'],
    twoBoxes.replace('><section', `>${p('外')}<section`),
  ],
  ['a table', table, '一', ['ArrowDown'], table + p('外')],
  ['a click below a picture', p('一') + picture, '一', ['below'], p('一') + picture + p('外')],
  ['a list in a box', box('lead', list), '一', ['End', 'Enter', 'Enter', 'Enter'], box('lead', list) + p('外')],
  ['a list that is outdented twice', box('lead', list), '一', ['减少缩进', '减少缩进'], p('外一')],
  [
    'the last of its cards',
    box('metrics', ...cards),
    '二',
    ['End', 'Enter', 'Enter'],
    box('metrics', ...cards) + p('外'),
  ],
  ['cards that are none without it', box('metrics', ...cards), '二', ['清除格式'], p('一') + p('外二')],
])('the text goes on outside by %s, and undoing it loses nothing', async (_, before, line, ways, after) => {
  await give(before)
  await select(line)
  for (const way of ways) {
    // These two would pass for key names in the pattern below, so they are told apart first. `\w`
    // matches ASCII only: ArrowDown is pressed as a key, 减少缩进 as a button.
    if (way === 'above' || way === 'below') await clickGround(way === 'above')
    else await (/^\w+$/.test(way) ? key(way) : press(way))
  }
  await type('外')
  expect([await html(), await kept()]).toEqual([after, after])
  // No row takes more than four ways, and typing 外 adds one step, so five undos reach the
  // beginning; any left over must change nothing.
  for (let i = 0; i < 5; i++) await key('Control+z')
  expect([await html(), await kept()]).toEqual([before, before])
})

test('a line that nobody writes in goes again, and one in the middle of a box stays there', async () => {
  const lead = box('lead', p('一'), p('二'))
  await give(lead)
  await select('二')
  await key('ArrowDown')
  expect(await html()).toBe(`${lead}<p><br></p>`)
  // The offered line goes when the caret leaves it, though perhaps not at once, so the check below
  // polls.
  await key('ArrowUp')
  await expect.poll(html).toBe(lead)
  await select('二')
  // Enter before 二 puts an empty line between 一 and 二, and ArrowUp moves into it. Enter there must
  // not leave the box, because the line is neither its first nor its last: it adds another line,
  // which receives 中.
  await key('Enter', 'ArrowUp', 'Enter')
  await type('中')
  expect(await kept()).toBe(box('lead', p('一'), p('<br>'), p('中'), p('二')))
})

test('a new line in place of selected text stays in its box', async () => {
  // The box holds bare text without paragraphs, so the new line is a `<br>`. Replacing 二 in 一二三
  // leaves 一 above and 三 below, and 新 shows the caret before 三.
  await give(box('lead', '一二三'))
  await select('二', '二')
  await key('Enter')
  await type('新')
  expect(await kept()).toBe(box('lead', '一<br>新三'))
})

test('an offered line that a command was applied to is kept as it is seen', async () => {
  const lead = box('lead', p('一'))
  await give(lead)
  await select('一')
  await key('ArrowDown')
  // The indent turns the offered line into content: from now on it is stored, even though it is
  // still empty and the caret goes elsewhere.
  await press('增加缩进')
  await select('一')
  await type('甲')
  // Takes back only 甲. The count of two below also rules out a further offered line behind the
  // indented one.
  await key('Control+z')
  expect(await kept()).toBe(`${lead}<p style="padding-left:24px"><br></p>`)
  expect(await frame.locator('body > *').count()).toBe(2)
  // The second undo removes the indent, and with it the line, which was there only as an offer
  // before.
  await key('Control+z')
  expect([await kept(), await html()]).toEqual([lead, lead])
})

test('clearing the format takes the look of the letters first', async () => {
  await give(box('lead', p('一<b>二</b>')))
  await select('二', '二')
  // The first press only removes the bold of 二. The second finds no format left on the letters and
  // takes the paragraph out of its box.
  await press('清除格式')
  expect(await kept()).toBe(box('lead', p('一二')))
  await press('清除格式')
  expect(await kept()).toBe(p('一二'))
})

// A row holds its name, the article, the first and perhaps the last selected text, the button, and
// the expected body. With a single text the command works on the line around the caret. One undo
// must bring back the whole of it, also where several lines were changed.
test.each([
  ['a quote ends at a second press', '<blockquote>一<br>二</blockquote>', ['二'], '引用', '<p>一</p><p>二</p>'],
  ['lines become items', '<p>一</p><p>二</p>', ['一', '二'], '有序列表', '<ol><li>一</li><li>二</li></ol>'],
  ['items become paragraphs', '<ol><li>一</li><li>二</li></ol>', ['一', '二'], '有序列表', '<p>一</p><p>二</p>'],
  [
    'an item nests in the one above',
    '<ul><li>一</li><li>二</li></ul>',
    ['二'],
    '增加缩进',
    '<ul><li>一<ul><li>二</li></ul></li></ul>',
  ],
  [
    'and comes out again',
    '<ul><li>一<ul><li>二</li><li>三</li></ul></li></ul>',
    ['二'],
    '减少缩进',
    '<ul><li>一</li><li>二<ul><li>三</li></ul></li></ul>',
  ],
  [
    'selected lines leave their box together',
    box('lead', p('一'), p('二'), p('三')),
    ['一', '二'],
    '减少缩进',
    p('一') + p('二') + box('lead', p('三')),
  ],
  [
    'a line leaves a quote that has no paragraphs',
    '<blockquote>一<br>二<br>三</blockquote>',
    ['二'],
    '减少缩进',
    `<blockquote>${p('一')}</blockquote>${p('二')}<blockquote>${p('三')}</blockquote>`,
  ],
  ['a rule has a line behind it', '<p>一</p>', ['一', '一'], '插入分割线', '<hr><p><br></p>'],
] as const)('%s', async (_, before, [from, to], button, after) => {
  await give(before)
  await select(from, to)
  await press(button)
  expect(await html()).toBe(after)
  await key('Control+z')
  expect(await html()).toBe(before)
})

// When text moves between blocks, a browser may write the old block's computed look into inline
// styles. The exact comparison fails on any such style, so each result is the bare markup. In the
// second row 换 replaces everything from 题 to 正, which joins the rest of the paragraph to the
// heading.
test.each([
  ['joined with the line above', ['Backspace'], '正文', undefined, '<h2>标题正文<b>粗</b></h2><p>末</p>'],
  ['left by an overwritten selection', ['换'], '题', '正', '<h2>标换文<b>粗</b></h2><p>末</p>'],
  ['replaced as a whole', ['Control+a', 'Backspace', '新'], '正文', undefined, '<p>新</p>'],
] as const)('no text keeps the look of a theme: %s', async (_, keys, from, to, after) => {
  await give('<h2>标题</h2><p>正文<b>粗</b></p><p>末</p>')
  await select(from, to)
  // Names of ASCII letters and plus signs, such as Control+a, are pressed as keys; 换 and 新 are
  // typed.
  for (const name of keys) await (/^[\w+]+$/.test(name) ? key(name) : type(name))
  expect(await kept()).toBe(after)
})

test('a line that joins the picture above keeps the caret', async () => {
  await give(`<p>一</p>${picture}<p>二</p>`)
  await select('二')
  await key('Backspace')
  await type('新')
  // The picture stood alone between paragraphs and now shares one with the text. 新 lies between
  // the two, exactly where the lines were joined.
  expect(await html()).toBe(`<p>一</p><p>${picture}新二</p>`)
})

test.each([
  ['Backspace takes it away', 'Backspace', {}, '<p>新19.9元</p>'],
  ['Delete takes it away', 'Delete', {}, '<p>新19.9元</p>'],
  ['Enter begins a line behind it', 'Enter', {}, `${picture}<p>新</p><p>19.9元</p>`],
  ['an alignment leaves the text below as it is', '右对齐', {}, '<p>新19.9元</p>'],
  ['a rule goes behind it', '插入分割线', {}, `${picture}<hr><p>新19.9元</p>`],
  [
    'another picture goes behind it',
    '插入图片',
    { 图片地址: 'data:image/png;base64,AAAA' },
    `${picture}${picture}<p>新19.9元</p>`,
  ],
  [
    'a link goes behind it',
    '插入链接',
    { 链接文字: '小店', 链接地址: 'https://a.test' },
    `<p>${picture}<a href="https://a.test/">小店</a>新</p><p>19.9元</p>`,
  ],
])('a click on a picture selects it: %s', async (_, way, fields, after) => {
  await give(`<p>一</p>${picture}<p>19.9元</p>`)
  // Puts the caret in the text below first, so that a click which failed to move the selection
  // would show in the result.
  await select('元')
  await frame.locator('img').click()
  await (/^\w+$/.test(way) ? key(way) : press(way))
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text)
  // Only the rows with fields opened a dialog. For the others the wait that follows is over at
  // once.
  if (Object.keys(fields).length > 0) await press('插入')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Typing replaces a picture that is still selected, as after the alignment, and otherwise marks
  // the caret behind what was inserted.
  await type('新')
  expect(await kept()).toBe(`<p>一</p>${after}`)
})

test('a copy out of the article brings its own colours along and none of the theme', async () => {
  await give('<ul><li>一</li><li>二</li></ul><p>末</p>')
  await select('一', '二')
  // Cut rather than copied, so the list found afterwards can only have come from the clipboard.
  await key('Control+x')
  await select('末', '末')
  await key('Control+v')
  await expect.poll(kept).toContain('<ul><li>一</li><li>二</li></ul>')

  const prices =
    '<table><tbody><tr><td>可颂</td><td>19.9元</td></tr><tr><td>吐司</td><td>12元</td></tr></tbody></table>'
  await give(`${prices}<p>中</p><p>末</p>`)
  // The selection runs from the first cell to the last, so the rows must come back as a table and
  // not as loose text.
  await select('可颂', '12元')
  await key('Control+x')
  await select('末', '末')
  await key('Control+v')
  await expect.poll(kept).toMatch(new RegExp(`<p>中</p>${prices}$`))
  // What comes from a single cell is text, also when the selection touches the next one.
  await select('吐司', '吐司')
  // Extends the selection across the border of the cell without taking in any text of the next
  // one.
  await key('Shift+ArrowRight')
  await key('Control+c')
  await select('中', '中')
  await key('Control+v')
  await expect.poll(kept).toMatch(new RegExp(`<p>吐司</p>${prices}$`))

  await give('<h2>标题</h2><p>正<span style="color:rgb(255, 0, 0)">红</span></p><p>末</p>')
  await select('标题', '红')
  await key('Control+c')
  await select('末', '末')
  await key('Control+v')
  // The red was set in the article and comes along. The heading's own look belongs to the theme
  // and would show up here as an inline style.
  const copied = '<h2>标题</h2><p>正<span style="color:rgb(255, 0, 0)">红</span></p>'
  await expect.poll(kept).toBe(copied + copied)
})

/**
 * Markup as found on web pages: a style sheet, wrappers around everything, inline sizes and
 * colours, an event handler, paragraphs in list items, white space between table cells, an `http`
 * link, a script, a video and a picture that is only a file path.
 */
const webPage = `<html><head><style>p { color: red }</style></head><body>
  <div class="page"><div>
    <h1 style="color: #123; font-size: 30px" onclick="steal()">大标题</h1>
    <p style="color: black; mso-x: 1"><span style="font-size: 10.5pt; color: rgb(51, 51, 51)">第一段
      还是第一段&nbsp;<b>粗体</b> <i>斜体</i></span></p>
    <ol>
      <li><p>一</p></li>
      <li>二
        <ul> <li>二一</li> </ul></li>
    </ol>
    <table> <tbody> <tr> <td><div>甲</div></td> <td>乙</td> </tr> </tbody> </table>
    <pre>x
  y</pre>
    游离 <a href="http://a.test/">旧链接</a> <a href="https://a.test/b">链接</a>
    <script>steal()</script><video src="x">没有视频</video><img src="file:///a.png">
  </div></div>
</body></html>`

test('what is pasted from a web page is clean text, lists and tables', async () => {
  await give('<p>末</p>')
  await select('末', '末')
  await paste(webPage)
  // Spaces at the edges of paragraphs and before a nested list don't matter here and are removed
  // before the comparison. The link to an `http` address keeps its words but not its target, while
  // the `https` one stays a link.
  expect((await kept()).replace(/(?<=<p>) +| +(?=<\/p>|<ul>)/g, '')).toBe(
    '<h1>大标题</h1><p>第一段 还是第一段\u00a0<b>粗体</b> <i>斜体</i></p>' +
      '<ol><li>一</li><li>二<ul><li>二一</li></ul></li></ol>' +
      '<table><tbody><tr><td>甲</td><td>乙</td></tr></tbody></table>' +
      '<pre>x<br>  y</pre><p>游离 旧链接 <a href="https://a.test/b">链接</a></p>',
  )
  // The picture named by a file path can't be loaded, and the user is told so instead of just
  // missing it.
  await page.getByText('图片未能读取，请用“插入图片”添加').waitFor()
})

test('a paste that follows a new selection at once goes there', async () => {
  await give('<p>一</p><p>二</p>')
  await select('一', '一')
  await frame.evaluate(() => {
    // Selecting and pasting happen in one script, before the browser can report the change by
    // `selectionchange`. The paste must therefore go by the selection as it is now: 二 is replaced,
    // not 一.
    getSelection()?.selectAllChildren(document.body.lastElementChild ?? document.body)
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '新')
    document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  expect(await kept()).toBe('<p>一</p><p>新</p>')
})

test('a paste that is too much for the article goes again, and what is written next is kept', async () => {
  // One paragraph of 200,000 letters is accepted, but a second one exceeds the limit for the
  // article's length.
  const long = `<p>${'长'.repeat(200_000)}</p>`
  await give(`<p>一</p>${long}`)
  await select('一', '一')
  await key('ArrowRight')
  await type('二')
  await paste(`<b>三</b>${long}`)
  await page.getByText('文章内容过长').waitFor()
  await type('四')
  // The refused paste is gone as a whole, including the short 三 at its start, and the caret is
  // still behind 二.
  expect(await kept()).toBe(`<p>一二四</p>${long}`)
})

test('a picture that another program copied comes itself, where its markup only names a file', async () => {
  await give('<p>一</p>')
  await select('一')
  await paste('<p><img src="file:///a.png"></p>', 'abc')
  await expect.poll(kept).toBe('<p><img src="data:image/png;base64,YWJj">一</p>')
  // Markup with text of its own takes precedence over the picture beside it: 表格 is inserted, and
  // there is still one picture afterwards.
  await paste('<b>表格</b>', 'abc')
  await pastePicture(body(), '九元')
  expect(await kept()).toBe('<p><img src="data:image/png;base64,YWJj"><b>表格九元</b>一</p>')
})

test('a dropped picture is taken, though its web address comes with it', async () => {
  await give('<p>一</p>')
  await body().evaluate(element => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File(['abc'], 'a.png', { type: 'image/png' }))
    // Browsers may add the address of a dragged picture as text. It must not be inserted in place
    // of the file.
    dataTransfer.setData('text/plain', 'https://example.com/a.png?size=2')
    element.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  })
  await expect.poll(kept).toContain('<img src="data:image/png;base64,YWJj">')
})

test('the document is read as blocks: sizes, colours and tags of the browser, and nothing that an article may not hold', async () => {
  const read = await page.evaluate(() => {
    const { body } = new DOMParser().parseFromString(
      '<div>一<script>x</script><video>y</video></div><font size="5" color="#ff0000">二</font><del>三</del>' +
        '<a href="http://a.test/">四</a><img src="http://a.test/b.png"><article>五</article>' +
        '<p style="padding-left:193px;text-align:center;float:left">六</p>',
      'text/html',
    )
    // Calls the reader directly, without the editor's own clean-up or the browser's editing in
    // between.
    return window.articleTrial.blocksFromDom(body)
  })
  // `div` is read as `p`, `del` as `s`, and size 5 as 24px. The `http` link and the unknown
  // `article` tag leave their text, the `http` picture leaves nothing. The indent of 193px, just
  // beyond the 192px that the toolbar reaches, is dropped along with `float`.
  expect(read.map(blockHtml).join('')).toBe(
    '<p>一</p><span style="color:#ff0000;font-size:24px">二</span><s>三</s>四五<p style="text-align:center">六</p>',
  )
})

test('sizes and indents keep their steps and limits', async () => {
  await give('<p>一二三</p>')
  await select('二', '二')
  await page.getByLabel('字号').selectOption('32')
  expect(await kept()).toBe('<p>一<span style="font-size:32px">二</span>三</p>')
  // A press adds 24px, so nine would make 216px, but the indent stops at 192px after eight. On the
  // way back the ninth press finds no indent left, and no empty style may remain.
  for (let i = 0; i < 9; i++) await press('增加缩进')
  expect(await kept()).toContain('<p style="padding-left:192px">')
  for (let i = 0; i < 9; i++) await press('减少缩进')
  expect(await kept()).toBe('<p>一<span style="font-size:32px">二</span>三</p>')
})

test('a size that is chosen at the caret is that of the next letters', async () => {
  await give('<p>一二</p>')
  await select('二')
  await page.getByLabel('字号').selectOption('18')
  // Gives pending timers the chance to refresh the toolbar from the caret, which stands in text of
  // another size; the chosen 18 must survive that.
  await page.clock.runFor(100)
  expect(await page.getByLabel('字号').inputValue()).toBe('18')
  // The size has to hold both for a composed word and for a letter typed after it, in one common
  // span.
  await spell('da')
  await keyboard.send('Input.insertText', { text: '大' })
  await type('a')
  expect(await kept()).toBe('<p>一<span style="font-size:18px">大a</span>二</p>')
})

test('a selection names the blocks that it really touches, and a picture alone none: it has no text to work on', async () => {
  await give(`<p>一</p><p>二</p><hr><p>三</p><p>${picture}</p>`)
  await select('二', '三')
  // The end of the selection lies right before the last letter.
  await key('Shift+ArrowLeft')
  // The rule has no text but lies within the selection, so it counts as block-2. The paragraph of
  // 三 would be block-3, and the selection only touches its start.
  const selected = () => page.evaluate(() => window.articleTrial.selectedIds())
  await expect.poll(selected).toEqual(['block-1', 'block-2'])
  await frame.locator('img').click()
  await expect.poll(selected).toEqual([])
})

test('a preview locks the editor, redraws only what changed and gives the article back', async () => {
  await give('<p>我的</p>')
  const show = (...lines: string[]) =>
    page.evaluate(lines => {
      const blocks = lines.map(text => ({ tag: 'p' as const, children: [{ text }] }))
      window.articleTrial.preview({ title: '新标题', blocks, design: null })
    }, lines)
  await show('一', '二')
  await expect.poll(() => body().textContent()).toBe('一二')
  // Marks the first paragraph's element. If the next preview drew that paragraph again, the mark
  // would be gone.
  await frame.evaluate(() => document.body.firstElementChild?.setAttribute('id', 'kept'))
  await show('一', '二二', '三')
  await expect.poll(() => body().textContent()).toBe('一二二三')
  expect(await frame.locator('#kept').textContent()).toBe('一')
  expect(await body().getAttribute('contenteditable')).toBe('false')
  expect(await page.getByLabel('文章标题').inputValue()).toBe('新标题')
  // Counts 一, 二二 and 三; the three letters of the previewed title are not included.
  await expect.poll(() => page.getByText('4 字').isVisible()).toBe(true)
  await page.evaluate(() => window.articleTrial.preview(null))
  await expect.poll(() => body().textContent()).toBe('我的')
  expect(await body().getAttribute('contenteditable')).toBe('true')
})

test('whoever reads the end of what is being written stays there, also when it moves away', async () => {
  const paragraph = '早上六点，面包房的灯亮了。'.repeat(8)
  const show = (count: number) =>
    page.evaluate(
      ([text, count]) => {
        const blocks = Array.from({ length: count }, () => ({ tag: 'p' as const, children: [{ text }] }))
        window.articleTrial.preview({ title: '', blocks, design: null })
      },
      [paragraph, count] as const,
    )
  const place = () =>
    frame.evaluate(() => {
      const { scrollTop, scrollHeight, clientHeight } = document.documentElement
      // `toEnd` is the distance still to scroll, rounded because scroll positions can be
      // fractional; 0 means that the end is in view.
      return { top: scrollTop, toEnd: Math.round(scrollHeight - clientHeight - scrollTop) }
    })
  await show(30)
  await expect.poll(place).toMatchObject({ toEnd: 0 })
  // A narrower page wraps the paragraphs into more lines, so the end moves away without any
  // scrolling by the reader. That must not count as leaving it, and the next preview goes to the
  // end again.
  await page.setViewportSize({ width: 500, height: 700 })
  await expect.poll(async () => (await place()).toEnd).toBeGreaterThan(100)
  await show(31)
  await expect.poll(place).toMatchObject({ toEnd: 0 })
  // This time the reader scrolls away, and the preview that follows must leave the position alone.
  await frame.evaluate(() => document.documentElement.scrollTo(0, 100))
  await show(32)
  await expect.poll(() => frame.locator('p').count()).toBe(32)
  expect(await place()).toMatchObject({ top: 100 })
  // The page is shared, so the later tests need the wider view back.
  await page.setViewportSize({ width: 900, height: 700 })
})

test('after a generation its reader sees what it changed, or the place from before', async () => {
  const line = '早上六点，面包房的灯亮了。'.repeat(8)
  await give(`<p>${line}</p>`.repeat(30))
  const blocks = Array.from({ length: 30 }, () => ({ tag: 'p' as const, children: [{ text: line }] }))
  const top = () => frame.evaluate(() => Math.round(document.documentElement.scrollTop))
  // Plays one generation: shows `changed` as a preview, then stores `result` and ends the preview
  // in the same script. Returns the scroll position during the preview. `aria-busy` tells when the
  // editor has taken up each of the two.
  const generate = async (changed: typeof blocks, result: typeof blocks) => {
    await page.evaluate(blocks => window.articleTrial.preview({ title: '', blocks, design: null }), changed)
    await expect.poll(() => body().getAttribute('aria-busy')).toBe('true')
    const during = await top()
    await page.evaluate(blocks => {
      const { saving, preview } = window.articleTrial
      const { article } = saving.store.read()
      if (article) saving.updateArticle({ ...article, blocks }, [])
      preview(null)
    }, result)
    await expect.poll(() => body().getAttribute('aria-busy')).toBeNull()
    return during
  }
  await frame.evaluate(() => document.documentElement.scrollTo(0, 300))
  // Three cases: an unchanged preview doesn't move the reader from 300; a shorter one does, but
  // the article ends up as it was and the position returns to 300; a real change leads to the
  // changed paragraph.
  expect(await generate(blocks, blocks)).toBe(300)
  expect(await generate(blocks.slice(0, 20), blocks)).toBeGreaterThan(300)
  expect(await top()).toBe(300)
  const changed = blocks.with(4, { tag: 'p', children: [{ text: '短一点' }] })
  expect(await generate(changed, changed)).toBeGreaterThan(300)
  await expect.poll(() => page.frameLocator('iframe').getByText('短一点').isVisible()).toBe(true)
  const place = await frame.evaluate(() => {
    // The fallback of -1 makes a missing paragraph fail the first check below. Otherwise the
    // changed paragraph's top must lie in the upper half of the view.
    const { top = -1 } = document.body.children[4]?.getBoundingClientRect() ?? {}
    return top / innerHeight
  })
  expect(place).toBeGreaterThan(0)
  expect(place).toBeLessThan(0.5)
})

test('whoever likes their own text better than a new version takes it back, but never to an empty page', async () => {
  // Stores a finished text from outside the editor, as a generation does.
  const arrive = (text: string) =>
    page.evaluate(text => {
      const { article } = window.articleTrial.saving.store.read()
      const blocks = [{ tag: 'p' as const, children: [{ text }] }]
      if (article) window.articleTrial.saving.updateArticle({ ...article, blocks }, [])
    }, text)
  await arrive('第一稿')
  await expect.poll(html).toBe('<p>第一稿</p>')
  // Before the first text there was only an empty article, so this undo must do nothing.
  await press('撤销')
  expect(await html()).toBe('<p>第一稿</p>')
  await arrive('第二稿')
  await expect.poll(html).toBe('<p>第二稿</p>')
  await press('撤销')
  expect(await kept()).toBe('<p>第一稿</p>')
  await press('重做')
  expect(await kept()).toBe('<p>第二稿</p>')
  await body().click()
  // The user empties the page before the next text arrives. The two undos at the end lead back to
  // 第二稿, the text from before the deletion.
  await key('Control+a', 'Delete')
  await arrive('第三稿')
  await expect.poll(html).toBe('<p>第三稿</p>')
  await key('Control+z', 'Control+z')
  expect(await kept()).toBe('<p>第二稿</p>')
})

test('an undo brings a generated text back to the letter, also one that was shown while it was written', async () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  const textOf = (words: string) => [
    { tag: 'p' as const, children: [{ text: words }] },
    { tag: 'img' as const, src, alt: '面包' },
    { tag: 'hr' as const },
  ]
  // Each text is first shown as a preview and then stored with the same blocks, so the body may
  // already display it when it becomes the article.
  for (const words of ['第一稿', '第二稿', '第三稿'])
    await page.evaluate(blocks => {
      const { saving, preview } = window.articleTrial
      const { article } = saving.store.read()
      preview({ title: '', blocks, design: null })
      if (article) saving.updateArticle({ ...article, blocks }, [])
      preview(null)
    }, textOf(words))
  for (const [name, words] of [
    ['撤销', '第二稿'],
    ['撤销', '第一稿'],
    ['重做', '第二稿'],
  ] as const) {
    await press(name)
    const blocks = await page.evaluate(() => window.articleTrial.saving.store.read().article?.blocks)
    // Compares the blocks themselves, not their markup: reading the body again could give blocks
    // that look the same but are written differently.
    expect(blocks).toEqual(textOf(words))
  }
})

test('a link is put in, changed and taken out where the user was', async () => {
  await give('<p>一二三</p>')
  await select('二', '二')
  // Without `text` the words stay as the dialog offers them, which is the selected text or that of
  // the link at the caret.
  const link = async (address: string, text?: string) => {
    await press('插入链接')
    if (text) await page.getByLabel('链接文字').fill(text)
    await page.getByLabel('链接地址').fill(address)
    await press('插入')
  }
  await link('http://a.test')
  await page.getByText('请输入有效的 HTTPS 地址或选择图片').waitFor()
  // Waits until the notice has disappeared, which would cover the toolbar.
  await page.clock.runFor(10_000)
  // The refused address has left the dialog open, so only the field is filled again.
  await page.getByLabel('链接地址').fill('https://a.test')
  await press('插入')
  expect(await kept()).toBe('<p>一<a href="https://a.test/">二</a>三</p>')
  // What comes next leaves the linked words there.
  const writeOn = async () => {
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await page.clock.runFor(100)
    await type('a')
    return kept()
  }
  expect(await writeOn()).toBe('<p>一<a href="https://a.test/">二</a>a三</p>')
  await press('撤销')
  // Only a caret, no selection: the dialog then works on the whole link around it, and both its
  // words and its address are replaced.
  await select('二')
  await link('https://b.test', '两个')
  expect(await kept()).toBe('<p>一<a href="https://b.test/">两个</a>三</p>')
  await select('两')
  await press('插入链接')
  await press('移除链接')
  expect(await kept()).toBe('<p>一两个三</p>')
  await give(`<p><a href="https://a.test/">${picture}</a></p>`)
  await frame.locator('img').click()
  // The picture is inside the link, so the address of that link changes and no second one is put
  // around the picture.
  await link('https://b.test')
  expect(await kept()).toBe(`<p><a href="https://b.test/">${picture}</a></p>`)
  // A triple click selects up to the beginning of the next line.
  const nextLine = '<p><a href="https://a.test/">二</a></p>'
  await give(`<p>一</p>${nextLine}`)
  // The selection ends at the start of the second paragraph, whose link must keep its own address.
  await frame.locator('p').first().click({ clickCount: 3 })
  await link('https://b.test')
  expect(await writeOn()).toBe(`<p><a href="https://b.test/">一</a>a</p>${nextLine}`)
  // Before a link with the same address the words become a part of it.
  await give('<p>一<a href="https://a.test/">二</a></p>')
  await select('一', '一')
  await link('https://a.test')
  // The new link and the old one are now a single link, so the caret behind 一 is in its middle and
  // the typed letter belongs to it.
  expect(await writeOn()).toBe('<p><a href="https://a.test/">一a二</a></p>')
})

test('a closed dialog leaves the keyboard where the user was writing', async () => {
  await give('<p>一二</p>')
  await select('二')
  await press('插入图片')
  await press('取消')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The dialog returns the focus a moment after it is gone.
  await page.clock.runFor(100)
  await type('a')
  await key('Enter')
  // The letter goes before 二, where the caret was, and Enter splits the line there instead of
  // pressing a button that still has the focus.
  expect(await kept()).toBe('<p>一a</p><p>二</p>')
})

test.each([
  ['of plain text become paragraphs', '<textarea>甲\n乙</textarea>', '<p>甲</p><p>乙</p>'],
  ['that a screen shows stay lines', '<p style="white-space: pre-wrap">甲\n乙\n\n丙</p>', '<p>甲<br>乙<br><br>丙</p>'],
])('copied lines %s', async (_, source, after) => {
  await give('<h2>标题</h2><p>末</p>')
  await select('末', '末')
  // The source is put into the outer page and really copied, so the browser itself decides what
  // the clipboard holds: plain text from the textarea, markup from the paragraph.
  await page.evaluate(source => {
    document.body.insertAdjacentHTML('beforeend', source)
    const shown = document.body.lastElementChild
    // The text of a textarea is not part of the document's selection and has to be selected by the
    // field's own method.
    if (shown instanceof HTMLTextAreaElement) shown.select()
    else if (shown) getSelection()?.selectAllChildren(shown)
    document.execCommand('copy')
    shown?.remove()
  }, source)
  await body().focus()
  await key('Control+v')
  await expect.poll(kept).toBe(`<h2>标题</h2>${after}`)
})

test('a line that is copied by a triple click brings no empty one along', async () => {
  await body().click()
  await paste('<span style="white-space: pre-wrap">一\n</span><br class="Apple-interchange-newline">')
  await type('二')
  // Both the line break in the span and the `<br>` behind it only end the copied line, so 二
  // follows on the same line.
  expect(await kept()).toBe('<p>一二</p>')
})

test('white space in markup is a line break only where its page shows one', async () => {
  await give('')
  await paste(`<div style="white-space: pre-wrap">
    <p>一\r\n二</p>
    <b>三</b>\n<i>四</i><span style="white-space: normal">五\n六</span></div>
    <p>七\n八</p><p style="white-space-collapse: preserve">九\n十</p><section><div></div></section>
    <br class="Apple-interchange-newline">`)
  // The outer `pre-wrap` applies to 一二 and to the bare text around 三, so their breaks count. 五六
  // sets it back to normal and 七八 lies outside, where a break is just a space. The empty section
  // leaves no line.
  expect(await kept()).toBe('<p>一<br>二</p><p><b>三</b></p><p><i>四</i>五 六</p><p>七 八</p><p>九<br>十</p>')
})

/**
 * A table as a spreadsheet puts it on the clipboard, with unquoted attributes, fragment marks and
 * cells merged in both directions. The line break within 小份 is only a wrapped source line and must
 * become a space.
 */
const spreadsheet = `<style>td { white-space: nowrap }</style><table width=174><!--StartFragment-->
 <col width=87 span=2>
 <tr height=19>
  <td rowspan=2 width=87>可颂<br>原味</td>
  <td width=87>小份
  两只</td><td align=right>9</td>
 </tr>
 <tr height=19><td>大份</td><td align=right>12</td></tr>
 <tr><td colspan=2 style='mso-ignore:colspan'>现烤的吐司</td><td align=right>15</td></tr>
<!--EndFragment--></table>`

// Rows are separated by `|` and cells by commas; `text*across*down` is a merged cell. So 可颂*1*2 is
// one column wide and two rows high, and the result has an empty cell below it that keeps 大 and 12
// in their columns.
test.each([
  ['down', '可颂*1*2,小,9|大,12', '可颂,小,9|,大,12'],
  ['across', '价格*3*1|可颂,小,9', '价格,,|可颂,小,9'],
  ['both ways', '可颂*2*2,9|12|吐司,大,15', '可颂,,9|,,12|吐司,大,15'],
  ['in the middle', '可颂,小*1*2,9|吐司,15', '可颂,小,9|吐司,,15'],
  ['to the end and far beyond', '价格*100000*1|可颂*1*0,9|12*1*99999', '价格,|可颂,9|,12'],
  ['in every row', '可颂*2*1,9|吐司*2*1,15', '可颂,9|吐司,15'],
  ['by a spreadsheet', spreadsheet, '可颂<br>原味,小份 两只,9|,大份,12|现烤的吐司,,15'],
])('the prices of a pasted list keep their column beside cells merged %s', async (_, source, after) => {
  const write = (rows: string) =>
    rows.split('|').map(row => {
      const cells = row.split(',').map(cell => {
        // In HTML a `rowspan` of 0 reaches to the end of the table section. That row and the spans
        // of 100000 and 99999 must come out as three rows of two cells, not as a table of the size
        // they claim.
        const [text, across, down] = cell.split('*')
        return `<td${across ? ` colspan="${across}" rowspan="${down}"` : ''}>${text}</td>`
      })
      return `<tr>${cells.join('')}</tr>`
    })
  const table = (rows: string) => `<table><tbody>${write(rows).join('')}</tbody></table>`
  await give('')
  await paste(source.startsWith('<') ? source : table(source))
  expect(await kept()).toBe(table(after))
})

test('a table that is merged without end is refused', async () => {
  await give('<p>一</p>')
  await select('一')
  // Nine cells of 1000 columns each, going down through some 9000 rows, would fill about 81
  // million cells. The table must be refused before it is spread out, and the article stays as it
  // was.
  await paste(`<table><tr>${'<td colspan="1000" rowspan="0">二</td>'.repeat(9)}${'<tr>'.repeat(9000)}</table>`)
  await page.getByText('文章结构过于复杂').waitFor()
  expect(await kept()).toBe('<p>一</p>')
})

test('a key that is held on the toolbar changes the format and leaves the selected text', async () => {
  await give('<p>一二三</p>')
  await select('二', '二')
  await page.getByRole('button', { name: '加粗', exact: true }).focus()
  // Held Enter clicks a focused button again and again. Four toggles would end without bold, so
  // only the first may count.
  await hold('Enter', 4)
  expect(await kept()).toBe('<p>一<b>二</b>三</p>')
  // A fresh press goes to the text, where 二 is still selected, and replaces it with a new line.
  await key('Enter')
  expect(await kept()).toBe('<p>一</p><p>三</p>')
})

test('a press on the toolbar ends the word that an input method spells', async () => {
  await give('<p>一</p>')
  await select('一')
  await spell('ni')
  await press('引用')
  await type('好')
  // The letters ni were never committed by the input method, yet they stay as text, and the quote
  // is applied around them. The three undos then take back 好, the quote and ni.
  expect([await html(), await kept()]).toEqual(Array(2).fill('<blockquote>ni好一</blockquote>'))
  await key('Control+z', 'Control+z', 'Control+z')
  expect(await kept()).toBe('<p>一</p>')
})

test('a cancelled word is no change', async () => {
  await give('<p>一</p>')
  for (const field of [page.getByLabel('文章标题'), body()]) {
    await field.click()
    await spell('ni')
    // An empty composition is how the input method gives up a word.
    await keyboard.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 })
  }
  const { composing, unsaved } = await page.evaluate(() => window.articleTrial.saving.store.read())
  // Neither field may leave the store waiting for a composition or holding something to save.
  expect([composing, unsaved]).toEqual([false, []])
})

test('a generated text waits for the word that is being composed', async () => {
  const title = page.getByLabel('文章标题')
  const generate = (text: string) =>
    page.evaluate(text => {
      const blocks = [{ tag: 'p' as const, children: [{ text }] }]
      window.articleTrial.preview(text ? { title: text, blocks } : null)
    }, text)
  await give('<p>一</p>')
  await select('一')
  await spell('ni')
  await generate('生成的')
  // Redrawing now would destroy the open word, so neither the body nor the title shows the preview
  // yet.
  expect([await html(), await title.inputValue()]).toEqual(['<p>ni一</p>', ''])
  await keyboard.send('Input.insertText', { text: '你' })
  // With the word committed, the preview that was waiting appears.
  await expect.poll(html).toBe('<p>生成的</p>')
  await generate('')
  await title.fill('')
  await spell('hao')
  await generate('生成的')
  await keyboard.send('Input.insertText', { text: '好' })
  await expect.poll(() => title.inputValue()).toBe('生成的')
  await generate('')
  // What was composed meanwhile is not lost under the preview: the title keeps 好 and the text
  // keeps 你, and both are back once it ends.
  expect([await title.inputValue(), await html(), await kept()]).toEqual(['好', '<p>你一</p>', '<p>你一</p>'])
})

test('what is written after the article was replaced under a composition is saved', async () => {
  await give('<p>一</p>')
  await select('一')
  await spell('ni')
  await page.evaluate(() => {
    const { saving } = window.articleTrial
    const { article } = saving.store.read()
    // Replaces 一 by 二 in the store while ni is still open in the body.
    if (article) saving.updateArticle({ ...article, blocks: [{ tag: 'p', children: [{ text: '二' }] }] })
  })
  await keyboard.send('Input.insertText', { text: '你' })
  await type('12')
  await key('Backspace')
  // The committed 你 lands in the new article, before 二. Of the typed 12 the Backspace leaves 1,
  // and both views must agree again.
  expect([await html(), await kept()]).toEqual(Array(2).fill('<p>你1二</p>'))
  await key('Control+z', 'Control+z', 'Control+z')
  // Undoing ends at 你二 and doesn't bring back 一, which belonged to the replaced article.
  expect(await kept()).toBe('<p>你二</p>')
})
