import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { LibraryAsset, MediaAsset } from '#common/creation/media.ts'
import { cleanBridgeError, isGone } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { resolveArtifactUrl } from '#ui/creation/media/media-url.ts'
import type { CreationForm, ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { hasPendingVideoIntent, referenceVideoIdOf } from '#ui/creation/model/form/intents.ts'
import { filmedIdea } from '#ui/creation/model/form/prompts.ts'
import { takeToPackaging } from '#ui/creation/switching/take-to-packaging.ts'
import { untilSaved } from '#ui/creation/works/downloads/downloads.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'

/** One video that was made in the project. */
export type Version = { asset: LibraryAsset; jobId?: string | null; label: string }

/** Completing opens the next project, which remounts the page: the code after it uses nothing of the components. */
async function finishWith(assetId: string) {
  await workspaceActions.confirm(assetId)
  await workspaceActions.complete()
  toast.success('项目已完成，可在我的作品下载原视频')
  await navigate({ to: '/my-videos' })
}

/** The finished videos of the open project, the selected one, and its actions. */
export function useResult(otherwise: string) {
  const { user } = useSession()
  const { active, busy: held, patchDraft, setBusy: holdWorkspace } = useCreationWorkspace()
  const [busy, setBusy] = useState(false)
  const [saving, setSaving] = useState(false)
  const sources = active?.outputs.filter(({ role }) => role === 'source') ?? []
  const versions = sources.map<Version>(({ asset, job_id }, index) => ({
    asset,
    jobId: job_id,
    label: `版本 ${sources.length - index}`,
  }))
  const version = versions.find(({ asset }) => asset.id === active?.draft.selectedOutputId) ?? versions[0]
  const media = useResultMedia(version?.asset, otherwise)

  async function during(mark: (on: boolean) => void, work: (asset: LibraryAsset) => Promise<void>) {
    if (!version) return
    mark(true)
    try {
      await work(version.asset)
    } catch (error) {
      toastFailure(error)
    } finally {
      mark(false)
    }
  }

  /** Blocks leaving the page, too: `takeToPackaging` works on the project that is open when it begins. */
  function markLeaving(on: boolean) {
    setBusy(on)
    holdWorkspace(on)
  }

  return {
    active,
    versions,
    version,
    media,
    busy,
    saving,
    /** The workspace is busy: nothing can be started. */
    held,
    pending: active !== null && hasPendingVideoIntent(active),
    choose: (id: string) => patchDraft({ selectedOutputId: id }, active?.id),
    save: () =>
      during(setSaving, async ({ id }) => {
        if (!user) throw new Error('请先登录')
        const wanted = { ownerId: user.id, artifactId: id, kind: 'avatar', automatic: false } as const
        await untilSaved(getDesktopBridge().saveGeneratedArtifact(wanted))
        toast.success('视频已保存')
        // From now on the saved copy is played.
        await media.reload()
      }),
    /** `copyOf` gives the text from which titles and covers are written. */
    goOn: (copyOf: () => string | Promise<string>) =>
      during(markLeaving, async ({ id }) => {
        await takeToPackaging({ asset: { id, url: media.url }, copy: await copyOf() })
        // Makes the list of works show the project's new source.
        window.dispatchEvent(new Event('morvia-generated-saved'))
      }),
    finish: () => during(setBusy, ({ id }) => finishWith(id)),
  }
}

export type Result = ReturnType<typeof useResult>

/** Query options: loaded once for each mount, and again only on request. */
const once = { networkMode: 'always', retry: false, staleTime: Infinity, gcTime: 0 } as const

const NOT_PLAYED = '视频暂时无法播放，请重新加载。已生成的视频仍可下载。'

/** The URL of a version. `otherwise` is the message for errors that have none of their own. */
function useResultMedia(asset: MediaAsset | undefined, otherwise: string) {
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
    /** For the player: whether there is another URL. If not, the error replaces the video. */
    async recover(): Promise<boolean> {
      const fresh = await refetch()
      const isOther = fresh.data !== undefined && fresh.data.url !== url
      if (!isOther) setUnplayable(url)
      return isOther
    },
  }
}

/** The job that has made a version; its snapshot contains the order. */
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

/** What a version shows that was made from an idea: its own order says so, while the cloud has that. */
export async function ideaOfVersion({ jobId }: Version, form: Partial<CreationForm>): Promise<string> {
  const orderGone = (error: unknown) => (isGone(error) ? undefined : Promise.reject(error))
  const job = jobId ? await cloudApi.job(jobId).catch(orderGone) : undefined
  return filmedIdea(form, job?.snapshot.prompt)
}

/** The reference video of a version, or a message in its place. `chosen` is the one in the project's form. */
export function useReference(version: Version | undefined, chosen: ReferenceVideo | null | undefined) {
  const session = useSession()
  const [caching, setCaching] = useState(false)
  const { data, isError } = useQuery({
    ...once,
    queryKey: ['result-reference', accountKey(session), version?.asset.id, version?.jobId, chosen?.id],
    async queryFn() {
      const job = version?.jobId ? await cloudApi.job(version.jobId) : undefined
      const id = referenceVideoIdOf(job?.snapshot, chosen?.id)
      if (!id) return null
      const bridge = getDesktopBridge()
      setCaching(Boolean(session.user && bridge.getPreviewMedia))
      const { url } = await resolveArtifactUrl({ id }, session.user?.id, bridge, cloudApi.media)
      return { url, asset: chosen?.id === id ? chosen : { id } }
    },
  })
  const waiting = caching ? '正在准备本地参考视频，首次打开需要缓存…' : '正在加载原参考视频…'
  const message = isError ? '原参考视频已过期或暂不可用' : data === null ? '此版本未使用参考视频' : waiting
  return { url: data?.url ?? '', asset: data?.asset, message }
}
