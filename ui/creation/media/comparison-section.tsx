/*
 * Shows two videos in panels that are stacked or side by side, with controls for playing them in
 * step. The video elements are handed over through refs; `syncComparisonPlayers` then acts on them
 * directly and reports only the playing state back. The first effect creates the synchronisation
 * and the second enables it, so their order matters. Each panel's ratio comes from the asset's
 * size or the fallback until its player has measured the video.
 */
import { Pause, Play, RotateCcw } from 'lucide-react'
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Checkbox, Tool } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { aspectOf } from './aspect.ts'
import { syncComparisonPlayers } from './compare-players.ts'
import './comparison-section.css'

/**
 * `id` ties a measured ratio to its asset; the size serves until there is a measurement.
 */
type Compared = { id: string; width?: number; height?: number }

type ComparisonSectionProps = {
  /** Empty while there is nothing to play: then the message is shown. */
  resultUrl: string
  referenceUrl: string
  result?: Compared | null
  reference?: Compared | null
  fallbackRatio: number
  referenceMessage: string
  resultMessage: string
}

type Sync = ReturnType<typeof syncComparisonPlayers>

/** A result beside the video that it was made from; both play together unless the user wants otherwise. */
export function ComparisonSection(props: ComparisonSectionProps) {
  const { resultUrl, referenceUrl, result, reference, fallbackRatio, referenceMessage, resultMessage } = props
  const referencePlayer = useRef<HTMLVideoElement>(null)
  const resultPlayer = useRef<HTMLVideoElement>(null)
  // A ref, since replacing the synchronisation needs no new render; the buttons read it when
  // clicked.
  const sync = useRef<Sync>(null)
  // The user's choice outlives a change of URL, while the synchronisation is built anew.
  const [together, setTogether] = useState(true)
  // Set only by the synchronisation, so the button also follows a pause made in one of the
  // players.
  const [playing, setPlaying] = useState(false)
  const [referenceRatio, measureReference] = useRatio(reference, fallbackRatio)
  const [resultRatio, measureResult] = useRatio(result, fallbackRatio)
  const canPlay = Boolean(referenceUrl && resultUrl)
  const synced = canPlay && together

  // The players are keyed by URL, so a new URL brings a new video element, and the listeners on
  // the old one must go. Refs are filled before effects run; with one URL empty there is no pair
  // to synchronise.
  useEffect(() => {
    if (!referenceUrl || !resultUrl || !referencePlayer.current || !resultPlayer.current) return
    const failed = () => toast.error('视频播放未完成，请重新点击播放', { id: 'comparison' })
    const own = syncComparisonPlayers(referencePlayer.current, resultPlayer.current, setPlaying, failed)
    sync.current = own
    return () => {
      // Also reports that playback has stopped, which sets the button back to its play state.
      own.destroy()
      sync.current = null
    }
  }, [referenceUrl, resultUrl])
  // biome-ignore lint/correctness/useExhaustiveDependencies: new players take over the state of the switch
  useEffect(() => sync.current?.setEnabled(together), [together, referenceUrl, resultUrl])

  // Only ratios above 1 count as landscape, so one square video is enough to put both side by
  // side.
  const ratios = [referenceRatio, resultRatio]
  const widest = Math.max(...ratios)
  // Two landscape videos would be small beside each other.
  const stacked = ratios.every(ratio => ratio > 1)
  // Side by side, columns in proportion to the ratios give both pictures the same height: 0.5 and
  // 1.5 become 50fr and 150fr, and `--across` is 2. The minimum of 0 lets a column shrink below
  // the width of its content.
  const shape = stacked
    ? { '--across': widest }
    : {
        '--across': referenceRatio + resultRatio,
        gridTemplateColumns: ratios.map(each => `minmax(0, ${each * 100}fr)`).join(' '),
      }
  // Stacked, the wider video fills the width and the other keeps the same height: with 16/9 and
  // 4/3 the second gets 75%. Side by side the grid sets the widths.
  const widthOf = (ratio: number) => (stacked ? `${(ratio / widest) * 100}%` : undefined)
  return (
    <section className="comparison" aria-label="原视频与生成结果对比">
      <div className="beside">
        <Checkbox role="switch" label="同步对比" checked={together} disabled={!canPlay} onChange={setTogether} />
        <Button
          variant="secondary"
          size="sm"
          disabled={!synced}
          onClick={() => (playing ? sync.current?.pause() : sync.current?.play())}
        >
          {playing ? <Pause className="icon" /> : <Play className="icon" />}
          {playing ? '暂停对比' : '同步播放'}
        </Button>
        <Tool label="从头同步播放" disabled={!synced} onClick={() => sync.current?.replay()}>
          <RotateCcw className="icon" />
        </Tool>
      </div>
      <div className="compared" data-stacked={stacked || undefined} style={shape as CSSProperties}>
        <Panel
          title="原参考视频"
          silent={synced}
          ratio={referenceRatio}
          width={widthOf(referenceRatio)}
          message={referenceMessage}
        >
          {referenceUrl && (
            <VideoPlayer
              key={referenceUrl}
              sharedAs={referencePlayer}
              src={referenceUrl}
              label="原参考视频预览"
              preload="auto"
              onSize={measureReference}
            />
          )}
        </Panel>
        <Panel title="生成结果" ratio={resultRatio} width={widthOf(resultRatio)} message={resultMessage}>
          {resultUrl && (
            <VideoPlayer
              key={resultUrl}
              sharedAs={resultPlayer}
              src={resultUrl}
              label="生成视频预览"
              preload="auto"
              onSize={measureResult}
            />
          )}
        </Panel>
      </div>
    </section>
  )
}

/** The ratio of an asset, exact once its player knows it. */
function useRatio(asset: Compared | null | undefined, fallbackRatio: number) {
  // Names what a measurement belongs to. When the asset or the fallback changes, the old
  // measurement no longer matches and is ignored at once, without an effect to reset it.
  const of = `${asset?.id}:${fallbackRatio}`
  const [measured, setMeasured] = useState<{ of: string; ratio: number }>()
  const measure = (size: { width: number; height: number }) => setMeasured({ of, ratio: aspectOf(size, fallbackRatio) })
  return [measured?.of === of ? measured.ratio : aspectOf(asset, fallbackRatio), measure] as const
}

type PanelProps = {
  title: string
  /**
   * Only shows the badge; the muting itself is done by the synchronisation.
   */
  silent?: boolean
  /**
   * Gives the picture area its shape even while it holds only the message.
   */
  ratio: number
  width: string | undefined
  /** In place of a video that isn't there. */
  message: string
  /**
   * An empty URL arrives here as an empty string, which is falsy, so the message takes its place.
   */
  children: ReactNode
}

const Panel = ({ title, silent, ratio, width, message, children }: PanelProps) => (
  <figure style={{ width }}>
    <figcaption className="beside">
      <h3>{title}</h3>
      {silent && <span className="badge">静音</span>}
    </figcaption>
    <div className="picture" style={{ aspectRatio: ratio }}>
      {children || <p className="phrases">{message}</p>}
    </div>
  </figure>
)
