/*
 * Draws the upright stage with the clip or the finished video, and the bar that plays, pauses and
 * seeks it. The two meet in the shared `playback`: the video hands itself over once its data has
 * loaded and reports its progress through `follow`, while the bar reads the store and calls
 * `toggle` and `seek`. Play may be pressed before a video is there; the wish is then kept until
 * one loads. A click on the video ends editing, which lets a finished video return.
 */
import { Film, Pause, Play } from 'lucide-react'
import { useCallback } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { Slider, Spinner, Tool } from '#ui/kit/parts/index.ts'
import { releaseWhenGone } from '#ui/kit/parts/player/playback.ts'
import { useStore } from '#ui/kit/store.ts'
import type { Make } from '../use-heartfelt-video.ts'
import { Caption } from './caption.tsx'

const upright = { width: 9, height: 16 }

/** The frame of the video as it will be, and the one that was made. */
export function Stage({ make, showsFinished }: { make: Make; showsFinished: boolean }) {
  const { draft, playback, source, finished } = make
  // After a playback error `recover` tries for another URL, and playback is stopped only if it
  // finds none.
  const { url, link, failed, recover } = showsFinished ? finished : source
  // Kept stable with `useCallback`, because React runs a ref's cleanup whenever the callback
  // changes, and not just when the video goes.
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
          // A hidden window draws no frames.
          onTimeUpdate={playback.follow}
          onEnded={playback.follow}
          onError={async () => (await recover()) || playback.stop()}
        />
      )}
      <Caption make={make} showsFinished={showsFinished} />
    </AspectFitFrame>
  )
}

/** Plays what the stage shows. */
export function StageBar({ make, canShowFinished }: { make: Make; canShowFinished: boolean }) {
  const { playback, draft, source } = make
  const { playing, wanted, position } = useStore(playback.store)
  // Includes the wait for a video, so a second press withdraws the wish to play.
  const isOn = playing || wanted
  // Rounded, capped at the duration and padded to two digits: 3.4 gives "03".
  const seconds = String(Math.round(Math.min(position, draft.duration))).padStart(2, '0')
  const clock = `${seconds} / ${draft.duration}秒`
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
