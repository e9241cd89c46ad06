import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { MediaAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { resolveArtifactUrl } from '#ui/creation/media/resolve-media.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'

/** Read once for whoever looks, and again only on request. */
export const once = { networkMode: 'always', retry: false, staleTime: Infinity, gcTime: 0 } as const

const NOT_PLAYED = '视频暂时无法播放，请重新加载。已生成的视频仍可下载。'

/** Where a version plays from. `otherwise` says why it doesn't where the cause has no sentence. */
export function useResultMedia(asset: MediaAsset | undefined, otherwise: string) {
  const session = useSession()
  const [unplayable, setUnplayable] = useState('')
  const { data, error, isFetching, refetch } = useQuery({
    ...once,
    queryKey: ['result-media', accountKey(session), asset?.id],
    enabled: asset !== undefined,
    queryFn: () =>
      resolveArtifactUrl(
        { id: asset?.id ?? '', expiresAt: asset?.expires_at },
        session.user?.id,
        getDesktopBridge(),
        cloudApi.media,
      ),
  })
  const url = data?.url ?? ''
  const isUnplayable = url !== '' && url === unplayable
  const failure = isUnplayable ? NOT_PLAYED : error && cleanBridgeError(error, otherwise)
  return {
    /** Empty while there is nothing to play. */
    url: isUnplayable ? '' : url,
    error: isFetching || !failure ? '' : failure,
    async reload() {
      await refetch()
      setUnplayable('')
    },
    /** For a player that has failed: whether there is another address. The video gives way to the reason if not. */
    async recover(): Promise<boolean> {
      const fresh = await refetch()
      const isOther = fresh.data !== undefined && fresh.data.url !== url
      if (!isOther) setUnplayable(url)
      return isOther
    },
  }
}

/** The job that has made a version: what was ordered stands in its snapshot. */
export function useVersionJob(jobId: string | null | undefined) {
  const session = useSession()
  const { data, error, isFetching, refetch } = useQuery({
    ...once,
    queryKey: ['result-job', accountKey(session), jobId],
    enabled: Boolean(jobId),
    queryFn: () => cloudApi.job(String(jobId)),
  })
  return { job: data, error: isFetching ? null : error, reload: () => void refetch() }
}
