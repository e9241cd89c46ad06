import { useCallback, useEffect, useRef, useState } from 'react'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { hasExpired, type MediaLink } from '#common/creation/media.ts'
import { Failure } from '#common/failure.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { createSignedUrlRefresher, type SignedLink } from '../model/media/signed-url.ts'
import type { WorkflowArtifact } from '../model/workflow/state.ts'

const isPageVisible = () => !document.hidden

/** Calls `listener` when the page gets the focus or becomes visible. Returns a function that unsubscribes. */
function onPageReturn(listener: () => void): () => void {
  window.addEventListener('focus', listener)
  document.addEventListener('visibilitychange', listener)
  return () => {
    window.removeEventListener('focus', listener)
    document.removeEventListener('visibilitychange', listener)
  }
}

type Shown = { id: string; expiresAt?: number | null }

type Copies = Partial<Pick<DovrelDesktop, 'getProjectMedia' | 'getSavedArtifacts'>>
type FetchMedia = (id: string) => Promise<MediaLink>

async function savedCopy(id: string, ownerId: string, bridge: Copies): Promise<SignedLink | undefined> {
  for (const findCopies of [bridge.getProjectMedia, bridge.getSavedArtifacts]) {
    const copies = await findCopies?.({ ownerId, ids: [id] }).catch(() => [])
    const url = copies?.find(copy => copy.id === id)?.url
    if (url) return { url, expires_at: null }
  }
  return undefined
}

async function inCloud({ id, expiresAt }: Shown, fetchMedia: FetchMedia): Promise<SignedLink> {
  if (hasExpired(expiresAt)) throw new Failure('素材已过期且本机没有副本', { status: 410 })
  return fetchMedia(id)
}

/** The URL to load a result or an asset from: a copy on this machine if there is one, else the cloud. */
export const resolveAssetMedia = async (
  shown: Shown,
  userId: string | undefined,
  bridge: Copies,
  fetchMedia: FetchMedia,
): Promise<SignedLink> => (userId && (await savedCopy(shown.id, userId, bridge))) || inCloud(shown, fetchMedia)

/** The same for the main video of a screen: it is downloaded first, so that it plays without buffering. */
export async function resolveArtifactUrl(
  shown: Shown,
  userId: string | undefined,
  bridge: Copies & Partial<Pick<DovrelDesktop, 'getPreviewMedia'>>,
  fetchMedia: FetchMedia,
): Promise<SignedLink> {
  const preview = async (ownerId: string) =>
    bridge.getPreviewMedia?.({ ownerId, assetId: shown.id }).catch(() => undefined)
  const near = userId && ((await savedCopy(shown.id, userId, bridge)) ?? (await preview(userId)))
  return near || inCloud(shown, fetchMedia)
}

const OLD = 60_000
const RENEW_EVERY = 240_000

type Needs = {
  read(): Promise<{ url: string }>
  /** Called with every new URL, and with undefined once the asset is deleted. */
  publish(url: string | undefined): void
  /** False for sounds: a new URL would restart the playback. */
  renews: boolean
  visible(): boolean
  now?(): number
}

/** Reads the signed URL of an asset and renews it before it expires. */
export function followAssetAddress({ read, publish, renews, visible, now = Date.now }: Needs) {
  let stopped = false
  let reading = false
  let readAt = Number.NEGATIVE_INFINITY

  async function load() {
    if (reading) return
    reading = true
    try {
      const { url } = await read()
      readAt = now()
      if (!stopped) publish(url)
    } catch (error) {
      const isGone = error instanceof CloudCallError && (error.status === 404 || error.status === 410)
      if (isGone && !stopped) publish(undefined)
    }
    reading = false
  }

  /** Renews an old URL, if the page is visible. */
  function renew() {
    if (renews && visible() && now() - readAt >= OLD) void load()
  }
  const timer = setInterval(renew, RENEW_EVERY)
  void load()
  return {
    renew,
    stop() {
      stopped = true
      clearInterval(timer)
    },
  }
}

/** The current URL of a result or an asset; another `refreshToken` reads it again. */
export const useAssetMediaUrl = (artifact: WorkflowArtifact | null | undefined, refreshToken = 0): string | undefined =>
  useAssetMedia(artifact, refreshToken).url

/** The same with `failed` and `error`, to tell a failed URL from one that is still loading. */
export function useAssetMedia(artifact: WorkflowArtifact | null | undefined, refreshToken = 0) {
  const session = useSession()
  const userId = session.user?.id
  const { id, kind, demo, dataUrl, expiresAt } = artifact ?? {}
  const identity = [accountKey(session), id, kind, demo, expiresAt, refreshToken, dataUrl].join()
  const [found, setFound] = useState<{ identity: string; url: string | undefined }>()
  const [failure, setFailure] = useState<{ identity: string; error: unknown }>()

  useEffect(() => {
    if (id === undefined || demo) return
    const address = followAssetAddress({
      read: () =>
        resolveAssetMedia({ id, expiresAt }, userId, getDesktopBridge(), cloudApi.media).catch(error => {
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
  return {
    url: found?.identity === identity ? found.url : dataUrl,
    failed,
    error: failed ? failure.error : undefined,
  }
}

type SignedMediaUrl = {
  source: string | undefined
  /** Part of the React key of the element that loads `source`: a new revision must remount it. */
  revision: number
  /** Call it when the element fails to load; returns whether there is a new URL. */
  recover(): Promise<boolean>
  /** The error of the last read, while there is no URL. */
  error: unknown
}

/** The URL of a playing medium. It changes only through `recover`, so that playback isn't interrupted. */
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

const ONCE_IN_MS = 60_000

/**
 * The URL of a medium in a stored form, which may have expired. Call `renew` when it fails to load; it returns
 * whether there is a new URL.
 */
export function useFreshUrl({ id, url = '' }: { id: string; url?: string }) {
  const [fresh, setFresh] = useState({ instead: '', url: '', at: 0 })
  async function renew(): Promise<boolean> {
    // Failed again with a new URL: the medium itself is broken.
    if (!url || Date.now() - fresh.at < ONCE_IN_MS) return false
    const found = await cloudApi.media(id).catch(() => undefined)
    setFresh({ instead: url, url: found?.url ?? url, at: Date.now() })
    return found !== undefined && found.url !== url
  }
  return { url: fresh.instead === url ? fresh.url : url, renew }
}
