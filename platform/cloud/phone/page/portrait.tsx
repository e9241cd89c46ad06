/*
 * Takes the user from a chosen video and style through a preview to an order, and follows that
 * order to its end. A choice clears the preview and the last result, and a preview reveals the
 * start button. Starting stores a new key before the order is sent, and the polling looks the
 * order up by that key. As the key outlives the page, an order left open is found again on the
 * next visit.
 */
import { useCallback, useEffect, useState } from 'react'
import { portraitBeautySchema } from '#common/creation/portrait.ts'
import { statusOf } from '#common/failure.ts'
import type { PortraitTask } from '#common/phone/calls.ts'
import { newKey, type PhoneVideo, wasRefused } from '../client.ts'
import { client, storedFor, useAction, usePolling } from './client.ts'

const { defaults, presets, groups } = portraitBeautySchema
type Preset = keyof typeof presets
/**
 * The styles come from the first control of the first group, limited to values that are also keys
 * of the presets, as the chosen value is used to look one up. Without such a control the list is
 * empty.
 */
const looks = groups[0]?.controls[0]?.options?.filter(([value]) => value in presets) ?? []
const FOLLOW_MS = 2000
type Frames = { original: string; after: string }
/** After a restart the computer has forgotten its tasks, some of which may have been finished. */
const lostTask: PortraitTask = {
  id: '',
  status: 'failed',
  error: '电脑上没有这次美化的记录。请先看看上面有没有新视频，再决定是否重新开始',
}

/** Has the computer beautify people in one of the account's videos. */
export function Portrait({ owner, online, shown }: { owner: string; online: boolean; shown: boolean }) {
  /** The stored idempotency key of the last order. */
  const [order] = useState(() => storedFor<string>(owner, 'portrait'))
  const [videos, setVideos] = useState<PhoneVideo[] | null>(null)
  const [chosen, setChosen] = useState<string | null>(null)
  const [preset, setPreset] = useState<Preset>('natural')
  // Cleared by each choice of video or style and after a success. While it is null the start
  // button isn't shown.
  const [frames, setFrames] = useState<Frames | null>(null)
  const [task, setTask] = useState<PortraitTask | null>(null)
  /** Whether the order's outcome is still unknown. */
  const [unclear, setUnclear] = useState(() => order.read() !== null)
  // Shared by loading, previewing, ordering and cancelling: while one of them is pending, a call
  // to another returns without doing anything.
  const { busy, failure, run } = useAction()
  // Later spreads win, so the preset's values replace the defaults and the rest of the defaults
  // stay. Preview and order both send this object.
  const config = { ...defaults, ...presets[preset], preset }
  const running = task?.status === 'running'

  const load = useCallback(
    () => client.ask('GET', '/~phone/videos').then(value => setVideos(value as PhoneVideo[])),
    [],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows what is shown, not the function
  useEffect(() => {
    // A change of the task's status also reloads the list, so that a finished video can appear
    // without leaving the view.
    if (shown) void run(load)
  }, [shown, task?.status])

  /** Polls the last order by its key, also after a lost answer. */
  const follow = useCallback(async () => {
    // Remembered for the comparison after the request. Without a key nothing is asked, and the
    // task and the unclear mark are cleared.
    const key = order.read()
    let now: PortraitTask | null = null
    try {
      if (key) now = (await client.lookUp(key)) as PortraitTask
    } catch (error) {
      // Other errors say nothing about the order, so the key stays and the next poll asks again. A
      // 404 settles it as lost.
      if (statusOf(error) !== 404) return
      now = lostTask
    }
    // A newer order may have replaced the key while this poll was running.
    if (order.read() !== key) return
    // Whatever isn't running is settled, so its key is no longer needed.
    if (now?.status !== 'running') order.forget()
    // The next order needs a new preview.
    if (now?.status === 'succeeded') setFrames(null)
    setTask(now)
    setUnclear(false)
  }, [order])
  // With a stored key, a visit starts as unclear and polls. An answer of "running" clears that
  // mark but keeps the polling on; "succeeded" then makes both conditions false and ends it.
  usePolling(follow, FOLLOW_MS, online && (running || unclear))

  const preview = () =>
    run(async () => {
      // The preview takes a source id, not the video's own id, so this call has to come first.
      const source = (await client.call('portrait.current', { assetId: chosen })) as { id: string }
      setFrames((await client.call('portrait.preview', { sourceId: source.id, config, seconds: 1 })) as Frames)
    })
  const prepare = () =>
    run(async () => {
      const key = newKey()
      // Stored before sending, so that the order can be looked up even if the page closes before
      // the answer arrives.
      order.write(key)
      try {
        setTask((await client.call('portrait.prepare', { assetId: chosen, config }, key)) as PortraitTask)
      } catch (error) {
        // The order may have arrived: ordering again would make a second video.
        if (!wasRefused(error)) return setUnclear(true)
        // A refused order leaves nothing to follow. Throwing the error again lets the action show
        // its message.
        order.forget()
        throw error
      }
    })
  const cancel = () =>
    run(async () => setTask((await client.call('portrait.cancel', { id: task?.id })) as PortraitTask))

  // Returns a click handler, so calling it during rendering changes nothing yet. Both groups of
  // buttons are disabled while a task runs, so a running task isn't cleared here.
  const choose = (change: () => void) => () => {
    change()
    setFrames(null)
    setTask(null)
  }

  // Starting is disabled while an outcome is unclear, because a new order would overwrite the key
  // by which the earlier one is found.
  return (
    <section className="sheet stack">
      <h2>选择视频</h2>
      {videos?.length === 0 && <p className="quiet">还没有视频。在电脑上传后，就能在这里选择。</p>}
      <div className="videos">
        {videos?.map(({ id, name, still }) => (
          <button
            key={id}
            type="button"
            className="choice"
            aria-pressed={chosen === id}
            disabled={running}
            onClick={choose(() => setChosen(id))}
          >
            <span className="picture">{still && <img src={still} alt="" loading="lazy" />}</span>
            <span className="cut">{name}</span>
          </button>
        ))}
      </div>
      <fieldset className="segments" disabled={running} aria-label="风格">
        {looks.map(([value, label]) => (
          <button
            key={value}
            type="button"
            aria-pressed={preset === value}
            onClick={choose(() => setPreset(value as Preset))}
          >
            {label}
          </button>
        ))}
      </fieldset>
      {frames && (
        <div className="compare">
          {(['original', 'after'] as const).map(which => (
            <figure key={which}>
              <img src={frames[which]} alt="" />
              <figcaption>{which === 'original' ? '美化前' : '美化后'}</figcaption>
            </figure>
          ))}
        </div>
      )}
      {failure && <p className="trouble">{failure}</p>}
      {running ? (
        <>
          {/* Above the start button's place, so that a double tap there doesn't cancel at once. */}
          <div className="beside">
            <p role="status">电脑正在美化视频…</p>
            <button type="button" className="button outline push" disabled={busy} onClick={() => void cancel()}>
              取消
            </button>
          </div>
          <progress className="progress" />
        </>
      ) : (
        <>
          {unclear && <p role="status">结果待确认，正在向电脑查询…</p>}
          {task?.status === 'succeeded' && <p role="status">美化完成，新视频已在素材里。</p>}
          {task?.status === 'failed' && <p className="trouble">{task.error}</p>}
          <button
            type="button"
            className={`button ${frames ? 'outline' : ''}`}
            disabled={!online || !chosen || busy}
            aria-busy={busy}
            onClick={() => void preview()}
          >
            查看效果
          </button>
          {frames && (
            <button
              type="button"
              className="button lg"
              disabled={busy || unclear || !online}
              onClick={() => void prepare()}
            >
              开始美化
            </button>
          )}
        </>
      )}
    </section>
  )
}
