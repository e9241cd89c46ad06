/*
 * Lets the user pick the project's music, listen to it and open the library for more. The choice
 * lives in the workflow state as an id and a name, while `heard` holds the id being auditioned.
 * Choosing writes the workflow and starts the audition; mounting and unmounting the keyed Audition
 * is what starts and stops the sound. Audition fetches the media address for its id, plays it, and
 * calls back to clear `heard` when it is over.
 */
import { Play, RefreshCw, Square, Upload } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Person } from '#ui/kit/drawings/people.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import { MusicLibraryDialog, type MusicLibraryTab } from './library-dialog.tsx'
import { MusicListFailure, MusicVolume } from './pieces.tsx'
import { Sound, wasInterrupted } from './player.tsx'
import { musicOrder } from './tracks.ts'

/** The project's music in one row: choose, listen, add more, set the volume. */
export function BgmSelector({ enabled = true, compact = false }: { enabled?: boolean; compact?: boolean }) {
  const { state, update } = useWorkflow()
  const { bgm, bgmId = '', bgmTrack, bgmVolume } = state
  const { assets } = useCloudAssets('music')
  const effects = useCloudGeneration('effects')
  // The tab the library was opened on; undefined means that the dialog is closed.
  const [library, setLibrary] = useState<MusicLibraryTab>()
  /** The id of the music that is playing or loading. */
  const [heard, setHeard] = useState('')
  const stop = () => setHeard('')
  // Runs during render, so music that was replaced elsewhere falls silent at once: if 'a' is heard
  // while bgmId has become 'b', `heard` is cleared and Audition unmounts. The test of `heard`
  // itself keeps the repeated render from looping.
  if (heard && heard !== bgmId) stop()
  // Switching the music off ends the audition but leaves the chosen id untouched.
  useEffect(() => {
    if (!bgm) setHeard('')
  }, [bgm])
  // In the compact form the controls stay visible when `enabled` is false, yet a running audition
  // still ends here.
  useEffect(() => {
    if (!enabled) setHeard('')
  }, [enabled])

  function choose(id: string) {
    // The automatic option matches no asset, so id and name are both cleared and nothing plays.
    // The name is stored beside the id so that the select can label a choice which the asset list
    // lacks.
    const asset = assets.find(each => each.id === id)
    update({ bgmId: asset?.id ?? '', bgmTrack: asset?.name ?? '' })
    setHeard(asset?.id ?? '')
  }
  const toggle = () => setHeard(heard ? '' : bgmId)
  // Returns the click handler for one tab. The audition ends first, so it doesn't sound along with
  // a player in the dialog.
  const open = (tab: MusicLibraryTab) => () => {
    stop()
    setLibrary(tab)
  }
  function remix() {
    stop()
    void effects.remix()
  }

  const listenIcon = heard ? <Square className="icon" /> : <Play className="icon" />
  const buttons = compact ? (
    <>
      {bgmId && (
        <Button variant="outline" size="sm" onClick={toggle}>
          {listenIcon}
          {heard ? '停止试听' : '试听'}
        </Button>
      )}
      <Button variant="outline" size="sm" onClick={open('upload')}>
        上传
      </Button>
      <Button variant="outline" size="sm" onClick={open('builtin')}>
        内置
      </Button>
    </>
  ) : (
    <>
      {bgmId && (
        <Tool className="filled" label={heard ? '停止试听' : '试听背景音乐'} onClick={toggle}>
          {listenIcon}
        </Tool>
      )}
      <Tool className="filled" label="上传背景音乐" onClick={open('upload')}>
        <Upload className="icon" />
      </Tool>
      <Tool className="filled" label="更换背景音乐" disabled={effects.busy || !state.artifacts.video} onClick={remix}>
        <RefreshCw className="icon" />
      </Tool>
    </>
  )

  // A chosen id that the list lacks gets an option of its own; without it the select would have
  // none for its value. The key gives a newly heard id a fresh Audition with its own audio
  // element.
  return (
    <div className="stack bgm-selector">
      {(compact || enabled) && (
        <>
          <MusicListFailure />
          <div className="beside">
            <NativeSelect aria-label="选择背景音乐" value={bgmId} onChange={event => choose(event.target.value)}>
              <option value="">自动匹配</option>
              {bgmId && !assets.some(({ id }) => id === bgmId) && (
                <option value={bgmId}>{bgmTrack || '已选音乐'}</option>
              )}
              {assets.toSorted(musicOrder).map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </NativeSelect>
            {buttons}
          </div>
          <MusicVolume label={compact ? '音量' : '音量调节'} />
        </>
      )}
      {!compact && <BgmIllustration />}
      {heard && <Audition key={heard} assetId={heard} volume={bgmVolume} onEnd={stop} />}
      <MusicLibraryDialog open={library !== undefined} initialTab={library} onClose={() => setLibrary(undefined)} />
    </div>
  )
}

/** Plays music of the library while it is mounted; `onEnd` is called when it ends, pauses or fails. */
function Audition({ assetId, volume, onEnd }: { assetId: string; volume: number; onEnd(): void }) {
  const audio = useRef<HTMLAudioElement>(null)
  function fail(sentence: string) {
    toast.error(sentence)
    onEnd()
  }
  // An effect event sees the latest onEnd without being a dependency. The parent passes a new
  // `stop` on each render, so depending on it would fetch and start the music again, for instance
  // after a volume change.
  const failToStart = useEffectEvent((error: unknown) => fail(cleanBridgeError(error, '试听失败')))
  useEffect(() => {
    const sound = audio.current
    // Turns false on unmounting or for a new id, so an address that arrives late starts nothing.
    let wanted = true
    // A rejection is dropped after the cleanup, when the element carries its own error, which
    // onError reports, or when wasInterrupted recognises it. What is left, such as a failed
    // request for the address, goes to failToStart.
    cloudApi
      .media(assetId)
      .then(({ url }) => {
        if (!wanted || !sound) return
        sound.src = url
        return sound.play()
      })
      // Playback errors come as the element's error event.
      .catch(error => wanted && !sound?.error && !wasInterrupted(error) && failToStart(error))
    return () => {
      wanted = false
    }
  }, [assetId])
  // The browser also fires pause when a track reaches its end, so onPause covers both ways of
  // stopping.
  return <Sound ref={audio} volume={volume} onPause={onEnd} onError={() => fail('音乐无法播放，请重试')} />
}

/**
 * Index 2, for example, gives x 50 and height 8 + 34 % 21 = 21. The same figures stand in
 * bgm-illustration.tsx; change both if the drawings are to stay alike.
 */
const bars = Array.from({ length: 29 }, (_, index) => ({ x: 36 + index * 7, height: 8 + ((17 * index) % 21) }))
/**
 * Widths are parts of the meter's 166: the voice fills about 84 percent, the music about 27.
 */
const levels = [
  { name: '人声', y: 190, width: 140 },
  { name: '音乐', y: 210, width: 44 },
]

/** A presenter with music under her voice. */
export const BgmIllustration = () => (
  <svg className="bgm-illustration" viewBox="0 0 440 248" role="img" aria-label="背景音乐成片效果示例">
    <rect width="440" height="248" rx="12" fill="var(--draw-sand)" />
    <text x="424" y="104" fontSize="72" fontWeight="600" textAnchor="end" fill="var(--sheet)" opacity="0.6">
      BGM
    </text>
    <g className="drawing" transform="translate(268 68) scale(0.75)">
      <Person hair="bob" top="var(--draw-leaf)" />
    </g>
    <text x="20" y="30">
      ● 使用AI推荐的BGM
    </text>
    <text x="420" y="30" textAnchor="end">
      ♫ BGM背景音乐
    </text>
    <rect x="20" y="46" width="232" height="182" rx="12" fill="var(--sheet)" />
    <text x="36" y="72" fill="var(--quiet)">
      背景音乐
    </text>
    <text x="36" y="98" fontSize="20" fontWeight="600">
      清晨微光
    </text>
    <text x="36" y="118" fill="var(--quiet)">
      96 BPM · 音量 20%
    </text>
    {bars.map(({ x, height }) => (
      <rect key={x} x={x} y={150 - height / 2} width="4" height={height} rx="2" fill="var(--draw-clay)" />
    ))}
    {levels.map(({ name, y, width }) => (
      <g key={name}>
        <text x="36" y={y}>
          {name}
        </text>
        <rect x="70" y={y - 7} width="166" height="6" rx="3" fill="var(--well)" />
        <rect x="70" y={y - 7} width={width} height="6" rx="3" />
      </g>
    ))}
  </svg>
)
