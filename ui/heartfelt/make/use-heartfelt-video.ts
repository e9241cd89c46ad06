import { useCallback, useEffect, useMemo, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { heartfeltTextProblem } from '#common/heartfelt/lines.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useSignedMediaUrl } from '#ui/creation/media/use-signed-media-url.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { currentHeartfeltOutput } from '#ui/creation/workspace/heartfelt.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import { heartfeltApi } from '../api.ts'
import { useHeartfeltJob } from '../job-provider.tsx'
import { type HeartfeltChange, useHeartfeltDraft } from '../use-heartfelt-draft.ts'
import { heartfeltCaptionLayout } from './stage/layout.ts'
import { createPlayback } from './stage/playback.ts'
import { createSubtitles } from './stage/subtitles.ts'

const film = (id: string | undefined) =>
  id === undefined
    ? undefined
    : { id, kind: 'source' as const, label: '', demo: false, downloadable: false, createdAt: '', snapshot: {} }

/** One of the two videos that the stage shows. */
function useFilm(id: string | undefined) {
  const { source, revision, recover, error } = useSignedMediaUrl(film(id))
  const link = `${source}:${revision}`
  const [broken, setBroken] = useState<string>()
  const isBroken = link === broken
  const failed = isBroken || error !== undefined
  useEffect(() => {
    if (failed) toast.error(cleanBridgeError(error, '视频暂时无法播放'), { id: 'heartfelt-film' })
  }, [failed, error])
  return {
    link,
    url: isBroken ? undefined : source,
    failed,
    /** For its player: asks for another address, and gives it up when there is none. */
    async recover(): Promise<boolean> {
      const recovers = await recover()
      if (!recovers) setBroken(link)
      return recovers
    },
  }
}

/** What the parts of the screen share. The screen is mounted anew for every project and every account. */
export function useHeartfeltVideo() {
  const { draft, read, save, projectId } = useHeartfeltDraft()
  const job = useHeartfeltJob()
  const { run } = useAccountWork(projectId)
  const workspaceBusy = useWorkspaceValue('busy')
  const following = useWorkspaceValue('following')
  const [bringing, setBringing] = useState(false)

  const [subtitles] = useState(() => createSubtitles(heartfeltApi.preview))
  const [playback] = useState(() => createPlayback({ read, media: cloudApi.media, music: new Audio() }))
  const preview = usePicked(subtitles.store, state => state.preview)
  const previewError = usePicked(subtitles.store, state => state.error)
  const { status, percent, error: jobError } = useStore(job.store)

  const { text, confirmedText, pages, style, asset } = draft
  const ready = confirmedText === text && heartfeltTextProblem(text, pages) === ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these change the pictures; the rest is read with them
  useEffect(() => subtitles.show(ready ? read() : undefined), [subtitles, ready, text, pages, style])
  const words = useMemo(() => (ready ? { text, pages } : undefined), [ready, text, pages])
  /** Goes on where a failure has ended it. */
  const drawStyles = useCallback(() => void subtitles.showStyles(words), [subtitles, words])
  useEffect(drawStyles, [drawStyles])
  useEffect(() => job.show(), [job])
  useEffect(
    () => () => {
      playback.close()
      subtitles.close()
    },
    [playback, subtitles],
  )

  const output = currentHeartfeltOutput(draft)
  const source = useFilm(asset?.id)
  const finished = useFilm(output?.assetId)

  return {
    draft,
    read,
    save,
    preview,
    ready,
    subtitles,
    playback,
    source,
    finished,
    bringing,
    setBringing,
    status,
    percent,
    trouble: previewError || jobError,
    previewError,
    /** The finished video, while it is made of what is set now. */
    output,
    /** Orders the video with the subtitles where they stand on the stage. */
    submit: () => job.submit(latest => heartfeltCaptionLayout(latest, subtitles.store.read().preview)),
    busy: status !== '' || workspaceBusy || following || bringing,
    run,
    drawStyles,
    drawAgain() {
      subtitles.show(read())
      drawStyles()
    },
    /** What the user changes with a control is shown at once, with the subtitles over the clip. */
    change(next: HeartfeltChange) {
      playback.stop()
      playback.edit(true)
      save(next)
    },
  }
}

export type Make = ReturnType<typeof useHeartfeltVideo>
