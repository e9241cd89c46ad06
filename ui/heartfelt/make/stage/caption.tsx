/*
 * The subtitles' preview image lies on the stage and can be moved or scaled by pointer and by
 * keys. During a drag the place on show lives in local state, while the draft is saved a little
 * later, after painting; key presses change the draft directly. Releasing saves what is still
 * waiting and returns the display to the draft.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { usePicked } from '#ui/kit/store.ts'
import type { Make } from '../use-heartfelt-video.ts'
import { type HeartfeltCaptionLayout, heartfeltCaptionLayout } from './layout.ts'
import { followKey, followPointer, type Grip, placedAt } from './moves.ts'

/**
 * Page widths are measured in a frame this wide, the same as in layout.ts: a page of 540 at scale
 * 1 takes 50%.
 */
const FRAME_WIDTH = 1080
const percent = (part: number) => `${part * 100}%`

/** Saves what is newest once the page has been painted, so that the subtitles don't wait for their draft. */
function createLateSaver(save: (layout: HeartfeltCaptionLayout) => void) {
  let newest: HeartfeltCaptionLayout | undefined
  function flush() {
    const layout = newest
    // Emptied before saving, so that a timer that fires after the release finds nothing and
    // doesn't save twice.
    newest = undefined
    if (layout) save(layout)
  }
  return {
    flush,
    put(layout: HeartfeltCaptionLayout) {
      // One timer is enough for many moves: later ones only replace the layout that it will save.
      if (!newest) requestAnimationFrame(() => setTimeout(flush))
      newest = layout
    },
  }
}

type Props = { make: Make; showsFinished: boolean }

/** The subtitles on the stage, where and as large as they will stand in the video. */
export function Caption({ make, showsFinished }: Props) {
  const { draft, read, save, change, playback, preview, busy } = make
  const editing = usePicked(playback.store, state => state.editing)
  // With two screens the second begins at half time: in a video of 10 seconds, from 5 on.
  const isSecond = usePicked(playback.store, ({ position }) => draft.pages === 2 && position >= draft.duration / 2)
  /** Where a pointer holds them now. */
  const [dragged, setDragged] = useState<HeartfeltCaptionLayout>()
  // Null between drags, which makes a pointer that merely passes over do nothing.
  const drag = useRef<{ at(point: { x: number; y: number }): HeartfeltCaptionLayout; end(): void }>(null)
  const page = (isSecond && preview?.pages[1]) || preview?.pages[0]
  if (!page) return null
  const { scale, x, y } = dragged ?? heartfeltCaptionLayout(draft, preview)

  const place = (layout: HeartfeltCaptionLayout, kept: boolean) => placedAt(layout, read().style, preview, kept)

  const grasp = (grip: Grip) => (event: PointerEvent<HTMLElement>) => {
    const stage = event.currentTarget.closest('.heartfelt-stage')?.getBoundingClientRect()
    if (busy || !stage || event.button !== 0) return
    playback.stop()
    playback.edit(true)
    // Keeps the moves and the release coming to this button when the pointer leaves it.
    event.currentTarget.setPointerCapture(event.pointerId)
    const follow = followPointer(
      grip,
      { x: event.clientX, y: event.clientY },
      heartfeltCaptionLayout(read(), preview),
      stage,
    )
    const saver = createLateSaver(layout => save(place(layout, true)))
    drag.current = {
      at(point) {
        const layout = follow(point)
        saver.put(layout)
        return layout
      },
      end: saver.flush,
    }
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    const layout = drag.current?.at({ x: clientX, y: clientY })
    // Otherwise it would be drawn one frame later.
    if (layout) flushSync(() => setDragged(place(layout, true)))
  }
  // Runs on pointer up and again when the capture is lost, and the second run finds nothing to do.
  // The flush comes first, so the last layout has been handed on before the draft's place is shown
  // again.
  const release = () => {
    drag.current?.end()
    drag.current = null
    setDragged(undefined)
  }
  const press = (grip: Grip) => (event: KeyboardEvent) => {
    const layout = busy ? undefined : followKey(grip, event, heartfeltCaptionLayout(read(), preview))
    if (!layout) return
    // Only for keys that had an effect; the others keep their usual work, such as moving the
    // focus.
    event.preventDefault()
    change(place(layout, grip === 'resize'))
  }
  const handlers = (grip: Grip) => ({
    onPointerDown: grasp(grip),
    onPointerMove: move,
    onPointerUp: release,
    onLostPointerCapture: release,
    onKeyDown: press(grip),
  })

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
