import { type ComponentProps, useEffect, useMemo, useRef, useState } from 'react'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { AddressedPicture } from '#ui/creation/media/pictures/addressed-picture.tsx'
import { type PictureAddress, usePictureAddress } from '#ui/creation/media/pictures/picture-address.ts'
import { useNear } from '#ui/creation/media/use-near.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { resolveTemplatePreviewUrl, templatePreviewCacheKey, templatePreviewUrlCache } from './template-preview-urls.ts'

type TemplatePreviewImageProps = Omit<ComponentProps<'img'>, 'ref'> & {
  sha256?: string
  /** Shown when the source can't be loaded. */
  fallback?: string
  /** Asks for a fresh URL; called once for each picture that failed. */
  onRenew?(): void
}

/**
 * A template's preview: loaded when it comes near, fitted into its box or, with the class `object-cover`, cropped to
 * it.
 */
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

/** The program's cache of previews; undefined in an ordinary browser. */
export const previewResolver = (): DovrelDesktop['getTemplatePreview'] | undefined =>
  getDesktopBridge().getTemplatePreview

/** The URL of a template's preview. Nothing is requested unless `enabled`. */
export function useTemplatePreview(url: string | undefined = '', sha256?: string, enabled = true): PictureAddress {
  const session = useSession()
  const ownerId = session.user?.id ?? ''
  const { generation } = session
  const kept = ownerId !== '' && previewResolver() !== undefined
  const key = kept ? templatePreviewCacheKey(accountKey(session), url, sha256) : `${accountKey(session)}:${url}`
  const resolve = useMemo(() => {
    if (!enabled || !url) return undefined
    const input = { ownerId, generation, url, ...(sha256 && { sha256 }) }
    return () => resolveTemplatePreviewUrl(key, input, kept ? previewResolver() : undefined)
  }, [enabled, key, kept, ownerId, generation, url, sha256])
  return usePictureAddress(templatePreviewUrlCache, key, resolve)
}
