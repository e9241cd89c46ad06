/*
 * Shows the chosen background music with its volume and starting point, the switch for the clip's
 * own sound, and a dialog to pick another track. The settings live in the draft that `make`
 * supplies; only whether the dialog is open is kept here. Picking a track writes it to the draft,
 * closes the dialog and starts an audition, which the user can stop from the header.
 */
import { Check, Music, Square, VolumeX } from 'lucide-react'
import { useState } from 'react'
import { type HeartfeltTrack, heartfeltMusicStart } from '#common/heartfelt/options.ts'
import { Button, Checkbox, ChoiceDialog, Failure, NumberInput, oneStop, Slider } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useHeartfeltCatalog } from '../api.ts'
import type { Make } from './use-heartfelt-video.ts'

/** The background music, and whether the clip keeps its own sound. */
export function MusicPart({ make }: { make: Make }) {
  const { draft, save, change, playback, busy } = make
  const { musicId, volume, music_start, duration, keepSound, musicSourceNote } = draft
  const { catalog, error, reload } = useHeartfeltCatalog()
  const [choosing, setChoosing] = useState(false)
  const isHeard = usePicked(playback.store, state => state.auditioning)
  // Undefined without music, but also while the catalog lacks the chosen id. The volume and start
  // inputs depend on `musicId` and stay visible then, with the stored start as the highest value
  // allowed. With a known track the limit leaves room for the whole clip: 60 s of music and a clip
  // of 12 s allow a start up to 48; a track shorter than the clip allows only 0.
  const track = catalog.music.find(({ id }) => id === musicId)

  // Called without a track it clears the music: the id becomes empty, the start 0, and nothing is
  // played.
  function choose(chosen?: HeartfeltTrack) {
    const start = chosen ? heartfeltMusicStart(draft, chosen) : 0
    change({ musicId: chosen?.id ?? '', musicManual: true, music_start: start })
    setChoosing(false)
    // Plays from the start computed above, not from `draft`, which in this render still holds the
    // values from before the choice.
    if (chosen) void playback.audition(start)
  }
  /** A playing track isn't stopped, so that the user hears the new volume. */
  function setVolume(next: number) {
    playback.setVolume(next)
    // Dragging from 0.35 to 0.5 during an audition sets the player to 0.5 and stores 0.5 with
    // `save`; in silence the same value goes through `change`.
    if (isHeard) save({ volume: next })
    else change({ volume: next })
  }

  return (
    <fieldset className="make-part" disabled={busy}>
      <header>
        <h3>背景音乐</h3>
        {isHeard && (
          <Button variant="outline" size="sm" onClick={playback.stop}>
            <Square className="icon" />
            停止试听
          </Button>
        )}
        <Checkbox
          role="switch"
          label="保留原声"
          checked={keepSound}
          disabled={busy}
          onChange={next => change({ keepSound: next })}
        />
      </header>
      <button type="button" className="make-choice" onClick={() => setChoosing(true)}>
        <Music className="icon" />
        <span className="words">
          <b className="cut">{track?.name ?? '选择背景音乐'}</b>
          {track && <small className="quiet">按文意推荐 · {track.description}</small>}
        </span>
        <span className="quiet">更换</span>
      </button>
      {musicSourceNote && <small className="quiet">参考截图配乐：{musicSourceNote}</small>}
      {musicId && (
        <div className="make-sound">
          <span>音量</span>
          <Slider aria-label="配乐音量" max={1} step={0.01} value={volume} onChange={setVolume} />
          <span className="beside">
            音乐起点
            <NumberInput
              aria-label="音乐起点"
              min={0}
              max={track ? Math.max(0, track.duration - duration) : music_start}
              step={0.1}
              value={music_start}
              onChange={start => change({ music_start: Math.max(0, start) })}
            />
            秒
          </span>
        </div>
      )}
      {error && (
        <Failure
          title={error}
          action={
            <Button variant="outline" size="sm" onClick={reload}>
              重试
            </Button>
          }
        />
      )}
      {choosing && (
        <MusicDialog
          tracks={catalog.music}
          category={draft.category}
          chosenId={musicId}
          onChoose={choose}
          onClose={() => {
            // Reached when the dialog is closed without a choice. `choose` closes it by itself, so
            // the audition of a track that was just picked goes on.
            playback.stop()
            setChoosing(false)
          }}
        />
      )}
    </fieldset>
  )
}

type DialogProps = {
  tracks: readonly HeartfeltTrack[]
  category: string
  /**
   * Empty if there is no music, which marks the first row as pressed.
   */
  chosenId: string
  /** Without a track: no music. */
  onChoose(track?: HeartfeltTrack): void
  onClose(): void
}

function MusicDialog({ tracks, category, chosenId, onChoose, onClose }: DialogProps) {
  const suits = ({ categories }: HeartfeltTrack) => categories.includes(category)
  // Suitable tracks come first, and both groups keep the catalog's order: if only B and D of A, B,
  // C, D suit the category, the list is B, D, A, C.
  const sorted = [...tracks.filter(suits), ...tracks.filter(track => !suits(track))]
  // Being chosen takes precedence, so a chosen track that also suits the text isn't marked as
  // recommended.
  const markOf = (track: HeartfeltTrack) =>
    track.id === chosenId ? '已选择' : suits(track) ? '推荐 · 试听使用' : '试听并使用'
  return (
    <ChoiceDialog
      className="heartfelt-music"
      title="走心配乐"
      text="根据文意推荐，可试听后更换。推荐曲与原视频音乐分别记录。"
      onClose={onClose}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a list with a hidden legend */}
      <div ref={oneStop} className="stack" role="group" aria-label="走心配乐">
        <button type="button" className="row" aria-pressed={chosenId === ''} onClick={() => onChoose()}>
          <VolumeX className="icon" />
          不使用背景音乐
        </button>
        {sorted.map(track => (
          <button
            key={track.id}
            type="button"
            className="row"
            aria-pressed={track.id === chosenId}
            onClick={() => onChoose(track)}
          >
            <Music className="icon" />
            <span className="words">
              <b>{track.name}</b>
              <small className="quiet">{track.description}</small>
            </span>
            {track.id === chosenId && <Check className="icon" />}
            <small className="quiet">{markOf(track)}</small>
          </button>
        ))}
      </div>
    </ChoiceDialog>
  )
}
