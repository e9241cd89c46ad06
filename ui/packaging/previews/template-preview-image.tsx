import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { AddressedPicture } from '#ui/creation/media/pictures/addressed-picture.tsx'
import { useNear } from '#ui/creation/media/use-near.ts'
import { useTemplatePreview } from './use-template-preview.ts'

export type TemplatePreviewImageProps = Omit<ComponentProps<'img'>, 'ref'> & {
  sha256?: string
  /** Shown when the source can't be. */
  fallback?: string
  /** Asks for a fresh address; called once for each picture that failed. */
  onRenew?(): void
}

/** A template's preview: loaded on sight, fitted into its place or, with the class `object-cover`, cropped to it. */
export function TemplatePreviewImage({ src = '', sha256, fallback, onRenew, ...rest }: TemplatePreviewImageProps) {
  const { near, watch } = useNear()
  const source = `${sha256}:${src}`
  const [givenUp, setGivenUp] = useState<string>()
  if (givenUp !== undefined && givenUp !== source) setGivenUp(undefined)
  const shown = givenUp === source ? { url: fallback } : { url: src, sha256 }
  const address = useTemplatePreview(shown.url, shown.sha256, near)

  const renewed = useRef(new Set<string>())
  useEffect(() => {
    if (!address.failed) return
    if (!renewed.current.has(address.key)) onRenew?.()
    renewed.current.add(address.key)
    if (fallback && fallback !== src) setGivenUp(source)
  })

  return (
    <AddressedPicture
      {...rest}
      ref={watch}
      address={shown.url ? address : { ...address, failed: true }}
      waitingText="加载中…"
      failedText="图片暂不可用"
    />
  )
}
