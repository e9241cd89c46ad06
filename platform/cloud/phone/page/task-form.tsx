import { type FormEvent, useCallback, useRef, useState } from 'react'
import { messageOf, statusOf } from '#common/failure.ts'
import type { LaunchReceipt, Persona } from '#common/phone/calls.ts'
import { newKey, offlineSentence, type Task, wasRefused } from '../client.ts'
import { client, storedFor, usePolling } from './client.ts'

/** A task without a final outcome. It is stored with its key before it is sent, so that a retry uses the same key. */
type Unsettled = Task & { unclear: boolean }

/** The number of "unknown task" answers to ignore: the computer may still be preparing the task. */
const UNKNOWN_TIMES = 3
const ASK_MS = 3000

export const personaNames: Record<Persona, string> = { helper: '生意帮手', corvane: '生意参谋' }

/** The form that sends a task to the helper, exactly once. */
export function TaskForm({ owner, online }: { owner: string; online: boolean }) {
  const [kept] = useState(() => storedFor<Unsettled>(owner, 'task'))
  const [known] = useState(kept.read)
  const [persona, setPersona] = useState<Persona>(known?.persona ?? 'helper')
  const [text, setText] = useState(known?.text ?? '')
  const [unclear, setUnclear] = useState(known?.unclear ?? false)
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  /** The path of the task's conversation, if it arrived. */
  const [place, setPlace] = useState<string | null>(null)
  const unknown = useRef(0)

  const keep = useCallback(
    (task: Task | null, isUnclear: boolean) => {
      if (task) kept.write({ ...task, unclear: isUnclear })
      else kept.forget()
      setUnclear(isUnclear)
      setPlace(null)
      unknown.current = 0
    },
    [kept],
  )

  const take = useCallback(
    ({ status, path, message }: LaunchReceipt) => {
      if (status === 'unknown') return setPlace(path)
      keep(null, false)
      if (status === 'failed') return setFailure(message ?? '请求未发送，请调整后重试')
      setText('')
      if (path) location.assign(path)
    },
    [keep],
  )

  const ask = useCallback(
    async (signal: AbortSignal) => {
      const task = kept.read()
      if (!task) return
      try {
        const receipt = await client.status(task.key)
        // The user may have stopped polling and be typing another task.
        if (signal.aborted) return
        setFailure('')
        take(receipt)
      } catch (error) {
        if (signal.aborted) return
        // Without an answer the next poll follows soon.
        if (statusOf(error) !== 404) return setFailure(statusOf(error) ? messageOf(error) : '')
        if (++unknown.current < UNKNOWN_TIMES) return
        // A retry keeps the key, so the computer recognises the task if it did arrive.
        keep(task, false)
        setFailure('电脑没有收到这个任务，可以重新发送')
      }
    },
    [kept, keep, take],
  )
  // Polling is safe; sending again is left to the user.
  usePolling(ask, ASK_MS, unclear)

  async function send(event: FormEvent) {
    event.preventDefault()
    const earlier = kept.read()
    const isSame = earlier?.text === text && earlier.persona === persona
    const task: Task = { key: isSame ? earlier.key : newKey(), persona, text }
    // If the page is closed now, it polls the outcome when it is opened again.
    kept.write({ ...task, unclear: true })
    setBusy(true)
    setFailure('')
    try {
      const receipt = await client.launch(task)
      keep(task, receipt.status === 'unknown')
      take(receipt)
    } catch (error) {
      keep(task, !wasRefused(error))
      if (wasRefused(error)) setFailure(messageOf(error))
    }
    setBusy(false)
  }

  return (
    <form className="sheet stack" onSubmit={send}>
      <fieldset className="segments" disabled={busy || unclear} aria-label="交给谁">
        {Object.entries(personaNames).map(([id, name]) => (
          <button key={id} type="button" aria-pressed={persona === id} onClick={() => setPersona(id as Persona)}>
            {name}
          </button>
        ))}
      </fieldset>
      <textarea
        className="input"
        rows={4}
        value={text}
        readOnly={busy || unclear}
        placeholder="想让电脑做什么？"
        aria-label="任务"
        onChange={event => setText(event.target.value)}
      />
      {unclear && (
        <p role="status" className="beside">
          <span className="spinner" />
          结果待确认，正在向电脑查询…
        </p>
      )}
      {failure && !(online && failure === offlineSentence) && <p className="trouble">{failure}</p>}
      {unclear ? (
        <>
          {place && (
            <a className="button" href={place}>
              打开对话查看
            </a>
          )}
          <button type="button" className="button outline" onClick={() => keep(kept.read(), false)}>
            不再查询
          </button>
        </>
      ) : (
        <button type="submit" className="button lg" disabled={busy || !text.trim()} aria-busy={busy}>
          {busy ? '正在交给电脑' : '发送'}
        </button>
      )}
    </form>
  )
}
