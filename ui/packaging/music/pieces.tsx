import { Music } from 'lucide-react'
import { builtinMusic } from '#common/creation/music.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure, MediaCard, type MediaCardProps, Slider } from '#ui/kit/parts/index.ts'
import './music.css'

const sleeves = ['leaf', 'peach', 'sky', 'sand']

/** A record on a sleeve whose colour follows from the name: the same for a built-in track and the music made of it. */
export function MusicCover({ name }: { name: string }) {
  const builtin = builtinMusic.findIndex(track => name.endsWith(track.name))
  const number = builtin >= 0 ? builtin : [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0)
  return (
    <span className="music-cover" style={{ color: `var(--draw-${sleeves[number % sleeves.length]})` }}>
      <svg viewBox="0 0 100 100" aria-hidden="true">
        <circle cx="50" cy="50" r="48" fill="var(--ink)" />
        <g fill="none" stroke="var(--sheet)" strokeLinecap="round">
          {[26, 32, 38, 43].map(radius => (
            <circle key={radius} cx="50" cy="50" r={radius} strokeWidth="0.5" opacity="0.2" />
          ))}
          <path d="M15 44a35 35 0 0 1 21-26M85 56a35 35 0 0 1-21 26" strokeWidth="1.5" opacity="0.55" />
        </g>
        <circle cx="50" cy="50" r="19" fill="currentColor" />
        <Music x="39" y="39.5" size="21" color="var(--ink)" />
      </svg>
    </span>
  )
}

export const MusicTile = ({ name, ...rest }: { name: string } & Omit<MediaCardProps, 'picture' | 'title'>) => (
  <MediaCard ratio="4 / 3" picture={<MusicCover name={name} />} title={name} {...rest} />
)

/** How loud the music is in the finished video. */
export function MusicVolume({ label = '音量', disabled }: { label?: string; disabled?: boolean }) {
  const { state, update } = useWorkflow()
  return (
    <div className="music-volume">
      <p>
        {label} <b>{state.bgmVolume}%</b>
      </p>
      <Slider
        aria-label="背景音乐音量"
        aria-valuetext={`${state.bgmVolume}%`}
        min={10}
        max={100}
        disabled={disabled}
        // A default may lie between two steps. The browser would round it to the next step, which then can't be chosen.
        step={state.bgmVolume % 10 ? 1 : 10}
        value={state.bgmVolume}
        onChange={volume => update({ bgmVolume: Math.round(volume / 10) * 10 })}
      />
    </div>
  )
}

/** The error message when the account's music couldn't be listed. */
export function MusicListFailure() {
  const { error, refresh } = useCloudAssets('music')
  const retry = (
    <Button variant="outline" size="sm" onClick={() => void refresh()}>
      重试
    </Button>
  )
  return error ? <Failure title="未能读取已保存的音乐" cause={error} action={retry} /> : null
}
