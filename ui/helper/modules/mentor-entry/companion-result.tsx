/*
 * Shows a calendar tool's call as a card: a spinner until there is a result, then either the error
 * text or the topics found. `CompanionResult` picks the state, and `Topics` lists the rows and
 * opens the calendar through the desktop's bridge. Its busy and failure states concern that
 * opening, not the call itself.
 */
import { useState } from 'react'
import { messageOf, withoutTransportPrefix } from '#common/failure.ts'
import type { DesktopGlobals, ToolViewProps } from '../../chat/contract.ts'
import { Button, Spinner } from '../../chat/primitives.ts'
import { contentOf, type Result, resultOf } from './result.ts'

const MOST_ROWS = 3
const MOST_TROUBLE = 500

function Topics({ result }: { result: Result }) {
  const { title, batchId, rows, count } = result
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  // The first row, used as a target just when `count` is 1.
  const [only] = rows

  async function open() {
    const { morviaCompanion } = globalThis as DesktopGlobals
    // In a plain browser the bridge is missing, so the click ends with a hint.
    if (!morviaCompanion) return setFailure('请在桌面客户端打开内容日历')
    // After a failure the next click opens the calendar without the topic, which may have been deleted.
    const topic = count === 1 && only?.id && !failure ? { topicId: only.id } : {}
    // A batch takes precedence over a single topic; with neither, the calendar opens without a
    // selection.
    const place = batchId ? { batchId } : topic
    // Once a later attempt succeeds, the failure stays cleared and the topic is passed again on
    // the click after it.
    setFailure('')
    setBusy(true)
    await morviaCompanion
      .open({ view: 'calendar', ...place })
      .catch(error => setFailure(withoutTransportPrefix(messageOf(error))))
    // Also reached when opening was rejected, as the `catch` above turns that into a message.
    setBusy(false)
  }

  // With five rows and a count of 5, three are listed and the line below reads '另有 2 条'. Without
  // rows, '已同步' replaces the number.
  return (
    <>
      <header className="beside">
        <b>{title}</b>
        <span className="quiet push">{rows.length ? `${count} 条` : '已同步'}</span>
      </header>
      {rows.length > 0 && (
        <ul>
          {rows.slice(0, MOST_ROWS).map((row, at) => (
            <li key={row.id ?? at}>
              <span className="quiet">{batchId ? '候选' : row.date}</span>
              <span className="cut" title={row.title}>
                {row.title}
              </span>
            </li>
          ))}
        </ul>
      )}
      {count > MOST_ROWS && <p className="small quiet">另有 {count - MOST_ROWS} 条</p>}
      {failure && (
        <p className="trouble" role="alert">
          {failure}
        </p>
      )}
      <div className="beside">
        <Button variant={batchId ? 'default' : 'outline'} busy={busy} onClick={open}>
          {batchId ? '选择并排期' : '打开内容日历'}
        </Button>
      </div>
    </>
  )
}

/** The result of a call to the calendar's tool, with a button that opens the calendar. */
export function CompanionResult(props: ToolViewProps) {
  const { phase, block, inspect } = props
  // Live blocks carry no `isError`, so the kind is checked first.
  const isError = block.kind === 'settled' && block.isError
  return (
    <section className="card companion-result" aria-label="导师陪跑成果">
      {phase !== 'result' && (
        <p className="beside quiet">
          <Spinner />
          正在整理陪跑内容…
        </p>
      )}
      {phase === 'result' && isError && (
        <>
          <b>陪跑操作未完成</b>
          <p className="trouble">{contentOf(props).slice(0, MOST_TROUBLE) || '请查看调用详情'}</p>
        </>
      )}
      {phase === 'result' && !isError && <Topics result={resultOf(props)} />}
      {inspect && (
        <div>
          <Button size="sm" onClick={inspect}>
            查看调用详情
          </Button>
        </div>
      )}
    </section>
  )
}
