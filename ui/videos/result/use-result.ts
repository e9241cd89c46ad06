import { useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { hasPendingVideoIntent } from '#ui/creation/model/form/intents.ts'
import { takeToPackaging } from '#ui/creation/switching/take-to-packaging.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useResultMedia } from './use-result-media.ts'

/** One video that was made in the project. */
export type Version = { asset: LibraryAsset; jobId?: string | null; label: string }

/** Another project of the same kind follows, which mounts the page anew: what comes after it lives outside. */
async function finishWith(assetId: string) {
  await workspaceActions.confirm(assetId)
  await workspaceActions.complete()
  toast.success('项目已完成，可在我的作品下载原视频')
  await navigate({ to: '/my-videos' })
}

/** The finished videos of the open project: which one is looked at, and what can be done with it. */
export function useResult(otherwise: string) {
  const { user } = useSession()
  const { active, busy: held, patchDraft } = useCreationWorkspace()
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

  return {
    active,
    versions,
    version,
    media,
    busy,
    saving,
    /** Nothing can be begun: the workspace is busy. */
    held,
    pending: active !== null && hasPendingVideoIntent(active),
    choose: (id: string) => patchDraft({ selectedOutputId: id }, active?.id),
    save: () =>
      during(setSaving, async ({ id }) => {
        if (!user) throw new Error('请先登录')
        const wanted = { ownerId: user.id, artifactId: id, kind: 'avatar', automatic: false } as const
        await getDesktopBridge().saveGeneratedArtifact(wanted)
        toast.success('视频已保存')
        // From now on it plays from the saved copy.
        await media.reload()
      }),
    /** `copy` is what titles and covers are written from. */
    goOn: (copy: string) =>
      during(setBusy, async ({ id }) => {
        await takeToPackaging({ asset: { id, url: media.url }, copy, muted: false })
        // The works list the video with its project's new source.
        window.dispatchEvent(new Event('morvia-generated-saved'))
      }),
    finish: () => during(setBusy, ({ id }) => finishWith(id)),
  }
}

export type Result = ReturnType<typeof useResult>
