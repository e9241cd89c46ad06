import { Play, RefreshCw, Square, Upload } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import { BgmIllustration } from './bgm-illustration.tsx'
import { MusicLibraryDialog, type MusicLibraryTab } from './library/dialog.tsx'
import { MusicListFailure, MusicVolume } from './pieces.tsx'
import { Sound, wasInterrupted } from './player.tsx'
import { musicOrder } from './tracks.ts'

/** The project's music in one row: choose, listen, add more, set the volume. */
export function BgmSelector({ enabled = true, compact = false }: { enabled?: boolean; compact?: boolean }) {
  const { state, update } = useWorkflow()
  const { bgm, bgmId = '', bgmTrack, bgmVolume } = state
  const { assets } = useCloudAssets('music')
  const effects = useCloudGeneration('effects')
  const [library, setLibrary] = useState<MusicLibraryTab>()
  /** The id of what is heard or on its way. */
  const [heard, setHeard] = useState('')
  const stop = () => setHeard('')
  if (heard && heard !== bgmId) stop()
  useEffect(() => {
    if (!bgm) setHeard('')
  }, [bgm])
  useEffect(() => {
    if (!enabled) setHeard('')
  }, [enabled])

  function choose(id: string) {
    const asset = assets.find(each => each.id === id)
    update({ bgmId: asset?.id ?? '', bgmTrack: asset?.name ?? '' })
    setHeard(asset?.id ?? '')
  }
  const toggle = () => setHeard(heard ? '' : bgmId)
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

/** Plays music of the library for as long as it is mounted; `onEnd` when that is over, for whatever reason. */
function Audition({ assetId, volume, onEnd }: { assetId: string; volume: number; onEnd(): void }) {
  const audio = useRef<HTMLAudioElement>(null)
  function fail(sentence: string) {
    toast.error(sentence)
    onEnd()
  }
  const failToStart = useEffectEvent((error: unknown) => fail(cleanBridgeError(error, '试听失败')))
  useEffect(() => {
    const sound = audio.current
    let wanted = true
    cloudApi
      .media(assetId)
      .then(({ url }) => {
        if (!wanted || !sound) return
        sound.src = url
        return sound.play()
      })
      // What the player itself can't play it reports as an event.
      .catch(error => wanted && !sound?.error && !wasInterrupted(error) && failToStart(error))
    return () => {
      wanted = false
    }
  }, [assetId])
  return <Sound ref={audio} volume={volume} onPause={onEnd} onError={() => fail('音乐无法播放，请重试')} />
}
