import { fontFiles } from '../fonts/files.ts'
import { type FontRole, fontRole, posterFonts } from '../state/fonts.ts'
import type { Item } from '../state/records.ts'
import { dataUrlOf } from './data-url.ts'

const files = new Map<FontRole, Promise<string>>()

async function readFont(role: FontRole): Promise<string> {
  const failure = (cause?: unknown) => new Error('字体读取失败', { cause })
  const response = await fetch(fontFiles[role]).catch(cause => Promise.reject(failure(cause)))
  if (!response.ok) throw failure(response.status)
  return dataUrlOf(await response.blob()).catch(cause => Promise.reject(failure(cause)))
}

/** A typeface's file, read once. One that couldn't be read is tried again by the next export. */
function fontFile(role: FontRole): Promise<string> {
  const known = files.get(role)
  if (known) return known
  const reading = readFont(role)
  files.set(role, reading)
  reading.catch(() => files.delete(role))
  return reading
}

/** The style that gives a drawing its typefaces: a drawing that is shown as a picture sees none of the page. */
export async function fontCss(item: Item, original: boolean): Promise<string> {
  const layers = [...item.baseLayers, ...(original ? [] : item.attachments)]
  const roles = new Set(layers.flatMap(layer => (layer.type === 'text' ? [fontRole(layer.font)] : [])))
  const rules = [...roles].map(
    async role =>
      `@font-face{font-family:${posterFonts[role].family};src:url("${await fontFile(role)}");font-weight:100 900;font-style:normal}`,
  )
  return (await Promise.all(rules)).join('')
}
