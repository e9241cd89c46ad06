/*
 * Turns a poster into a PNG or JPG inside the browser. The poster is first written as an SVG that
 * carries its own fonts, then loaded as an image, drawn on a canvas of the poster's dimensions and
 * encoded. Font files are kept in memory between exports, and a failure at any of these stages
 * rejects the export with a message for the user.
 */
import { fontFiles } from '../fonts/files.ts'
import { unprintable } from '../layers/fitting.ts'
import { compositeFile } from '../layers/index.ts'
import { dataUrlOf } from '../pictures/local-images.ts'
import { type FontRole, fontRole, posterFonts } from '../state/fonts.ts'
import type { Item } from '../state/records.ts'
import { dimensions } from '../state/state.ts'
import { warmFonts } from '../view/index.ts'
import type { Format } from './files.ts'

/**
 * Holds promises rather than finished texts, so exports that run at the same time share one
 * download.
 */
const files = new Map<FontRole, Promise<string>>()

async function readFont(role: FontRole): Promise<string> {
  // An unreachable file, a bad HTTP status and an unreadable body all give the same message; the
  // cause tells them apart.
  const failure = (cause?: unknown) => new Error('字体读取失败', { cause })
  const response = await fetch(fontFiles[role]).catch(cause => Promise.reject(failure(cause)))
  if (!response.ok) throw failure(response.status)
  return dataUrlOf(await response.blob()).catch(cause => Promise.reject(failure(cause)))
}

/** Loads a font file as a data URL, cached. After a failure the next export tries again. */
function fontFile(role: FontRole): Promise<string> {
  const known = files.get(role)
  if (known) return known
  const reading = readFont(role)
  files.set(role, reading)
  // This handler only clears the cache. The caller still gets the rejection, through the promise
  // returned below.
  reading.catch(() => files.delete(role))
  return reading
}

/** `@font-face` rules with embedded fonts: an SVG rendered as an image can't use those of the page. */
export async function fontCss(item: Item, original: boolean): Promise<string> {
  // An original leaves out the attachments, so fonts that only they use aren't embedded either.
  const layers = [...item.baseLayers, ...(original ? [] : item.attachments)]
  // A set, so that three text layers in one typeface embed its file once.
  const roles = new Set(layers.flatMap(layer => (layer.type === 'text' ? [fontRole(layer.font)] : [])))
  const rules = [...roles].map(
    async role =>
      `@font-face{font-family:${posterFonts[role].family};src:url("${await fontFile(role)}");font-weight:100 900;font-style:normal}`,
  )
  return (await Promise.all(rules)).join('')
}

/** The poster as a self-contained SVG file with embedded pictures and fonts. */
async function posterFile(item: Item, original: boolean): Promise<Blob> {
  // An SVG image is parsed as strict XML, where a single forbidden character makes the whole
  // picture unreadable.
  const drawing = String(compositeFile(item, original)).replace(unprintable, '')
  // The last closing tag is that of the root element, so the style rules land inside the drawing.
  const end = drawing.lastIndexOf('</svg>')
  const parts = [drawing.slice(0, end), '<style>', await fontCss(item, original), '</style>', drawing.slice(end)]
  return new Blob(parts, { type: 'image/svg+xml;charset=utf-8' })
}

async function pictureOf(file: Blob): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file)
  const picture = new Image()
  try {
    picture.src = address
    // Has to be awaited inside the try: returning the bare promise would revoke the address before
    // the picture has loaded.
    await picture.decode()
    return picture
  } catch (cause) {
    throw new Error('海报图片转换失败', { cause })
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Draws on a canvas and encodes it as a picture file. */
export async function encoded(
  { width, height }: { width: number; height: number },
  format: Format,
  paint: (context: CanvasRenderingContext2D) => void,
  failure = '无法导出海报文件',
): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (context) paint(context)
  const type = format === 'jpg' ? 'image/jpeg' : 'image/png'
  // The quality of 0.94 affects JPEG only; PNG ignores it. The callback gets null if encoding
  // fails.
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, 0.94))
  // A missing context skipped the painting above, so the blank canvas is rejected here instead of
  // being saved.
  if (!context || !blob) throw new Error(failure)
  return blob
}

/** Renders the finished poster to a picture file. */
export async function imageBlob(item: Item, format: Format, original: boolean): Promise<Blob> {
  await warmFonts()
  const picture = await pictureOf(await posterFile(item, original))
  const size = dimensions(item)
  return encoded(size, format, context => context.drawImage(picture, 0, 0, size.width, size.height))
}
