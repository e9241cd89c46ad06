import { useCallback, useEffect, useRef, useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { createSignedUrlRefresher } from '../model/media/signed-url.ts'
import type { WorkflowArtifact } from '../model/workflow/state.ts'
import { isPageVisible, onPageReturn } from './page-visibility.ts'
import { resolveAssetMedia } from './resolve-media.ts'

export type SignedMediaUrl = {
  source: string | undefined
  /** Belongs into the key of the element that loads `source`: a new one must load anew. */
  revision: number
  /** For an element that failed to load; answers whether there is another address. */
  recover(): Promise<boolean>
  /** Why there is no address yet, once asking for it has failed. */
  error: unknown
}

/** The address of something that plays, which changes only when its player asks; another `nonce` begins anew. */
export function useSignedMediaUrl(artifact: WorkflowArtifact | null | undefined, nonce = 0): SignedMediaUrl {
  const { user, generation } = useSession()
  const userId = user?.id
  const { id, kind, demo, dataUrl, expiresAt } = artifact ?? {}
  const identity = [userId ?? 'browser', generation, id, kind, nonce].join(':')
  const [found, setFound] = useState<{ identity: string; url: string | undefined; revision: number }>()
  const [failure, setFailure] = useState<{ identity: string; error: unknown }>()
  const refresher = useRef<ReturnType<typeof createSignedUrlRefresher>>(null)

  useEffect(() => {
    if (id === undefined || demo) return
    const own = createSignedUrlRefresher({
      read: () =>
        resolveAssetMedia({ id, expiresAt }, userId, getDesktopBridge(), cloudApi.media).catch(error => {
          setFailure({ identity, error })
          throw error
        }),
      publish: (url, revision) => setFound({ identity, url, revision }),
      visible: isPageVisible,
    })
    refresher.current = own
    const unsubscribe = onPageReturn(own.wake)
    return () => {
      unsubscribe()
      own.stop()
      refresher.current = null
    }
  }, [identity, id, demo, expiresAt, userId])

  const recover = useCallback(async () => (await refresher.current?.recover()) ?? false, [])
  if (demo) return { source: dataUrl, revision: 0, recover, error: undefined }
  const { url: source, revision = 0 } = found?.identity === identity ? found : {}
  const error = source === undefined && failure?.identity === identity ? failure.error : undefined
  return { source, revision, recover, error }
}
