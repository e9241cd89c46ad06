import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { VoiceAnnotation } from '#common/creation/voice.ts'
// biome-ignore lint/style/noRestrictedImports: the test, not the page, needs the browser
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import type {} from './trial/held.ts'

let browser: Browser
let page: Page
/** The keyboard's own road into the page: input methods compose through it. */
let keyboard: CDPSession

/** The built page's files by their names. */
async function buildPage() {
  const built = await build({
    ...{ configFile: false, logLevel: 'error', publicDir: false, base: './', root: `${import.meta.dirname}/trial` },
    build: { write: false, target: 'es2023', modulePreload: { polyfill: false } },
  })
  if (!('output' in built)) throw new Error('The build has no output')
  return new Map(built.output.map(file => [file.fileName, file.type === 'chunk' ? file.code : String(file.source)]))
}

beforeAll(async () => {
  const [files, started] = await Promise.all([
    buildPage(),
    chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] }),
  ])
  browser = started
  page = await browser.newPage({ viewport: { width: 900, height: 700 } })
  keyboard = await page.context().newCDPSession(page)
  const types = new Map([
    ['js', 'text/javascript'],
    ['css', 'text/css'],
    ['html', 'text/html'],
  ])
  await page.route('**/*', route => {
    const name = new URL(route.request().url()).pathname.slice(1)
    return route.fulfill({ body: files.get(name) ?? '', contentType: types.get(name.split('.').pop() ?? '') })
  })
  await page.goto('http://trial.test/index.html')
})
afterAll(() => browser?.close())

const field = () => page.getByRole('textbox', { name: '配音文案' })
const text = () => page.evaluate(() => window.trial.text)
/** Each mark as the words it covers, or as the place where it stands. */
const marks = () =>
  page.evaluate(() => window.trial.annotations.map(({ type, start, source }) => `${type} ${source || start}`))
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click()
const undo = () => page.keyboard.press('Control+z')
const type = (letters: string) => page.keyboard.type(letters)

const give = (text: string, ...annotations: VoiceAnnotation[]) =>
  page.evaluate(script => window.trial.give(script), { text, annotations })

/** Goes to a character with the keys, and selects from there. */
async function select(start: number, count = 0) {
  await field().focus()
  await page.keyboard.press('Control+Home')
  for (let i = 0; i < start; i++) await page.keyboard.press('ArrowRight')
  for (let i = 0; i < count; i++) await page.keyboard.press('Shift+ArrowRight')
}

beforeEach(async () => {
  await page.keyboard.press('Escape')
  await give('')
})

test('what is typed, composed and broken into lines is the copy', async () => {
  await field().click()
  await type('😀a')
  await page.keyboard.press('Enter')
  for (const step of ['n', 'ni', 'ni h', 'ni hao'])
    await keyboard.send('Input.imeSetComposition', {
      text: step,
      selectionStart: step.length,
      selectionEnd: step.length,
    })
  expect(await text()).toBe('😀a\n')
  await keyboard.send('Input.insertText', { text: '你好' })
  expect(await text()).toBe('😀a\n你好')
  await type('！')
  expect(await text()).toBe('😀a\n你好！')
  expect(await field().innerText()).toBe('😀a\n你好！')
  await undo()
  await undo()
  expect(await text()).toBe('😀a')
})

test('marks on words and between them follow what is written around them', async () => {
  await give('😀今天聊厨房')
  await select(1, 2)
  await press('重音')
  expect(await marks()).toEqual(['emphasis 今天'])
  await press('停顿')
  await choose('长停顿 · 1 秒')
  expect(await marks()).toEqual(['emphasis 今天', 'pause 3'])
  await page.keyboard.press('ArrowRight')
  await type('我们')
  expect(await text()).toBe('😀今天我们聊厨房')
  expect(await marks()).toEqual(['emphasis 今天', 'pause 3'])
  await select(1)
  await type('嘿')
  expect(await marks()).toEqual(['emphasis 今天', 'pause 4'])
  await select(3)
  await type('早')
  expect([await text(), await marks()]).toEqual(['😀嘿今早天我们聊厨房', ['pause 5']])
  await undo()
  expect(await marks()).toEqual(['emphasis 今天', 'pause 4'])
})

const compose = async (letters: string, written: string) => {
  for (let i = 1; i <= letters.length; i++)
    await keyboard.send('Input.imeSetComposition', { text: letters.slice(0, i), selectionStart: i, selectionEnd: i })
  await keyboard.send('Input.insertText', { text: written })
}
const mark = (type: VoiceAnnotation['type'], start: number, source = '', more = {}): VoiceAnnotation => ({
  ...{ id: `${type}${start}`, type, start, end: start + Array.from(source).length, source, ...more },
})

test('x1 composing at every edge', async () => {
  const at = async (place: number) => {
    await give('')
    await give('😀今天聊厨房', mark('emphasis', 1, '今天'), mark('pause', 3, '', { pause_ms: 600 }), mark('breath', 3))
    await select(place)
    await compose('ni', '你')
    await compose('hao', '好')
    await type('！')
    return [await text(), ...(await marks())].join('|')
  }
  for (let i = 0; i < 9; i++) console.log(i, await at(i))
})
test('x2 backspace', async () => {
  await give('今天聊厨房', mark('pause', 2, '', { pause_ms: 600 }), mark('breath', 2))
  await select(4)
  for (let i = 0; i < 5; i++) {
    await page.keyboard.press('Backspace')
    console.log(await text(), await marks())
  }
  for (let i = 0; i < 5; i++) {
    await undo()
    console.log(await text(), await marks())
  }
  await select(0)
  for (let i = 0; i < 5; i++) {
    await page.keyboard.press('Delete')
    console.log(await text(), await marks())
  }
})
test('x3 paste', async () => {
  await page.evaluate(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    getSelection()?.selectAllChildren(document.getElementById('web') as HTMLElement)
  })
  await page.keyboard.press('Control+c')
  await give('今天聊厨房')
  await select(2, 1)
  await page.keyboard.press('Control+v')
  console.log(JSON.stringify(await text()), await field().innerHTML())
  await type('了')
  console.log(JSON.stringify(await text()))
  await undo()
  await undo()
  console.log(JSON.stringify(await text()))
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+x')
  console.log(JSON.stringify(await text()), await field().innerHTML())
  await page.keyboard.press('Control+v')
  console.log(JSON.stringify(await text()), await field().innerHTML())
})
test('x4 drag', async () => {
  await give('😀今天聊厨房\n再聊聊门店', mark('laughing', 2, '天聊'))
  const box = await field().boundingBox()
  if (!box) return
  await page.mouse.move(box.x + 6, box.y + 26)
  await page.mouse.down()
  await page.mouse.move(box.x + 50, box.y + 26, { steps: 5 })
  await page.mouse.move(box.x + 90, box.y + 26, { steps: 5 })
  await page.mouse.up()
  console.log(await page.evaluate(() => getSelection()?.toString()), await page.getByRole('menu').count())
  await press('重音')
  console.log(await marks(), await page.evaluate(() => getSelection()?.toString()))
  await page.screenshot({ path: '/tmp/x4.png' })
  await page.mouse.click(box.x + 40, box.y + 26)
  console.log(await page.getByRole('menu').innerText())
  await page.screenshot({ path: '/tmp/x5.png' })
  await page.keyboard.press('Escape')
  await type('嗯')
  console.log(await text(), await marks())
})
test('x5 limit', async () => {
  await give('字'.repeat(4998))
  await page.evaluate(() => document.querySelector<HTMLElement>('.copy')?.focus())
  await page.keyboard.press('Control+End')
  const start = Date.now()
  await type('一二三')
  await compose('ni', '你')
  console.log((await text()).slice(-4), await page.getByRole('status').innerText(), Date.now() - start)
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  console.log(JSON.stringify((await text()).slice(-4)), await page.getByRole('status').innerText())
})

test('x6 looks', async () => {
  const text = `每天早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。
总有人问我：一只可颂，凭什么卖十八块？
因为它真的很难做。面团和黄油要反复折叠二十七层，再发酵十六个小时，温度差一度都不行。
我们不用隔夜面团，也不加一滴植物奶油。刚出炉的那一口，你能听见它碎掉的声音。
有位老顾客，从怀孕买到孩子上小学。她说，闻到这个味道，就知道到家了。
这个周末，到店说一句“早安小满”，第二只半价。我在和睦路，等你来。`
  const over = (type: VoiceAnnotation['type'], word: string, more = {}) =>
    mark(type, Array.from(text.slice(0, text.indexOf(word))).length, word, more)
  const at = (type: VoiceAnnotation['type'], word: string, more = {}) => {
    const place = over(type, word).end
    return { ...mark(type, place, '', more), source: '' }
  }
  await give(
    text,
    at('pause', '十八块？', { pause_ms: 600 }),
    over('emphasis', '二十七层'),
    over('reading', '发酵', { reading: 'fā jiào' }),
    at('breath', '都不行。\n'),
    over('emphasis', '第二只半价'),
    over('laughing', '等你来'),
    over('reading', '难', { reading: 'nán nán nán' }),
    over('emphasis', '从怀孕买到孩子上小学。她说，闻到这个味道，就知道到家了'),
    over('laughing', '孩子'),
  )
  for (const [width, height] of [
    [1040, 760],
    [640, 560],
  ] as const) {
    await page.setViewportSize({ width, height })
    await page.evaluate(() => {
      const s = document.querySelector<HTMLElement>('.copy-editor')
      if (s) s.style.height = `${innerHeight - 20}px`
    })
    await page.screenshot({ path: `/tmp/look-${width}.png` })
    await select(10, 4)
    await press('读音')
    await page.screenshot({ path: `/tmp/look-${width}-reading.png` })
    await page.keyboard.press('Escape')
    await press('停顿')
    await page.screenshot({ path: `/tmp/look-${width}-pause.png` })
    await page.keyboard.press('Escape')
  }
})
