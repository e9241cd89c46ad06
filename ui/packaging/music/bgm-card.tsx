/*
 * Shows the project's background music with its player and volume, or featured tracks while none
 * is set. Saved tracks can be chosen directly or in the choice dialog, which keeps a candidate
 * until it is confirmed; built-in tracks and uploads lead to the library dialog. The choice is
 * kept in the workflow state, and the dialogs are opened and closed by local state in the card.
 */
import { Library, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, ChoiceDialog, catchFocus, EmptyFace, LoadingFace, MediaGrid } from '#ui/kit/parts/index.ts'
import { EffectChoiceCard, EffectSection } from '../effect-choice.tsx'
import { MusicLibraryDialog, type MusicLibraryTab } from './library-dialog.tsx'
import { MusicCover, MusicListFailure, MusicTile, MusicVolume } from './pieces.tsx'
import { MusicPreviewPlayer } from './player.tsx'
import { BUILTIN_MUSIC_TRACKS } from './tracks.ts'

const FEATURED = 6
type Named = { id: string; name: string }

/** The project's music on the effects page: the chosen track, or a few to choose from. */
export function BgmCard({ disabled = false }: { disabled?: boolean }) {
  const { state, update } = useWorkflow()
  const { assets, loading } = useCloudAssets('music')
  const [choosing, setChoosing] = useState(false)
  // Undefined means closed. `track` is set only by a built-in tile, so that the library opens at
  // that track; the buttons in the choice dialog pass just a tab.
  const [library, setLibrary] = useState<{ tab: MusicLibraryTab; track?: string }>()
  // Id, name and switch change together, so choosing a track also turns the music on. The card
  // depends on `bgmId` and not on `bgm`, which is why music that is switched off stays on display
  // until it is removed.
  const choose = ({ id, name }: Named) => update({ bgmId: id, bgmTrack: name, bgm: true })
  const hasOwn = assets.length > 0
  // Saved tracks replace the built-in ones entirely and are not topped up: with two saved tracks
  // there are two tiles. `hasOwn` also decides what a click does, because a saved track is applied
  // at once and a built-in one opens in the library.
  const featured: readonly Named[] = (hasOwn ? assets : BUILTIN_MUSIC_TRACKS).slice(0, FEATURED)
  const name = state.bgmTrack || '已选背景音乐'

  // The library replaces the choice dialog, so the element that gets the focus back is remembered here.
  const opener = useRef<HTMLElement>(null)
  function openChoice() {
    // Read before the dialog is rendered, while the focus is still on the element that was used to
    // open it.
    opener.current = document.activeElement instanceof HTMLElement ? document.activeElement : null
    setChoosing(true)
  }
  function closeLibrary() {
    // When the library was reached through the choice dialog, the button pressed there is gone by
    // now, so the focus goes to the element remembered by `openChoice`.
    setLibrary(undefined)
    catchFocus(opener.current)
  }

  return (
    <>
      {state.bgmId ? (
        <EffectChoiceCard
          title="背景音乐"
          name={name}
          description="试听当前曲目，并调整它在成片中的音量。"
          cover={
            <div className="music-sleeve">
              <MusicCover name={name} />
              <b>{name}</b>
            </div>
          }
          chooseLabel="更换音乐"
          note="试听仅播放当前曲目，调整后点击生成更新成片。"
          enabled={state.bgm}
          disabled={disabled}
          onToggle={bgm => update({ bgm })}
          onChoose={openChoice}
          onRemove={() => update({ bgmId: '', bgmTrack: '', bgm: false })}
        >
          <MusicPreviewPlayer
            assetId={state.bgmId}
            volume={state.bgmVolume}
            label="当前背景音乐试听"
            active={state.bgm && !choosing && !library}
          />
          <MusicVolume disabled={disabled} />
        </EffectChoiceCard>
      ) : loading ? (
        <LoadingFace />
      ) : (
        <EffectSection
          title="精选背景音乐"
          description={hasOwn ? '选择已保存的曲目，或查看全部背景音乐。' : '试听内置曲目，确认选用后应用到当前项目。'}
          disabled={disabled}
          onMore={openChoice}
        >
          {featured.map(track => (
            <MusicTile
              key={track.id}
              name={track.name}
              aria-label={hasOwn ? `选择${track.name}` : undefined}
              disabled={disabled}
              onClick={() => (hasOwn ? choose(track) : setLibrary({ tab: 'builtin', track: track.id }))}
            />
          ))}
        </EffectSection>
      )}
      <MusicListFailure />
      {choosing && (
        <MusicChoiceDialog
          disabled={disabled}
          onChoose={choose}
          onLibrary={tab => setLibrary({ tab })}
          onClose={() => setChoosing(false)}
        />
      )}
      {library && (
        <MusicLibraryDialog open initialTab={library.tab} initialTrack={library.track} onClose={closeLibrary} />
      )}
    </>
  )
}

type MusicChoiceProps = {
  disabled: boolean
  onChoose(asset: Named): void
  onLibrary(tab: MusicLibraryTab): void
  onClose(): void
}

function MusicChoiceDialog({ disabled, onChoose, onLibrary, onClose }: MusicChoiceProps) {
  const { state } = useWorkflow()
  const { assets, error, loading } = useCloudAssets('music')
  // Clicking a tile moves only this candidate; the project keeps its track until the confirmation.
  const [candidateId, setCandidateId] = useState(state.bgmId)
  // If the current track is not among the saved ones, or they are still loading, there is no
  // candidate: no tile is marked, the player is absent and confirming is disabled.
  const candidate = assets.find(({ id }) => id === candidateId)
  // Returns a click handler for the given tab. React batches both state changes of the click, so
  // the choice dialog gives way to the library in one render.
  const leaveFor = (tab: MusicLibraryTab) => () => {
    onClose()
    onLibrary(tab)
  }

  return (
    <ChoiceDialog
      className="music-choice"
      title="选择背景音乐"
      text="选择已保存曲目，确认后应用到当前项目。"
      toolbar={
        <div className="beside">
          <Button variant="outline" size="sm" onClick={leaveFor('builtin')}>
            <Library className="icon" />
            内置音乐
          </Button>
          <Button variant="outline" size="sm" onClick={leaveFor('upload')}>
            <Upload className="icon" />
            上传音乐
          </Button>
        </div>
      }
      note={
        candidate && <MusicPreviewPlayer assetId={candidate.id} volume={state.bgmVolume} label="候选背景音乐试听" />
      }
      confirmLabel="确认选择"
      confirmDisabled={disabled || !candidate}
      onConfirm={() => {
        if (candidate) onChoose(candidate)
        onClose()
      }}
      onClose={onClose}
    >
      <MusicListFailure />
      {loading && <LoadingFace />}
      {!loading && !error && assets.length === 0 && <EmptyFace title="暂无已保存音乐，可选择内置音乐或上传。" />}
      <MediaGrid label="已保存的音乐">
        {assets.map(({ id, name }) => (
          <MusicTile key={id} name={name} chosen={id === candidateId} onClick={() => setCandidateId(id)} />
        ))}
      </MediaGrid>
    </ChoiceDialog>
  )
}
