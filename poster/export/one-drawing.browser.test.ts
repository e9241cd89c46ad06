/*
 * Compares the poster on the page with the exported file, pixel by pixel, in a real Chromium. Vite
 * builds the trial page in memory, Playwright answers the page's requests from that build, and the
 * tests call the page's window.posterTrial to show or save an item. The tests share one browser
 * page, and each show replaces the poster of the one before. Other tests measure text lengths and
 * count dark pixels instead of comparing pictures.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
// biome-ignore lint/style/noRestrictedImports: the test, not the page, needs the browser
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { fontRoles } from '../state/fonts.ts'
import { type ImageLayer, type Item, plainText, type TextLayer } from '../state/records.ts'
import { sceneDefaults } from '../state/scenes.ts'
import type {} from './trial/poster.ts'

const [width, height] = [1080, 1440]
let browser: Browser
let page: Page

/**
 * Returns the built files by name. Nothing is written to disk, so the map is the only place to get
 * them from.
 */
async function buildPage() {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    base: './',
    root: `${import.meta.dirname}/trial`,
    build: { write: false, target: 'es2023', assetsInlineLimit: 0, modulePreload: { polyfill: false } },
  })
  // Vite's build can also return an array or a watcher, so this check narrows the type before the
  // output is read.
  if (!('output' in built)) throw new Error('The build has no output')
  return new Map(
    built.output.map(file => [file.fileName, Buffer.from(file.type === 'chunk' ? file.code : file.source)]),
  )
}

beforeAll(async () => {
  const [files, started] = await Promise.all([buildPage(), chromium.launch({ executablePath: findChromium() })])
  browser = started
  page = await browser.newPage({ viewport: { width, height } })
  const types: Record<string, string> = { js: 'text/javascript', css: 'text/css', html: 'text/html', ttf: 'font/ttf' }
  // No server listens at this address: the handler answers each request from the map, with the
  // content type taken from the file's extension.
  await page.route('http://trial.test/**', route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname.slice(1))
    return route.fulfill({ body: files.get(name), contentType: types[name.split('.').pop() ?? ''] })
  })
  await page.goto('http://trial.test/index.html')
  await page.waitForFunction(() => window.posterTrial)
})
// The browser is still undefined if the build or the launch failed, hence the optional call.
afterAll(() => browser?.close())

function picture(w: number, h: number) {
  const canvas = createCanvas(w, h)
  const context = canvas.getContext('2d')
  // Three flat bands of equal height, light enough that none of them counts as ink in the test of
  // bold text.
  for (const [index, colour] of ['#e9d8c4', '#b7c9b0', '#d99a6c'].entries()) {
    context.fillStyle = colour
    context.fillRect(0, (index * h) / 3, w, h / 3)
  }
  return canvas.toDataURL('image/png')
}

/**
 * Ids must differ between layers, because the drawing names each shadow filter after its layer's
 * id.
 */
let id = 0
const text = (words: string, y: number, more: Partial<TextLayer> = {}): TextLayer => ({
  id: ++id,
  type: 'text',
  text: words,
  x: 70,
  y,
  w: 620,
  h: 120,
  font: 'sans',
  fontSize: 56,
  bold: false,
  color: '#5b503e',
  ...plainText,
  ...more,
})
const code: ImageLayer = {
  id: ++id,
  type: 'image',
  role: '二维码',
  name: '二维码',
  src: picture(90, 60),
  aspect: 1.5,
  x: 815,
  y: 1175,
  w: 200,
  h: 133,
}
const poster = (baseLayers: TextLayer[], attachments: Item['attachments'] = []): Item => ({
  label: 'main',
  kind: 'main',
  fields: sceneDefaults('moments'),
  status: 'ready',
  revision: 1,
  src: picture(300, 400),
  baseLayers,
  attachments,
  panel: {} as Item['panel'],
})

/**
 * The picture is drawn unscaled on a canvas of the poster's size, so a file of other dimensions is
 * cropped or padded here. Its true size is returned as well, for the caller to check.
 */
async function pixelsOf(file: Buffer | string) {
  const image = await loadImage(file)
  const context = createCanvas(width, height).getContext('2d')
  context.drawImage(image, 0, 0)
  return { size: [image.width, image.height], data: context.getImageData(0, 0, width, height).data }
}

/** How many pixels of the saved file aren't what the page shows. */
async function strayPixels(item: Item): Promise<number> {
  // The shown width equals the viewport's, so the screenshot has one pixel for each pixel of the
  // file.
  await page.evaluate(([item, width]) => window.posterTrial.show(item, width), [item, width] as const)
  const shown = await pixelsOf(await page.screenshot())
  const saved = await pixelsOf(await page.evaluate(item => window.posterTrial.save(item), item))
  expect(saved.size).toEqual([width, height])
  let stray = 0
  for (let at = 0; at < shown.data.length; at += 4) {
    const channels = [0, 1, 2].map(channel =>
      Math.abs(Number(shown.data[at + channel]) - Number(saved.data[at + channel])),
    )
    // A pixel counts once, when its worst colour channel differs by more than 48 of 255. Smaller
    // differences, as smoothing at the edges of letters can cause, are let through; alpha isn't
    // compared.
    if (Math.max(...channels) > 48) stray++
  }
  return stray
}

const words = '第二杯半价 Latte 周末限定，带上朋友一起来坐坐'

test('the saved file is what the page shows: every typeface, its weights, effects and pictures', async () => {
  const faces = fontRoles.map((font, index) => text(words, 40 + index * 180, { font, bold: index % 2 === 0 }))
  const effects = { stroke: true, strokeWidth: 6, shadow: true, shadowColor: '#101010', shadowX: 8, shadowY: 10 }
  // Double spaces and an empty line are included, since both are easily lost between the screen
  // and a file.
  const own = [text('欢迎  到店\n\n了解更多', 980, { ...effects, font: 'brush', fontSize: 90 }), code]
  expect(await strayPixels(poster(faces, own))).toBeLessThan(40)
})

test('what a model or a user wrote is drawn, and never read as markup', async () => {
  // If this ran as script, window.posterTrial would be null and the save that follows would fail.
  // The control character and the lone surrogate at the end aren't allowed in XML, so the export
  // has to drop them to get a readable SVG.
  const evil =
    '"/><script>window.posterTrial = null</script><image href="x" onerror="window.posterTrial=null"/>&\u0001\ud800'
  const item = poster([text(evil, 200, { color: evil, font: evil, backing: true, backingColor: evil })])
  expect(await strayPixels(item)).toBeLessThan(40)
  expect(await page.evaluate(() => document.querySelectorAll('script[src=""], [onerror]').length)).toBe(0)
})

test('lines are as long on a small board as in the file, so that none breaks elsewhere', async () => {
  const item = poster(fontRoles.map((font, index) => text('半价 Latte 18:30 起', 40 + index * 180, { font })))
  const lengths = async (shownWidth: number) => {
    await page.evaluate(([item, width]) => window.posterTrial.show(item, width), [item, shownWidth] as const)
    // The computed length is in the SVG's own units, not in screen pixels. A board 317 pixels
    // wide, scaled to about 0.29, must therefore give the same numbers as one of 1080.
    return page.evaluate(() =>
      [...document.querySelectorAll('text')].map(line => Math.round(line.getComputedTextLength())),
    )
  }
  expect(await lengths(317)).toEqual(await lengths(width))
})

test('bold makes a difference where the typeface has weights', async () => {
  const inked = async (bold: boolean) => {
    const saved = await page.evaluate(
      item => window.posterTrial.save(item),
      poster([text(words, 40, { bold, color: '#000000' })]),
    )
    const { data } = await pixelsOf(saved)
    // Every fourth byte is a pixel's red value. The bands of the background have 233, 183 and 217
    // there, so only the black text falls below 60.
    return data.filter((value, at) => at % 4 === 0 && value < 60).length
  }
  expect(await inked(true)).toBeGreaterThan((await inked(false)) * 1.3)
})
