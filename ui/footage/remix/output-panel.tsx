/*
 * Renders the result side of the remix editor: a player for the shown candidate or a face that
 * explains its absence, the candidate cards, and a footer with messages and next steps. The panel
 * derives the shown candidate and its video from the job and draft on each render, so a card click
 * just writes the selected id to the draft. The measured size and a playback failure travel up
 * from the player through callbacks. The failure lands in the shared status, where the footer
 * reads it and can offer a query that also remounts the player.
 */
import { CircleAlert, Maximize2, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import type { RemixCandidate, RemixVideo } from '#common/creation/remix.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useFreshUrl } from '#ui/creation/media/media-url.ts'
import { Drawing } from '#ui/kit/drawings/index.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  MediaCard,
  MediaGrid,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { createPlaybackMemory, VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { RemixAssetThumbnail, useRemixAssetUrl } from './asset-thumbnail.tsx'
import { shownCandidate, UNKNOWN_OUTCOME, usableVideo } from './model/job.ts'
import { lengthText, type OutputFace, outputFace, outputNote } from './model/words.ts'
import type { SettingsProps } from './settings/remix-settings.tsx'
import type { RemixView } from './use-remix.ts'

/**
 * Doubles as a marker: the panel writes this text to the shared status, and the footer compares
 * the status with it to decide whether the player must be remounted. Both sides have to use this
 * constant, or the remount won't happen.
 */
const PLAYBACK_FAILED = '视频暂时无法播放，请查询原任务或重新获取预览'

/** The remix: the selected video, the other candidates, and the next step. */
export function OutputPanel(props: SettingsProps) {
  const { remix, state, locked, open } = props
  const { draft, job, recovering } = state
  // Playing and confirming depend on `video`, not on `candidate`: a candidate without a usable
  // video still feeds the face, the cards and the check for an unknown outcome.
  const candidate = shownCandidate(job, draft)
  const video = usableVideo(candidate)
  const { url, error } = useRemixAssetUrl(video)
  // Part of the player's key. Going from 0 to 1 turns `id:0` into `id:1`, so React drops the
  // player with its state and mounts a new one. The video id in the key does the same when another
  // video is shown.
  const [reloads, setReloads] = useState(0)
  // Kept with the id of the measured video, so that a size reported for one video isn't applied to
  // the next.
  const [own, setOwn] = useState<{ id: string; width: number; height: number }>()
  // The submitted aspect wins over the draft's, so that changing the draft afterwards doesn't
  // reshape the frame of a job that was already sent.
  const usual =
    (draft.submitted?.aspect ?? draft.aspect) === '16:9' ? { width: 16, height: 9 } : { width: 9, height: 16 }
  // The measured size comes first, then the size stored with the video, then the bare ratio.
  // Without a video, 16:9 gives 16 < 9, which is false, and `data-upright` is left out; 9:16 sets
  // it.
  const size = own && own.id === video?.id ? own : (video ?? usual)

  return (
    <section
      className="sheet footed remix-output"
      aria-label="混剪预览"
      data-upright={size.width < size.height || undefined}
    >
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
 * A failure gets the alert role, so that screen readers announce it. Moods other than 'running'
 * and 'failed' show the empty drawing.
 */
const Face = ({ title, text, mood }: OutputFace) => (
  <section className="face" role={mood === 'failed' ? 'alert' : undefined}>
    {mood === 'running' ? <Spinner /> : <Drawing name={mood === 'failed' ? 'failed' : 'empty'} />}
    <h3>{title}</h3>
    <p>{text}</p>
  </section>
)

/**
 * `isUnclear` keeps the query button available when the status is empty but the outcome of the job
 * or candidate is unknown. The button also needs a job id in the draft.
 */
type FooterProps = SettingsProps & { linkError: string; canConfirm: boolean; isUnclear: boolean; onReload(): void }

function OutputFooter({ remix, state, linkError, canConfirm, isUnclear, onReload }: FooterProps) {
  const { draft, job, status, troubled, working } = state
  // Whatever work is running blocks every button of the footer, while the busy look of the main
  // button is reserved for 'confirm'.
  const busy = working !== null
  function ask() {
    // The remount is asked for only after a playback failure; querying the job for another reason
    // leaves a playing video alone.
    if (status === PLAYBACK_FAILED) onReload()
    void remix.readJob()
  }
  // Has to follow the precedence of the message below: status, then link error, then note. With a
  // status that isn't troubled and a link error, the status is shown, so the line must stay quiet.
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

type Size = { width: number; height: number }

type CandidatePlayerProps = {
  candidate: RemixCandidate
  video: RemixVideo
  url: string | undefined
  /** Preliminary, until the video has loaded. */
  size: Size
  /** The video's shots can't be changed now. */
  locked: boolean
  onSize(size: Size): void
  /** Called when no other URL works either. */
  onFailed(): void
  onAdjust(): void
}

/** The selected video, in place or enlarged. */
function CandidatePlayer(props: CandidatePlayerProps) {
  const { candidate, video, url, size, locked, onSize, onFailed, onAdjust } = props
  // Held here because enlarging moves the player under another parent, which unmounts it. Both
  // places get the same memory object; the initializer makes it once per mount of this component.
  const [memory] = useState(() => createPlaybackMemory())
  const [enlarged, setEnlarged] = useState(false)
  const { url: src, renew } = useFreshUrl({ id: video.id, url })
  async function recover() {
    const isRenewed = await renew()
    // The failure is reported before the player gets its answer, and the player still receives
    // false.
    if (!isRenewed) onFailed()
    return isRenewed
  }
  // One element for two places. `enlarged` puts it either on the stage or in the dialog, so the
  // video is never mounted twice.
  const player = (
    <AspectFitFrame dimensions={size} label={`${candidate.name}预览`}>
      <VideoPlayer
        label={candidate.name}
        src={src}
        memory={memory}
        onSize={onSize}
        recover={recover}
        times={enlarged}
      />
    </AspectFitFrame>
  )
  return (
    <>
      <div className="stage">{!enlarged && player}</div>
      <div className="beside">
        <div className="words">
          <b className="cut">{candidate.name}</b>
          <small className="quiet">{lengthText(video.duration)}</small>
        </div>
        <Button variant="outline" size="sm" onClick={() => setEnlarged(true)}>
          <Maximize2 className="icon" />
          放大
        </Button>
        <Button variant="outline" size="sm" disabled={locked || !candidate.plan} onClick={onAdjust}>
          <SlidersHorizontal className="icon" />
          调整镜头
        </Button>
      </div>
      <Dialog open={enlarged} onOpenChange={setEnlarged}>
        <DialogContent className="remix-enlarged" data-wide={size.width >= size.height || undefined}>
          <DialogTitle>{candidate.name}</DialogTitle>
          <DialogDescription className="only-spoken">混剪视频放大预览</DialogDescription>
          <div className="stage">{enlarged && player}</div>
        </DialogContent>
      </Dialog>
    </>
  )
}

/**
 * Any status besides 'ready' and 'failed' counts as still generating.
 */
const stateText = ({ status, asset }: RemixCandidate) =>
  status === 'ready' ? lengthText(asset?.duration) : status === 'failed' ? '生成失败' : '正在生成'

function Picture({ status, asset }: RemixCandidate) {
  // `kind` comes after the spread, so it wins over a kind that the asset may carry.
  if (status === 'ready' && asset) return <RemixAssetThumbnail asset={{ ...asset, kind: 'video' }} />
  return <span className="picture">{status === 'failed' ? <CircleAlert className="icon trouble" /> : <Spinner />}</span>
}

/**
 * `shown` is the candidate that the panel displays. It marks the chosen card and decides whether
 * the retry button appears. Retrying needs a plan, and is blocked while the outcome of the job or
 * the candidate is unknown.
 */
type CandidatesProps = RemixView & { shown: RemixCandidate | undefined }

/** The videos of a remix, ready or not. */
function Candidates({ remix, state, locked, shown }: CandidatesProps) {
  const { job, draft } = state
  if (!job || job.candidates.length === 0) return null
  // Shape of a card whose candidate has no asset yet; with an asset of 1080 by 1920 the ratio is
  // '1080 / 1920' instead.
  const otherwise = draft.submitted?.aspect === '16:9' ? '16 / 9' : '9 / 16'
  return (
    <div className="remix-candidates">
      <MediaGrid label="本次候选视频" least={104}>
        {job.candidates.map(candidate => {
          const { id, name, plan, asset } = candidate
          return (
            <MediaCard
              key={id}
              chosen={id === shown?.id}
              ratio={asset ? `${asset.width} / ${asset.height}` : otherwise}
              picture={<Picture {...candidate} />}
              title={name}
              text={
                <>
                  {stateText(candidate)}
                  {plan && <span className="cut-two">{plan.summary}</span>}
                </>
              }
              onClick={() => remix.update({ selected: id })}
            />
          )
        })}
      </MediaGrid>
      {shown?.status === 'failed' && (
        <Button
          variant="secondary"
          size="sm"
          disabled={locked || job.error === UNKNOWN_OUTCOME || shown.error === UNKNOWN_OUTCOME || !shown.plan}
          onClick={() => void remix.retry(shown.id)}
        >
          单独重试此视频
        </Button>
      )}
    </div>
  )
}
