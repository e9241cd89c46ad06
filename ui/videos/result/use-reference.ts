/*
 * Looks up a version's job, settles on one video id from the job's snapshot and the form's choice,
 * and resolves that id to a URL through the desktop bridge or cloud. Callers should show `message`
 * only while `url` is empty, since it still holds the waiting text after success.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { resolveArtifactUrl } from '#ui/creation/media/resolve-media.ts'
import type { ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { referenceVideoIdOf } from '#ui/creation/model/form/intents.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import type { Version } from './use-result.ts'
import { once } from './use-result-media.ts'

/** The video that a version was copied from, or a sentence in its place. `chosen` is the one in the project's form. */
export function useReference(version: Version | undefined, chosen: ReferenceVideo | null | undefined) {
  const session = useSession()
  const [caching, setCaching] = useState(false)
  const { data, isError } = useQuery({
    ...once,
    queryKey: ['result-reference', accountKey(session), version?.asset.id, version?.jobId, chosen?.id],
    async queryFn() {
      const job = version?.jobId ? await cloudApi.job(version.jobId) : undefined
      const id = referenceVideoIdOf(job?.snapshot, chosen?.id)
      // Null is a real result meaning no reference; undefined means not loaded yet, and the query
      // library rejects it as data.
      if (!id) return null
      const bridge = getDesktopBridge()
      setCaching(Boolean(session.user && bridge.getPreviewMedia))
      const { url } = await resolveArtifactUrl({ id }, session.user?.id, bridge, cloudApi.media)
      // If the form holds `a` but the job yields `b`, only `{ id: 'b' }` is returned, without the
      // form's other details.
      return { url, asset: chosen?.id === id ? chosen : { id } }
    },
  })
  const waiting = caching ? '正在准备本地参考视频，首次打开需要缓存…' : '正在加载原参考视频…'
  const message = isError ? '原参考视频已过期或暂不可用' : data === null ? '此版本未使用参考视频' : waiting
  return { url: data?.url ?? '', asset: data?.asset, message }
}
