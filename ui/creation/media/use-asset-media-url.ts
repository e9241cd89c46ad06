/*
 * Keeps the address of an artifact up to date for as long as a component shows it. An effect
 * starts a follower that reads through resolveAssetMedia and publishes into state, and coming back
 * to the page asks it to renew. Results and failures are stored with the identity they belong to,
 * so those of an earlier artifact or account are ignored at once.
 */
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import type { WorkflowArtifact } from '../model/workflow/state.ts'
import { followAssetAddress } from './asset-address.ts'
import { isPageVisible, onPageReturn } from './page-visibility.ts'
import { resolveAssetMedia } from './resolve-media.ts'

/** Where to show a result or an asset from now; another `refreshToken` asks anew. */
export const useAssetMediaUrl = (artifact: WorkflowArtifact | null | undefined, refreshToken = 0): string | undefined =>
  useAssetMedia(artifact, refreshToken).url

/** The same for who has to tell an address that is on its way from one that `failed` to come, with the `error`. */
export function useAssetMedia(artifact: WorkflowArtifact | null | undefined, refreshToken = 0) {
  const session = useSession()
  const userId = session.user?.id
  const { id, kind, demo, dataUrl, expiresAt } = artifact ?? {}
  // Also holds dataUrl and refreshToken, so a change of either restarts the effect.
  const identity = [accountKey(session), id, kind, demo, expiresAt, refreshToken, dataUrl].join()
  const [found, setFound] = useState<{ identity: string; url: string | undefined }>()
  const [failure, setFailure] = useState<{ identity: string; error: unknown }>()

  useEffect(() => {
    if (id === undefined || demo) return
    const address = followAssetAddress({
      read: () =>
        resolveAssetMedia({ id, expiresAt }, userId, getDesktopBridge(), cloudApi.media).catch(error => {
          // Records the error for the caller, then rethrows it so that the follower learns of the
          // failure too.
          setFailure({ identity, error })
          throw error
        }),
      publish: url => setFound({ identity, url }),
      renews: kind !== 'audio',
      visible: isPageVisible,
    })
    const unsubscribe = onPageReturn(address.renew)
    return () => {
      unsubscribe()
      address.stop()
    }
  }, [identity, id, kind, demo, expiresAt, userId])

  const failed = failure?.identity === identity
  // Until an address is published, dataUrl stands in; a published undefined counts as found and
  // does not bring it back.
  return {
    url: found?.identity === identity ? found.url : dataUrl,
    failed,
    error: failed ? failure.error : undefined,
  }
}
