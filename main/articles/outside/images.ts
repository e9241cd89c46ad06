import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { MOST_PICTURE } from '#common/articles/validate.ts'
import { Failure, sentenceOf } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import { type PublicNetwork, pictureSize, publicGet } from '#platform/node/index.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { type HiddenPages, withHiddenPage } from '../../window/hidden-page.ts'

const MOST_PIXELS = 80_000_000
const LONGEST_SIDE = 1920
const DECODING_MS = 10_000
const undecodable = (cause?: unknown) => new Failure('图片文件无法解码', { cause })

const pageOf = (bytes: Uint8Array) => `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:">
<img src="data:image/webp;base64,${Buffer.from(bytes).toString('base64')}">`

/**
 * Runs in the page and draws its image to a canvas. The browser detects the real format, whatever the data URL
 * says.
 */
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

/** Decodes any picture that a browser can show to a JPEG data URL, in an isolated page. */
export const createBrowserDecoder =
  (shell: HiddenPages & Pick<DesktopShell, 'folders'>) =>
  async (bytes: Uint8Array): Promise<string> => {
    const folder = await mkdtemp(join(shell.folders.temp, 'morvia-image-'))
    try {
      const file = join(folder, 'picture.html')
      await writeFile(file, pageOf(bytes), { mode: 0o600 })
      const address = pathToFileURL(file).href
      return await withHiddenPage(
        shell,
        {
          purpose: 'growth-image',
          width: 64,
          height: 64,
          throttle: false,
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

const MOST_BYTES = 2_000_000
const request = {
  headers: { Accept: 'image/png,image/jpeg,image/webp,image/gif', 'User-Agent': 'Morvia-Article/1.0' },
  silenceMs: 12_000,
  mostRedirects: 4,
  refusals: {
    text: '图片链接无效',
    form: '请使用公开的 HTTPS 图片链接',
    private: '图片地址不能是内网地址',
    redirects: '图片跳转次数过多',
    silent: '图片读取超时，请重试',
  },
}
const isPictureType = (type = '') => /^image\/(png|jpe?g|webp|gif)\s*(;|$)/i.test(type)

export type ImportedImage = { src: string; sourceUrl: string }
export type ImageImport = (url: unknown) => Promise<ImportedImage>

/** The picture's size from its header; null for an unknown format. */
export const sizeOf = (bytes: Buffer) =>
  pictureSize({ size: bytes.length, bytes: async (at, length) => bytes.subarray(at, at + length) }).catch(() => null)

/** Makes a JPEG data URL of any picture that a browser can show; of one that moves, its first frame. */
export type JpegMaker = (bytes: Buffer) => Promise<string>

type Decoders = HiddenPages & Pick<DesktopShell, 'folders' | 'recode'>

export function createJpegMaker(shell: Decoders): JpegMaker {
  const decode = createBrowserDecoder(shell)
  return async bytes => {
    const size = await sizeOf(bytes)
    // Against decompression bombs: two megabytes can unpack to more pixels than fit into memory.
    if (size && size.width * size.height > MOST_PIXELS) throw undecodable()
    const drawn = size && shell.recode(bytes, { fit: LONGEST_SIDE, type: 'jpeg', quality: 0.85 })
    const picture = drawn && (await within(DECODING_MS, drawn, undecodable))
    return picture ? `data:image/jpeg;base64,${Buffer.from(picture.bytes).toString('base64')}` : decode(bytes)
  }
}

/** Replaces the system's English network messages by a sentence for the user. */
const unreachable = (cause: unknown): never => {
  throw new Failure(sentenceOf(cause, '图片链接连接失败，请检查网络，或换一张图片'), { cause })
}

/** Fetches a picture from a public URL and makes it a JPEG that an article may hold. */
export function createImageImporter({ shell, network }: { shell: Decoders; network?: PublicNetwork }): ImageImport {
  const jpegOf = createJpegMaker(shell)

  return async url => {
    const answer = await publicGet(String(url), request, network).catch(unreachable)
    const refuse = (sentence: string) => {
      answer.drop()
      return new Failure(sentence)
    }
    if (answer.status !== 200) throw refuse('图片链接暂时无法读取')
    if (!isPictureType(answer.headers['content-type'])) throw refuse('链接没有返回可用图片')
    const bytes = await answer.read(MOST_BYTES).catch(unreachable)
    if (!bytes) throw new Failure('请选择2MB以内的图片')
    const src = await jpegOf(bytes)
    if (src.length > MOST_PICTURE) throw new Failure('图片过大，请压缩后插入')
    return { src, sourceUrl: new URL(String(url)).href }
  }
}
