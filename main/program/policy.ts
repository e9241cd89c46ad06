import { isId, isRecord } from '#common/checks.ts'
import { type CloudSettings, isMediaTransport } from '#common/cloud/origins.ts'
import { shownFileName } from '#common/file-names.ts'
import { product, webSiteOrigins } from '#common/product.ts'
import type { Ask, Call, Window } from '#platform/shell/index.ts'

export const MAX_MEDIA_BYTES = 512 * 1024 * 1024

/** The hosts that media may be downloaded from, and the one development origin, if any. */
export type DownloadHosts = { hosts: ReadonlySet<string>; developmentOrigin: string | null }

/** `named` is the list in `DOVREL_MEDIA_HOSTS`; the product's own hosts always belong to it. */
export function downloadHosts(named: string | undefined, cloud: CloudSettings): DownloadHosts {
  const others = (named ?? '').split(',').map(host => host.trim())
  const own = [cloud.apiOrigin, ...product.mediaOrigins, ...webSiteOrigins].map(origin => new URL(origin).hostname)
  return { hosts: new Set([...others.filter(host => host !== ''), ...own]), developmentOrigin: cloud.developmentOrigin }
}

/** The URL of a page or frame without its fragment; null for an invalid URL. */
export function withoutFragment(address: string): string | null {
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  url.hash = ''
  return url.href
}

/** Whether a call comes from the main frame of the main window, at the interface's own URL. */
export function isTrustedSender(
  call: Call,
  window: Window | null,
  isTrustedAddress: (address: string) => boolean,
): boolean {
  return isMainFrameOf(window, call) && isTrustedAddress(call.url)
}

/** The only permission that is ever granted: fullscreen for the interface. */
export function allowRendererFullscreen(
  ask: Ask,
  window: Window | null,
  isTrustedAddress: (address: string) => boolean,
): boolean {
  return (
    ask.name === 'fullscreen' &&
    isMainFrameOf(window, ask) &&
    withoutFragment(ask.url) === withoutFragment(window.page.url) &&
    isTrustedAddress(ask.url)
  )
}

function isMainFrameOf(window: Window | null, { page, mainFrame }: Pick<Ask, 'page' | 'mainFrame'>): window is Window {
  return window !== null && !window.closed && page === window.page && mainFrame
}

/** Validates a file name that is proposed to the user, and returns it as he reads it. */
export function suggestedName(value: unknown): string {
  const name = typeof value === 'string' ? shownFileName(value) : ''
  const fits = name.trim() !== '' && name.length <= 200 && !/[\\/:\0-\x1f]/.test(name) && name !== '.' && name !== '..'
  if (!fits) throw new Error('文件名无效')
  return name
}

export type SaveInput = { suggestedName: string; useSuggestedName?: boolean; artifactId?: string }

export function saveName(input: SaveInput): string {
  if (input.useSuggestedName !== undefined && typeof input.useSuggestedName !== 'boolean')
    throw new Error('文件名参数无效')
  if (input.useSuggestedName && !isId(input.artifactId)) throw new Error('成果文件编号无效')
  return suggestedName(input.suggestedName)
}

export type FileOptions = { multiple: boolean; filters: { name: string; extensions: string[] }[] }

export function fileOptions(value: unknown = {}): FileOptions {
  if (!isRecord(value) || (value.multiple !== undefined && typeof value.multiple !== 'boolean'))
    throw new Error('文件选择参数无效')
  const { accept = [] } = value
  const known = (entry: unknown) => typeof entry === 'string' && /^\.?[A-Za-z0-9]{1,10}$/.test(entry)
  if (!Array.isArray(accept) || accept.length > 20 || !accept.every(known)) throw new Error('文件类型无效')
  const extensions = accept.map((entry: string) => entry.replace(/^\./, ''))
  return {
    multiple: value.multiple === true,
    filters: extensions.length > 0 ? [{ name: '可用文件', extensions }] : [],
  }
}

/** The bytes of a data URL that holds a picture, a sound or a video. */
export function decodeMedia(dataUrl: unknown): Buffer {
  if (typeof dataUrl !== 'string' || dataUrl.length > 1.4 * MAX_MEDIA_BYTES) throw new Error('文件过大或格式无效')
  // Matches the start only: a regular expression over hundreds of megabytes overflows the stack.
  const head = /^data:(?:image\/(?:png|jpeg|webp)|(?:audio|video)\/[a-z0-9.+-]+);base64,/i.exec(dataUrl.slice(0, 300))
  const text = head ? dataUrl.slice(head[0].length) : ''
  if (text === '' || text.length % 4 !== 0 || !isBase64(text)) throw new Error('仅接受有效的音频、视频或图片')
  const bytes = Buffer.from(text, 'base64')
  if (bytes.length > MAX_MEDIA_BYTES) throw new Error('文件过大')
  return bytes
}

const isBase64 = (text: string) => !/[^A-Za-z0-9+/]/.test(text.replace(/={1,2}$/, ''))

/** The normalised URL; fails for a host that media may not be downloaded from. */
export function downloadURL(value: string, allowed: DownloadHosts): string {
  const url = new URL(value)
  const known = url.origin === allowed.developmentOrigin || allowed.hosts.has(url.hostname)
  if (!known || !isMediaTransport(url, allowed.developmentOrigin)) throw new Error('该素材来源尚未配置')
  return url.href
}
