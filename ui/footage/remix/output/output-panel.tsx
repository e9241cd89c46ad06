/*
 * Puts together the player or an explaining face, the candidate cards and the footer. The panel
 * owns the measured size and the reload counter; the selection, status and running work come from
 * the shared remix state. A playback failure is written to that status, and the footer's query
 * then raises the counter to remount the player before it reads the job again.
 */
import { useState } from 'react'
import { Drawing } from '#ui/kit/drawings/index.ts'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { shownCandidate, UNKNOWN_OUTCOME, usableVideo } from '../model/job.ts'
import { type OutputFace, outputFace, outputNote } from '../model/words.ts'
import type { SettingsProps } from '../settings/remix-settings.tsx'
import { useRemixAssetUrl } from '../use-remix-asset-url.ts'
import { CandidatePlayer } from './candidate-player.tsx'
import { Candidates } from './candidates.tsx'

/**
 * Compared by value in the footer's `ask`, so the status set after a playback failure must be
 * exactly this text.
 */
const PLAYBACK_FAILED = '视频暂时无法播放，请查询原任务或重新获取预览'

/** The remix: the picked video, the others, and the way on. */
export function OutputPanel(props: SettingsProps) {
  const { remix, state, locked, open } = props
  const { draft, job, recovering } = state
  // Can be defined while `video` is not, as when it has no usable video. The face then explains
  // the candidate, and confirming stays disabled.
  const candidate = shownCandidate(job, draft)
  const video = usableVideo(candidate)
  const { url, error } = useRemixAssetUrl(video)
  // Raising this changes the player's key, which discards its state, including the playback memory
  // and the enlarged view.
  const [reloads, setReloads] = useState(0)
  // The id tells whose size this is; after a switch to another video the old measurement no longer
  // matches and is ignored.
  const [own, setOwn] = useState<{ id: string; width: number; height: number }>()
  const usual =
    (draft.submitted?.aspect ?? draft.aspect) === '16:9' ? { width: 16, height: 9 } : { width: 9, height: 16 }
  // Before the player reports a size, the stored one of the video is used, and without a video
  // just 16 by 9 or 9 by 16. Only the relation of the sides matters for `data-upright`.
  const size = own && own.id === video?.id ? own : (video ?? usual)

  return (
    <section className="sheet remix-output" aria-label="混剪预览" data-upright={size.width < size.height || undefined}>
      <h2>混剪视频</h2>
      <div className="remix-result">
        <div className="remix-shown">
          {video && candidate ? (
            <CandidatePlayer
              key={`${video.id}:${reloads}`}
              candidate={candidate}
              video={video}
              url={url}
              size={size}
              locked={locked}
              onSize={found => setOwn({ id: video.id, ...found })}
              onFailed={() => remix.state.set({ status: PLAYBACK_FAILED, troubled: true })}
              onAdjust={() => open({ kind: 'shots', candidate })}
            />
          ) : (
            <Face {...outputFace(job, candidate, recovering)} />
          )}
        </div>
        <Candidates {...props} shown={candidate} />
      </div>
      <OutputFooter
        {...props}
        linkError={error}
        canConfirm={video !== undefined}
        isUnclear={job?.error === UNKNOWN_OUTCOME || candidate?.error === UNKNOWN_OUTCOME}
        onReload={() => setReloads(reloads + 1)}
      />
    </section>
  )
}

/**
 * The alert role is set for failures alone, so that ordinary progress doesn't interrupt a screen
 * reader.
 */
const Face = ({ title, text, mood }: OutputFace) => (
  <section className="face" role={mood === 'failed' ? 'alert' : undefined}>
    {mood === 'running' ? <Spinner /> : <Drawing name={mood === 'failed' ? 'failed' : 'empty'} />}
    <h3>{title}</h3>
    <p>{text}</p>
  </section>
)

type FooterProps = SettingsProps & { linkError: string; canConfirm: boolean; isUnclear: boolean; onReload(): void }

function OutputFooter({ remix, state, linkError, canConfirm, isUnclear, onReload }: FooterProps) {
  const { draft, job, status, troubled, working } = state
  // `working` names the running task, and null means idle; one task at a time blocks all the
  // footer's buttons.
  const busy = working !== null
  function ask() {
    if (status === PLAYBACK_FAILED) onReload()
    void remix.readJob()
  }
  // Mirrors the order in which the message is picked: a non-empty status hides the link error, so
  // the error must not colour it.
  const isTrouble = status ? troubled : linkError !== ''
  return (
    <footer>
      <p className={isTrouble ? 'trouble' : 'quiet'} role="status">
        {status || linkError || outputNote(job, draft)}
      </p>
      {(status !== '' || isUnclear) && draft.jobId && (
        <Button variant="outline" size="sm" disabled={busy} onClick={ask}>
          查询原任务
        </Button>
      )}
      {draft.derivedIntent && (
        <Button variant="outline" size="sm" disabled={busy} onClick={() => void remix.queryChange()}>
          查询原修改请求
        </Button>
      )}
      {draft.aiIntent && (
        <Button variant="outline" size="sm" disabled={busy} onClick={() => void remix.writeScript()}>
          查询原文案请求
        </Button>
      )}
      <Button
        size="lg"
        variant={canConfirm ? 'default' : 'secondary'}
        busy={working === 'confirm'}
        disabled={!canConfirm || busy}
        onClick={() => void remix.confirm()}
      >
        使用此视频，前往特效包装
      </Button>
    </footer>
  )
}
