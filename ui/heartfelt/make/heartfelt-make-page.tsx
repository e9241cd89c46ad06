import { Link } from '@tanstack/react-router'
import { useEffect } from 'react'
import { heartfeltTextProblem } from '#common/heartfelt/lines.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { Button, classes, Failure, Progress, StepFooter } from '#ui/kit/parts/index.ts'
import { useHeartfeltCatalog } from '../api.ts'
import { MusicPart } from './music-part.tsx'
import { LayoutPart, SourcePart, StylePart } from './settings.tsx'
import { PreviewPanel } from './stage/preview-panel.tsx'
import { type Make, useHeartfeltVideo } from './use-heartfelt-video.ts'
import './make.css'

/** How much shorter than the video a clip may be (s). */
const TOLERANCE = 0.05

/**
 * Selects the recommended music, until the user chooses some or none. A video that was ordered without music keeps its
 * settings: others would need another paid order.
 */
function useRecommendedMusic({ draft: { category, musicId, musicManual, intent }, save }: Make) {
  const { recommendations } = useHeartfeltCatalog().catalog
  const best = musicId || musicManual || intent ? undefined : recommendations[category]?.[0]
  useEffect(() => {
    if (best) save({ musicId: best.id, music_start: best.music_start })
  }, [best, save])
}

/** The second step: the copy over a clip, with music. */
export function HeartfeltMakePage() {
  const make = useHeartfeltVideo()
  useRecommendedMusic(make)
  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader title="走心视频" />
      <div className="fills-window settings-and-video heartfelt-make">
        <section className="sheet footed make-settings" aria-labelledby="heartfelt-make" aria-busy={make.busy}>
          <div className="scrolls" tabIndex={make.busy ? 0 : undefined}>
            <h2 id="heartfelt-make">视频制作</h2>
            {!make.ready && <NotReady make={make} />}
            <SourcePart make={make} />
            <StylePart make={make} />
            <LayoutPart make={make} />
            <MusicPart make={make} />
          </div>
          <GenerateFooter make={make} />
        </section>
        <PreviewPanel make={make} />
      </div>
    </WorkflowPage>
  )
}

const NotReady = ({ make: { draft, output } }: { make: Make }) => (
  <div className="make-hint" role="status">
    <p>
      请先在前一步骤选择确认文案。
      {draft.text !== '' && draft.confirmedText === draft.text && heartfeltTextProblem(draft.text, draft.pages)}
    </p>
    <Button variant={output ? 'secondary' : 'default'} size="sm" asChild>
      <Link to="/heartfelt">前往选择</Link>
    </Button>
  </div>
)

/** Why the clip can't fill the video; empty when it can. */
function clipProblem(seconds: number, duration: number): string {
  if (duration <= seconds + TOLERANCE) return ''
  // A video that can't be played on this machine has no duration.
  if (seconds === 0) return '这段视频无法播放，请更换素材。'
  return seconds < 10 - TOLERANCE
    ? '视频需不少于 10 秒，请重新选择素材。'
    : `素材不足${duration}秒，请缩短时长或更换素材。`
}

function GenerateFooter({ make }: { make: Make }) {
  const { draft, ready, preview, busy, status, percent, trouble, previewError, output, playback } = make
  const { asset, duration, intent } = draft
  const short = asset ? clipProblem(asset.duration ?? 0, duration) : ''
  /** The order was sent, but its outcome is unknown. */
  const isOpen = !previewError && intent !== undefined && !intent.jobId && !intent.terminal
  const missing = short || (ready && !asset && '选择一段素材后即可生成')

  async function submit() {
    playback.stop()
    // Ends the editing of the subtitles, so that the finished video is shown as soon as it is ready.
    playback.edit(false)
    await make.submit()
  }
  return (
    <footer>
      {status && <Progress label="走心视频" value={percent} text={status} />}
      {trouble && (
        <Failure
          title={trouble}
          cause={isOpen && '设置不变时再次生成，会继续原来的请求，不会重复扣费。'}
          action={
            previewError && (
              <Button variant="outline" size="sm" onClick={make.drawAgain}>
                重试
              </Button>
            )
          }
        />
      )}
      <StepFooter reason={missing && <span className={classes('phrases', short && 'trouble')}>{missing}</span>}>
        <Button
          size="lg"
          variant={output ? 'secondary' : 'default'}
          busy={busy}
          disabled={!busy && (!asset || !ready || !preview || short !== '')}
          onClick={() => void submit()}
        >
          {status || (output ? '重新生成' : '生成视频')}
        </Button>
      </StepFooter>
    </footer>
  )
}
