/*
 * Decodes pictures with the browser's own codecs: the bytes are embedded in a temporary HTML file,
 * a hidden page opens it, and a script there draws the image on a white canvas, as JPEG has no
 * transparency. The script's data URL is the result. The folder must outlive the page, and is
 * deleted whether decoding works or not.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Failure } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { type HiddenPages, withHiddenPage } from '../../window/hidden-page.ts'

/**
 * Compared with width times height before the image is drawn; exactly 80,000,000 still passes.
 */
export const MOST_PIXELS = 80_000_000
/**
 * Scales down only: 3840 by 1000 gives a factor of 0.5 and so 1920 by 500, while smaller pictures
 * keep their size.
 */
export const LONGEST_SIDE = 1920
export const DECODING_MS = 10_000
export const undecodable = (cause?: unknown) => new Failure('图片文件无法解码', { cause })

const pageOf = (bytes: Uint8Array) => `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:">
<img src="data:image/webp;base64,${Buffer.from(bytes).toString('base64')}">`

/** Runs in the page, in whose image the bytes lie: the browser tells their real format by itself. */
const draw = `(async () => {
  const image = document.images[0]
  const { naturalWidth: width, naturalHeight: height } = image
  if (!width || !height || width * height > ${MOST_PIXELS}) throw new Error('Nothing to draw')
  await image.decode()
  const scale = Math.min(1, ${LONGEST_SIDE} / width, ${LONGEST_SIDE} / height)
  const side = length => Math.max(1, Math.round(length * scale))
  const canvas = Object.assign(document.createElement('canvas'), { width: side(width), height: side(height) })
  const context = canvas.getContext('2d')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.85)
})()`

/** Turns any picture that a browser can show into a JPEG data address, in a page that can reach nothing else. */
export const createBrowserDecoder =
  (shell: HiddenPages & Pick<DesktopShell, 'folders'>) =>
  async (bytes: Uint8Array): Promise<string> => {
    // Each call gets a folder of its own, so decodings that run at once can't overwrite each
    // other's page.
    const folder = await mkdtemp(join(shell.folders.temp, 'morvia-image-'))
    try {
      const file = join(folder, 'picture.html')
      await writeFile(file, pageOf(bytes), { mode: 0o600 })
      const address = pathToFileURL(file).href
      // The await matters: without it, `finally` would delete the folder while the page still
      // needs it, and `catch` would miss its errors.
      return await withHiddenPage(
        shell,
        {
          purpose: 'growth-image',
          width: 64,
          height: 64,
          throttle: false,
          // Exactly this one file may load, not others on the disk.
          mayLoad: url => url === address || url.startsWith('data:'),
          ms: DECODING_MS,
          late: undecodable,
        },
        async page => {
          await page.load(address)
          return page.run<string>(draw)
        },
      )
    } catch (error) {
      throw undecodable(error)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }
