/*
 * Finds the address a template's preview is shown from. The hook makes a cache key and a resolving
 * function out of the session and the picture, and `usePictureAddress` works with both on one
 * shared cache. The program's store takes part only when there is one and a user is signed in.
 */
import { useMemo } from 'react'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { type PictureAddress, usePictureAddress } from '#ui/creation/media/pictures/use-picture-address.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { resolveTemplatePreviewUrl, templatePreviewCacheKey, templatePreviewUrlCache } from './template-preview-urls.ts'

/** The program's store of previews; an ordinary browser has none. */
export const previewResolver = (): DovrelDesktop['getTemplatePreview'] | undefined =>
  getDesktopBridge().getTemplatePreview

/** Where to show a template's preview from. Nothing is asked while it isn't `enabled`. */
export function useTemplatePreview(url: string | undefined = '', sha256?: string, enabled = true): PictureAddress {
  const session = useSession()
  const ownerId = session.user?.id ?? ''
  const { generation } = session
  const kept = ownerId !== '' && previewResolver() !== undefined
  // Both forms are built from the account, so a change of account also changes the key.
  const key = kept ? templatePreviewCacheKey(accountKey(session), url, sha256) : `${accountKey(session)}:${url}`
  // Memoized, so that the function stays the same between renders until one of its inputs changes.
  const resolve = useMemo(() => {
    if (!enabled || !url) return undefined
    const input = { ownerId, generation, url, ...(sha256 && { sha256 }) }
    return () => resolveTemplatePreviewUrl(key, input, kept ? previewResolver() : undefined)
  }, [enabled, key, kept, ownerId, generation, url, sha256])
  return usePictureAddress(templatePreviewUrlCache, key, resolve)
}
