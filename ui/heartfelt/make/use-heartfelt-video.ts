import { useCallback, useEffect, useMemo, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { heartfeltTextProblem } from '#common/heartfelt/lines.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useSignedMediaUrl } from '#ui/creation/media/media-url.ts'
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
    /** For the player: requests another URL, and gives the video up when there is none. */
    async recover(): Promise<boolean> {
      const recovers = await recover()
      if (!recovers) setBroken(link)
      return recovers
    },
  }
}

/** The id under which a clip can be played: if it was picked on this machine, the local one, which never expires. */
function useClipId(id: string | undefined) {
  const [known, setKnown] = useState<{ id: string; own: string }>()
  useEffect(() => {
    if (id === undefined) return
    let isWanted = true
    const show = (own: string) => isWanted && setKnown({ id, own })
    cloudApi.localizeMedia(id).then(show, () => show(id))
    return () => {
      isWanted = false
    }
  }, [id])
  return known?.id === id ? known?.own : undefined
}

/** What all parts of the page share. The page is remounted for every project and account. */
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
  /** Also resumes after a failure. */
  const drawStyles = useCallback(() => void subtitles.showStyles(words), [subtitles, words])
  useEffect(drawStyles, [drawStyles])
  useEffect(
    () => () => {
      playback.close()
      subtitles.close()
    },
    [playback, subtitles],
  )

  const output = currentHeartfeltOutput(draft)
  const source = useFilm(useClipId(asset?.id))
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
    /** The finished video, unless the settings have changed since. */
    output,
    /** Orders the video, with the subtitles as they are on the stage. */
    submit: () => job.submit(heartfeltCaptionLayout(read(), subtitles.store.read().preview)),
    busy: status !== '' || workspaceBusy || following || bringing,
    run,
    drawStyles,
    drawAgain() {
      subtitles.show(read())
      drawStyles()
    },
    /** Applies a change by the user, and shows the clip with the subtitles. */
    change(next: HeartfeltChange) {
      playback.stop()
      playback.edit(true)
      save(next)
    },
  }
}

export type Make = ReturnType<typeof useHeartfeltVideo>
