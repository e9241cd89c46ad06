/*
 * Runs the photo conversion in a real Chromium, because it depends on canvas and image decoding.
 * The setup bundles the module into one script and adds it to a blank page, where callbacks passed
 * to `page.evaluate` reach it as the global `photos`. One test takes the browser's own handling of
 * JPEG orientation as the reference for all eight orientations. The table after it checks type,
 * byte and pixel limits and the resulting file name.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
// biome-ignore lint/style/noRestrictedImports: the test, not the page, needs the browser
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import type { normalizeAvatarPhoto } from './normalize-photo.ts'

/**
 * Declared for the type checker alone: the bundle defines this global in the page, under the
 * `name` given to the build, so the two names must match.
 */
declare const photos: { normalizeAvatarPhoto: typeof normalizeAvatarPhoto }

let browser: Browser
let page: Page

beforeAll(async () => {
  const entry = `${import.meta.dirname}/normalize-photo.ts`
  const [built, started] = await Promise.all([
    build({
      configFile: false,
      logLevel: 'error',
      publicDir: false,
      build: { write: false, target: 'es2023', lib: { entry, formats: ['iife'], name: 'photos' } },
    }),
    chromium.launch({ executablePath: findChromium() }),
  ])
  browser = started
  page = await browser.newPage()
  // `build` may return one result or an array of them, so both are flattened; the `output` check
  // narrows out a watcher, which has none.
  const [script] = [built].flat().flatMap(result => ('output' in result ? result.output : []))
  await page.addScriptTag({ content: script?.type === 'chunk' ? script.code : '' })
})
// The browser is undefined if the setup failed before the launch was done.
afterAll(() => browser?.close())

test('a WebP photo stands as the browser itself puts up a JPEG that was held the same way', async () => {
  const pairs = await page.evaluate(async () => {
    // The sides differ and each quarter has its own colour, so every turn or mirroring changes the
    // size or the corners.
    const canvas = new OffscreenCanvas(100, 200)
    const surface = canvas.getContext('2d')
    const colours = ['#f00', '#0f0', '#00f', '#fff']
    for (const [index, colour] of colours.entries()) {
      if (!surface) throw new Error('Nothing to draw on')
      surface.fillStyle = colour
      surface.fillRect((index % 2) * 50, index < 2 ? 0 : 100, 50, 100)
    }
    const bytesOf = async (type: string) =>
      new Uint8Array(await (await canvas.convertToBlob({ type, quality: 1 })).arrayBuffer())
    const [webp, jpeg] = await Promise.all([bytesOf('image/webp'), bytesOf('image/jpeg')])

    /** Size and corner colours of a picture as it is shown. */
    async function look(file: Blob) {
      const picture = await createImageBitmap(file)
      const { width, height } = picture
      const sight = new OffscreenCanvas(width, height).getContext('2d')
      sight?.drawImage(picture, 0, 0)
      // Lossy compression shifts colours a little, so each channel is reduced to 0 or 1: red with
      // its alpha reads as 1001.
      const corner = (x: number, y: number) =>
        [...(sight?.getImageData(x, y, 1, 1).data ?? [])].map(value => (value > 127 ? 1 : 0)).join('')
      const [right, bottom] = [width - 10, height - 10]
      return [width, height, corner(10, 10), corner(right, 10), corner(10, bottom), corner(right, bottom)].join(' ')
    }

    const pairs: [string, string][] = []
    for (let held = 1; held <= 8; held++) {
      // A little-endian TIFF block of 26 bytes: an 8-byte header, a directory with one orientation
      // entry whose value is `held`, and a zero offset for the next directory.
      const exif = [73, 73, 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, held, 0, 0, 0, 0, 0, 0, 0]
      const note = [69, 120, 105, 102, 0, 0, ...exif]
      // The length 26 fits in one byte and is even, so the chunk needs no padding. The RIFF size
      // stays as it was, since the chunk walk goes by the number of bytes.
      const taken = [webp, new Uint8Array([69, 88, 73, 70, exif.length, 0, 0, 0, ...exif])]
      // The segment goes right after the two-byte start marker of the JPEG. Its length field
      // counts itself: 6 + 26 + 2 = 34.
      const known = [jpeg.slice(0, 2), new Uint8Array([255, 225, 0, note.length + 2, ...note]), jpeg.slice(2)]
      const photo = new File(taken, 'photo.webp', { type: 'image/webp' })
      pairs.push([
        await look(await photos.normalizeAvatarPhoto(photo)),
        await look(new Blob(known, { type: 'image/jpeg' })),
      ])
    }
    return pairs
  })
  // Eight different looks prove that the comparison below can tell the orientations apart.
  expect(new Set(pairs.map(([shown]) => shown)).size).toBe(8)
  expect(pairs.map(([shown]) => shown)).toEqual(pairs.map(([, wanted]) => wanted))
})

const MOST = 10 * 1024 * 1024

/** The name and type of a converted picture, or the error. */
const normalized = (name: string, type: string, [width, height]: [number, number], padding = 0) =>
  page.evaluate(
    async ([name, type, width, height, padding]) => {
      const canvas = new OffscreenCanvas(width, height)
      canvas.getContext('2d')?.fillRect(0, 0, 1, 1)
      const drawn = await canvas.convertToBlob({ type })
      // Zero bytes after the picture raise the file to exactly `padding` bytes; a picture that is
      // already larger gets none.
      const rest = new Uint8Array(Math.max(0, padding - drawn.size))
      const file = new File([drawn, rest], name, { type, lastModified: 7 })
      try {
        const photo = await photos.normalizeAvatarPhoto(file)
        // Identity, not equality: a JPEG or PNG must come back as the same File object.
        return photo === file ? 'as it is' : [photo.name, photo.type, photo.lastModified].join()
      } catch (error) {
        return error instanceof Error ? error.message : ''
      }
    },
    [name, type, width, height, padding] as const,
  )

const unfit = '照片尺寸不适合上传，请使用清晰的正面照片'

// The limits are inclusive: 64 and 4096 pixels pass, 63 and 4097 fail, and exactly 10 MiB passes.
// The 20 × 20 JPEG passes because only WebP pictures are measured.
test.each<[string, string, [number, number], number, string]>([
  ['small.jpg', 'image/jpeg', [20, 20], 0, 'as it is'],
  ['large.png', 'image/png', [64, 64], MOST, 'as it is'],
  ['larger.png', 'image/png', [64, 64], MOST + 1, '照片须为10MB以内的非空图片'],
  ['店主.近照.webp', 'image/webp', [64, 4096], 0, '店主.近照.png,image/png,7'],
  ['photo', 'image/webp', [4096, 64], 0, 'photo.png,image/png,7'],
  ['narrow.webp', 'image/webp', [63, 200], 0, unfit],
  ['wide.webp', 'image/webp', [4097, 200], 0, unfit],
])('%s', async (name, type, size, bytes, result) => {
  expect(await normalized(name, type, size, bytes)).toBe(result)
})
