import type { MaterialPicture } from '#common/console/materials.ts'
import { customerRequest } from '../shared/requests/request.ts'

export const readAsset = (id: string) => customerRequest('GET', `/material-assets/${id}`)

export const dataUrlOf = ({ content_base64, data }: MaterialPicture): string =>
  `data:${data?.mime};base64,${content_base64}`

const MISSING = '图片暂时无法读取'
/** Shown for a picture that can't be loaded. Its `alt` is part of the message and stays unchanged. */
const missing = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="80"><rect width="160" height="80" rx="8" fill="#fdebee"/><text x="80" y="44" text-anchor="middle" font-size="12" font-family="sans-serif" fill="#be1238">${MISSING}</text></svg>`,
)}`

/** Loads the pictures that a message only refers to by id. Each is fetched once, however often the text changes. */
export function createPictureLoader() {
  const reading = new Map<string, Promise<string>>()
  function addressOf(id: string): Promise<string> {
    const known = reading.get(id)
    if (known) return known
    const address = readAsset(id).then(dataUrlOf)
    reading.set(id, address)
    // A failed picture is fetched again after the next change of the text.
    address.catch(() => reading.delete(id))
    return address
  }
  return {
    /** Returns a function that cancels it. */
    load(surface: HTMLElement | null | undefined): () => void {
      let stopped = false
      const waiting = 'img[data-asset-id]:is(:not([src]), [data-missing])'
      for (const image of surface?.querySelectorAll<HTMLImageElement>(waiting) ?? []) {
        const show = (src: string, isMissing: boolean) => {
          if (stopped || !image.isConnected) return
          image.src = src
          image.title = isMissing ? MISSING : ''
          image.toggleAttribute('data-missing', isMissing)
        }
        addressOf(image.dataset.assetId ?? '').then(
          src => show(src, false),
          () => show(missing, true),
        )
      }
      return () => {
        stopped = true
      }
    },
  }
}
