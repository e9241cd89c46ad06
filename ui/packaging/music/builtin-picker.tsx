/*
 * Lists the built-in tracks, plays the selected one and turns it into the project's music. Using a
 * track goes through an uploader kept in a ref, which yields a cloud asset; its id and name are
 * then written to the workflow and the dialog is asked to close. An uploader belongs to one user
 * and project, so `choose` checks after waiting that it is still the current one. Busy state is
 * reported upward so that the dialog can lock itself meanwhile.
 */
import { useEffect, useId, useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCreationBusy } from '#ui/creation/orders/creation-busy.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogBody, DialogFooter, Failure } from '#ui/kit/parts/index.ts'
import { clockText } from '#ui/kit/parts/player/playback.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { createBuiltinMusicUploader, type UploaderNeeds } from './builtin-uploader.ts'
import { MusicCover } from './pieces.tsx'
import { MusicPlayer } from './player.tsx'
import { BUILTIN_MUSIC_TRACKS, type BuiltinMusicTrack, loadTrack } from './tracks.ts'

/**
 * Connects the uploader to the desktop bridge, the cloud and localStorage. It leaves out `now`,
 * which makes the uploader fall back on cloudNow.
 */
const needs: UploaderNeeds = {
  session: () => getDesktopBridge().getSession(),
  assets: () => cloudApi.assets(),
  load: loadTrack,
  upload: (name, file, expectedSession) => cloudApi.upload('music', name, file, expectedSession),
  storage: { getItem: key => localStorage.getItem(key), setItem: (key, value) => localStorage.setItem(key, value) },
}

type BuiltinMusicPickerProps = { onBusyChange(busy: boolean): void; onClose(): void; initialTrack?: string }

/** The built-in tracks: to listen to, and to make one of them the project's music. */
export function BuiltinMusicPicker({ onBusyChange, onClose, initialTrack }: BuiltinMusicPickerProps) {
  const userId = useSession().user?.id
  const { state, update } = useWorkflow()
  const generating = useCreationBusy()
  const group = useId()
  const [chosen, setChosen] = useState(initialTrack)
  const [preparing, setPreparing] = useState(false)
  const [error, setError] = useState('')
  // An unknown or absent id falls back to the first track; the result is undefined when the list
  // is empty.
  const track = BUILTIN_MUSIC_TRACKS.find(({ id }) => id === chosen) ?? BUILTIN_MUSIC_TRACKS[0]

  const uploader = useRef<ReturnType<typeof createBuiltinMusicUploader>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was begun for one project must not reach the next
  useEffect(() => {
    // Without a user there is no uploader, and `choose` returns early.
    uploader.current = userId ? createBuiltinMusicUploader(userId, needs) : null
    // Disposing makes a preparation begun for the former user or project fail at its next check,
    // and clearing the ref marks it as outdated.
    return () => {
      uploader.current?.dispose()
      uploader.current = null
    }
  }, [userId, state.projectId])
  /** Whether a generation runs; null after unmounting. */
  const generatingNow = useRef<boolean>(null)
  useEffect(() => {
    // A running `choose` still holds the `generating` of its own render, so it reads this ref
    // instead. When the value changes, the null from the cleanup is overwritten by the next run of
    // the effect.
    generatingNow.current = generating
    return () => {
      generatingNow.current = null
    }
  }, [generating])

  async function choose(wanted: BuiltinMusicTrack) {
    // Kept for comparison: if the ref holds something else after the wait, the user or project has
    // changed or the picker is gone, and result and error are both dropped.
    const mine = uploader.current
    if (!mine) return
    setPreparing(true)
    onBusyChange(true)
    setError('')
    try {
      const { id, name } = await mine.use(wanted)
      if (uploader.current !== mine) return
      // A generation may have begun during the upload. The catch below shows this sentence; the
      // uploader has already remembered the asset, so another try can reuse it.
      if (generatingNow.current) throw new Error('生成任务正在进行，请完成后重新选择音乐')
      update({ bgm: true, bgmId: id, bgmTrack: name })
      toast.success('背景音乐已选用')
      onClose()
    } catch (failure) {
      if (uploader.current === mine) setError(cleanBridgeError(failure, '音乐保存失败，请重试'))
    } finally {
      setPreparing(false)
      // After unmounting the parent isn't told; the dialog resets its own flag when it closes or
      // opens.
      if (generatingNow.current !== null) onBusyChange(false)
    }
  }

  if (!track) return null
  // Being signed out takes precedence. With a user and no generation the value is false, and no
  // note appears.
  const reason = userId ? generating && '生成完成后可选用音乐' : '在桌面客户端登录后可选用音乐'
  return (
    <>
      <DialogBody>
        <div className="builtin-tracks" role="radiogroup" aria-label="内置背景音乐">
          {BUILTIN_MUSIC_TRACKS.map(({ id, name, duration }) => (
            <label key={id} className="row check">
              <input
                type="radio"
                name={group}
                checked={id === track.id}
                disabled={preparing}
                onChange={() => {
                  // An error belongs to the track it arose with, so another selection clears it.
                  setChosen(id)
                  setError('')
                }}
              />
              <span className="cut">{name}</span>
              <span className="small quiet push">{clockText(duration)}</span>
            </label>
          ))}
        </div>
      </DialogBody>
      <div className="builtin-track">
        <MusicCover name={track.name} />
        <p className="cut">
          <b>{track.name}</b>
          <span className="small quiet">
            {track.title} · {track.author}
          </span>
        </p>
        <MusicPlayer
          key={track.id}
          src={track.src}
          label={`试听${track.name}`}
          volume={state.bgmVolume}
          active={!preparing}
          onError={() => setError('音乐无法播放，请重新选择或重试')}
        />
      </div>
      <p className="small quiet">10 首免费配乐 · CC0 1.0 · 可用于商业视频。作者及许可说明随客户端提供。</p>
      <DialogFooter>
        {error && <Failure className="music-failure" title={error} />}
        {reason && <p className="note">{reason}</p>}
        <Button disabled={!userId || generating} busy={preparing} onClick={() => void choose(track)}>
          {preparing ? '正在准备音乐…' : '使用音乐'}
        </Button>
      </DialogFooter>
    </>
  )
}
