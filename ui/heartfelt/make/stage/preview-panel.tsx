/*
 * Shows the clip under movable subtitles, or the finished video, with controls to play, seek, save
 * and publish. The `editing` flag in the playback store links the parts: while it is set, the
 * stage keeps to the clip even if a finished video is there. A video that has loaded is handed to
 * `playback.load`, which goes on with a playback that was running or wanted. A drag takes two
 * paths: each new layout is drawn at once from local state, and reaches the draft a little later
 * through a throttled save.
 */
import { ArrowRight, Download, Film, Pause, Play } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { cleanBridgeError } from '#common/failure.ts'
import { COPIED_HERE, linkOrSavedCopy } from '#ui/creation/cloud/saved-copy.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { heartfeltTitle, withHeartfeltCopy } from '#ui/creation/model/workflow/heartfelt-words.ts'
import { untilSaved } from '#ui/creation/works/downloads/downloads.ts'
import { useWorkflowStore } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Slider, Spinner, Tool } from '#ui/kit/parts/index.ts'
import { releaseWhenGone } from '#ui/kit/parts/player/playback.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import type { Make } from '../use-heartfelt-video.ts'
import {
  followKey,
  followPointer,
  type Grip,
  type HeartfeltCaptionLayout,
  heartfeltCaptionLayout,
  placedAt,
} from './layout.ts'

/**
 * Saves an artifact to the computer and reports the outcome by toast. If the lookup gives a
 * `path`, a copy is already there and nothing is downloaded; otherwise its result is passed on to
 * the desktop bridge with a file name.
 */
function useSaving() {
  const [saving, setSaving] = useState(false)
  async function save(artifactId: string) {
    setSaving(true)
    try {
      const found = await linkOrSavedCopy({ id: artifactId, kind: 'source' })
      if ('path' in found) toast.success(COPIED_HERE)
      else {
        const suggestedName = 'Morvia走心视频.mp4'
        const wanted = { ...found, artifactId, suggestedName }
        // A cancelled download ends without any toast, as neither a success nor a failure.
        const { canceled } = await untilSaved(getDesktopBridge().downloadArtifact(wanted))
        if (!canceled) toast.success('视频已保存')
      }
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载失败'))
    }
    // This is reached after a failure too, because the catch doesn't rethrow. Otherwise the button
    // would stay busy.
    setSaving(false)
  }
  return { saving, save }
}

/** The stage, and the buttons to save and to publish its video. */
export function PreviewPanel({ make }: { make: Make }) {
  const { draft, playback, output, finished, busy } = make
  const { update } = useWorkflowStore().operations
  const editing = usePicked(playback.store, state => state.editing)
  const { saving, save } = useSaving()
  // An output alone isn't enough. While its URL is missing, or after its video was given up as
  // broken, the stage stays with the clip.
  const canShowFinished = output !== undefined && finished.url !== undefined
  const showsFinished = canShowFinished && !editing

  // Stops playback, writes the text into the workflow and then opens the cover page. A title is
  // made from the text only if the updated state has none, so an existing one isn't overwritten.
  async function publish() {
    playback.stop()
    update(before => {
      const state = withHeartfeltCopy(before, draft.text)
      return { ...state, title: state.title || heartfeltTitle(draft.text) }
    })
    await navigate({ to: '/cover' })
  }

  // Both footer buttons need an output, which is dropped once the settings have changed since it
  // was made. The player's bar needs only a clip.
  return (
    <section className="sheet footed heartfelt-preview" aria-labelledby="heartfelt-preview">
      <header>
        <h2 id="heartfelt-preview">{showsFinished ? '成片预览' : '制作预览'}</h2>
        <p className="quiet">{output ? '已生成' : '拖动字幕调整位置，拖动手柄缩放'}</p>
      </header>
      <Stage make={make} showsFinished={showsFinished} />
      {draft.asset && <StageBar make={make} canShowFinished={canShowFinished} />}
      <footer>
        <Button
          variant="outline"
          size="lg"
          busy={saving}
          disabled={!output || busy}
          onClick={() => output && void save(output.assetId)}
        >
          <Download className="icon" />
          {saving ? '正在保存…' : '下载视频'}
        </Button>
        <Button size="lg" disabled={!output || busy} onClick={() => void publish()}>
          前往发布
          <ArrowRight className="icon" />
        </Button>
      </footer>
    </section>
  )
}

const upright = { width: 9, height: 16 }

/** The stage: the clip under the subtitles, or the finished video. */
function Stage({ make, showsFinished }: { make: Make; showsFinished: boolean }) {
  const { draft, playback, source, finished } = make
  // `link` holds the URL and a revision, and is the video's key. A renewed URL or a switch between
  // the two films therefore mounts a new element, whose `onLoadedData` reports it to
  // `playback.load`.
  const { url, link, failed, recover } = showsFinished ? finished : source
  // The ref callback returns a cleanup, which React runs when the element goes. Its identity must
  // stay the same: with a new function at every render, React would run the cleanup while the
  // video is still on the stage.
  const hold = useCallback((video: HTMLVideoElement) => () => releaseWhenGone(video), [])
  return (
    <AspectFitFrame dimensions={upright} frameClassName="heartfelt-stage">
      {!draft.asset && (
        <p className="stage-word phrases">
          <Film className="icon" />
          选择一段素材，预览你的走心视频
        </p>
      )}
      {draft.asset && !url && (
        <p className="stage-word" role="status">
          {failed ? '视频暂时无法播放' : <Spinner />}
        </p>
      )}
      {url && (
        <video
          key={link}
          ref={hold}
          src={url}
          aria-label={showsFinished ? '走心视频' : '原始视频素材'}
          playsInline
          preload="auto"
          muted={!showsFinished && !draft.keepSound}
          onClick={() => playback.edit(false)}
          onLoadedData={event => playback.load(event.currentTarget, showsFinished)}
          // In a hidden window no animation frames come.
          onTimeUpdate={playback.follow}
          onEnded={playback.follow}
          onError={async () => (await recover()) || playback.stop()}
        />
      )}
      <Caption make={make} showsFinished={showsFinished} />
    </AspectFitFrame>
  )
}

/** The player's controls. */
function StageBar({ make, canShowFinished }: { make: Make; canShowFinished: boolean }) {
  const { playback, draft, source } = make
  const { playing, wanted, position } = useStore(playback.store)
  // A playback that still waits for its video counts as on. The button then offers to pause, and
  // pressing it cancels the start.
  const isOn = playing || wanted
  // The position is capped because the duration can be shortened after the video was played
  // further. At 7.6 of 10 seconds the clock reads "08 / 10秒"; at 12 of 10 it reads "10 / 10秒".
  const seconds = String(Math.round(Math.min(position, draft.duration))).padStart(2, '0')
  const clock = `${seconds} / ${draft.duration}秒`
  // Moving the slider also stops playback, since `seek` does so before it sets the new time.
  return (
    <div className="stage-bar">
      <Tool
        className="filled"
        label={isOn ? '暂停预览' : '播放预览'}
        disabled={source.failed && !canShowFinished}
        onClick={() => void playback.toggle(canShowFinished)}
      >
        {isOn ? <Pause className="icon" /> : <Play className="icon" />}
      </Tool>
      <Slider
        aria-label="预览进度"
        aria-valuetext={clock}
        max={draft.duration}
        step={0.05}
        value={Math.min(position, draft.duration)}
        onChange={playback.seek}
      />
      <span className="small quiet">{clock}</span>
    </div>
  )
}

/**
 * The picture's width is measured against a frame this wide, whatever the stage's size on screen.
 * A page 540 wide at scale 1.2 takes 648 / 1080, or 60% of the stage.
 */
const FRAME_WIDTH = 1080
const percent = (part: number) => `${part * 100}%`

/** Throttles saving during a drag: only the newest layout is saved, after the page was painted. */
function createLateSaver(save: (layout: HeartfeltCaptionLayout) => void) {
  let newest: HeartfeltCaptionLayout | undefined
  function flush() {
    // The pending layout is cleared before it is saved, so a scheduled flush that comes after a
    // manual one finds nothing and doesn't save twice.
    const layout = newest
    newest = undefined
    if (layout) save(layout)
  }
  return {
    flush,
    put(layout: HeartfeltCaptionLayout) {
      // Only the first layout after a flush schedules the next one; later ones just replace it. Of
      // three moves before the flush, the third alone is saved.
      if (!newest) requestAnimationFrame(() => setTimeout(flush))
      newest = layout
    },
  }
}

type Props = { make: Make; showsFinished: boolean }

/** The subtitles on the stage, where and as large as they will stand in the video. */
function Caption({ make, showsFinished }: Props) {
  const { draft, read, save, change, playback, preview, busy } = make
  const editing = usePicked(playback.store, state => state.editing)
  // With two pages, the second takes over at half the duration, such as from second 5 of 10.
  const isSecond = usePicked(playback.store, ({ position }) => draft.pages === 2 && position >= draft.duration / 2)
  /** The draft's layout during a drag. */
  const [dragged, setDragged] = useState<ReturnType<typeof placedAt>>()
  // The drag under way, or null. A ref suits it because the handlers need its value at once and no
  // render depends on it.
  const drag = useRef<{ at(point: { x: number; y: number }): HeartfeltCaptionLayout | undefined; end(): void }>(null)
  const page = (isSecond && preview?.pages[1]) || preview?.pages[0]
  // Nothing is shown until the subtitles have been drawn. Hooks must stay above this return, so
  // that the same ones run in every render.
  if (!page) return null
  // During a drag its layout overrides the draft, which lags behind until the late save.
  const { scale, x, y } = heartfeltCaptionLayout({ ...draft, ...dragged }, preview)

  const place = (layout: HeartfeltCaptionLayout) => placedAt(layout, read(), preview)

  // The stage's box, the pressed point and the layout are read once here, and the whole drag is
  // measured from them. Steps between moves are not added up, so small errors can't accumulate.
  const startDrag = (grip: Grip) => (event: PointerEvent<HTMLElement>) => {
    const stage = event.currentTarget.closest('.heartfelt-stage')?.getBoundingClientRect()
    if (busy || !stage || event.button !== 0) return
    // Editing brings the clip back if the finished video was on the stage, so the user doesn't
    // drag over subtitles that are part of the picture.
    playback.stop()
    playback.edit(true)
    // With the pointer captured, moves and the release still arrive here after it has left the
    // element.
    event.currentTarget.setPointerCapture(event.pointerId)
    const follow = followPointer(
      grip,
      { x: event.clientX, y: event.clientY },
      heartfeltCaptionLayout(read(), preview),
      stage,
    )
    const saver = createLateSaver(layout => save(place(layout)))
    drag.current = {
      at(point) {
        const layout = follow(point)
        if (layout) saver.put(layout)
        return layout
      },
      end: saver.flush,
    }
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    const layout = drag.current?.at({ x: clientX, y: clientY })
    // Otherwise the subtitles would lag a frame behind the pointer.
    if (layout) flushSync(() => setDragged(place(layout)))
  }
  // A normal release calls this twice, for the pointer going up and for the lost capture; the
  // second call finds no drag. The last layout is flushed before the local one is cleared, so that
  // the draft has it when it alone decides the place.
  const release = () => {
    drag.current?.end()
    drag.current = null
    setDragged(undefined)
  }
  // Keys that place nothing keep their usual effect, so Tab still moves the focus, while a used
  // arrow key doesn't scroll the page. The new place goes through `change`, which also stops
  // playback and turns editing on.
  const press = (grip: Grip) => (event: KeyboardEvent) => {
    const layout = busy ? undefined : followKey(grip, event, heartfeltCaptionLayout(read(), preview))
    if (!layout) return
    event.preventDefault()
    change(place(layout))
  }
  const handlers = (grip: Grip) => ({
    onPointerDown: startDrag(grip),
    onPointerMove: move,
    onPointerUp: release,
    onLostPointerCapture: release,
    onKeyDown: press(grip),
  })

  // Over the finished video only the picture is hidden. The button stays, so focusing or pressing
  // it can start editing. The grip exists only while editing.
  return (
    <div
      className="heartfelt-caption"
      data-editing={(editing && !busy) || undefined}
      style={{
        left: percent(x),
        top: percent(y),
        width: percent((page.width * scale) / FRAME_WIDTH),
        aspectRatio: page.width / page.height,
      }}
    >
      <button
        type="button"
        aria-label="字幕，方向键移动，Shift加方向键精细移动"
        onFocus={() => !busy && playback.edit(true)}
        {...handlers('move')}
      >
        <img src={page.image} alt="字幕预览" draggable={false} hidden={showsFinished} />
      </button>
      {editing && !busy && <button type="button" className="grip" aria-label="等比缩放字幕" {...handlers('resize')} />}
    </div>
  )
}
