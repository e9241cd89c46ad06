import type { MaterialAsset } from '../shared/files/material-image-field.tsx'
import { customerRequest } from '../shared/request.ts'

export const readAsset = (id: string) => customerRequest<MaterialAsset>('GET', `/material-assets/${id}`)

export const dataUrlOf = ({ content_base64, data }: MaterialAsset): string =>
  `data:${data?.mime};base64,${content_base64}`

/**
 * Shows the pictures that a text on the surface only refers to. One that can't be had says so beside its description,
 * which belongs to the message and stays as it is. Returns how to stop.
 */
export function loadPictures(surface: HTMLElement | null | undefined): () => void {
  let stopped = false
  for (const image of surface?.querySelectorAll<HTMLImageElement>('img[data-asset-id]:not([src])') ?? []) {
    readAsset(image.dataset.assetId ?? '').then(
      asset => {
        if (!stopped && image.isConnected) image.src = dataUrlOf(asset)
      },
      () => {
        if (stopped || !image.isConnected) return
        image.title = '图片暂时无法读取'
        image.classList.add('missing')
      },
    )
  }
  return () => {
    stopped = true
  }
}
