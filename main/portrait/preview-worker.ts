/*
 * Sends preview requests to a long-lived script process and turns its JSON lines into the result
 * of a promise. One request can be pending at a time; its reply, a reset or the end of the process
 * settles it. The process survives a finished or refused request, and is ended and forgotten after
 * a reset or an unreadable reply, so that the next request starts a new one. Comparing a child
 * with the current worker keeps late events of an old process away from a newer request.
 */
import type { ChildProcess } from 'node:child_process'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import { endGroup, readJsonLines, startGroup } from '#platform/node/index.ts'

const COMPLAINT_TAIL = 4096
const SHOWN_COMPLAINT = 300

export type PreviewMode = 'preview' | 'clip'
type OnProgress = (progress: PlainRecord) => void
type Pending = {
  resolve(receipt: PlainRecord): void
  reject(error: Error): void
  onProgress: OnProgress
  /**
   * Whether the process was already there when the request came; it is added to the receipt.
   */
  warm: boolean
}

/** Keeps one process of the portrait scripts warm between requests: starting it takes longer than a preview. */
export function createPreviewWorker({ python, cli, env }: { python: string; cli: string; env: NodeJS.ProcessEnv }) {
  let worker: ChildProcess | undefined
  let pending: Pending | undefined
  /** The tail of the worker's error output since the last request. */
  let complaints = ''

  // Clears the request before rejecting it, so that it is settled once. Without a pending request
  // nothing happens.
  function fail(error: Error) {
    const { reject } = pending ?? {}
    pending = undefined
    reject?.(error)
  }

  function reset(reason = '预览已取消') {
    fail(new Error(reason))
    const stopped = worker
    // Forgotten before it is ended, so that its close event isn't taken for an unexpected exit.
    worker = undefined
    if (stopped) endGroup(stopped)
  }

  function hear(reply: unknown) {
    if (!isRecord(reply) || !pending) return
    const { event, ...rest } = reply
    if (event === 'progress') pending.onProgress(reply)
    // The script has refused this request but still runs, so the worker is kept for the next one.
    if (event === 'error') fail(new Error(String(reply.message ?? '') || '预览失败'))
    if (event !== 'done') return
    const { resolve, warm } = pending
    pending = undefined
    resolve({ ...rest, warm_worker: warm })
  }

  function end(child: ChildProcess, reason: string) {
    // A process that was stopped on purpose is no longer the worker, and its end needs no report.
    if (worker !== child) return
    worker = undefined
    fail(new Error(reason))
  }

  function start(): ChildProcess {
    const child = startGroup(python, ['-u', cli, 'serve'], { env, stdio: ['pipe', 'pipe', 'pipe'] })
    // Ignores events of a stopped worker: they don't belong to a newer request.
    const heard =
      <Values extends unknown[]>(listener: (...values: Values) => void) =>
      (...values: Values) =>
        void (worker === child && listener(...values))

    child.stderr?.setEncoding('utf8').on(
      'data',
      heard((part: string) => {
        complaints = (complaints + part).slice(-COMPLAINT_TAIL)
      }),
    )
    if (child.stdout)
      readJsonLines(child.stdout, {
        value: heard(hear),
        invalid: heard(() => reset('无效预览回执')),
        tooLong: heard(() => reset('预览回执过大')),
      })
    child.once('error', error => end(child, `无法启动本地预览进程：${error.message}`))
    child.once('close', (code, signal) => {
      // Shows the last line alone, cut to its final 300 characters: 'first\nout of memory\n' gives
      // 'out of memory'. On close the error output has been read to its end.
      const last = complaints.trimEnd().split('\n').at(-1)?.trim().slice(-SHOWN_COMPLAINT)
      const cause = signal ? `信号 ${signal}` : `退出码 ${code}`
      end(child, `本地预览进程意外退出（${cause}）${last ? `：${last}` : ''}`)
    })
    // Failed writes are reported by their own callbacks.
    child.stdin?.on('error', () => {})
    return child
  }

  return {
    /** Processes one request file; fails while another one is being processed. */
    run(mode: PreviewMode, request: string, onProgress: OnProgress): Promise<PlainRecord> {
      if (pending) throw new Error('请等待当前预览结束')
      // Must be read before the next line, which would make each request look warm.
      const warm = worker !== undefined
      worker ??= start()
      complaints = ''
      const child = worker
      const done = new Promise<PlainRecord>((resolve, reject) => {
        pending = { resolve, reject, onProgress, warm }
      })
      // The promise has already run its function, so this is the present request. The write
      // callback uses it to recognise whether its failure still matters.
      const asked = pending
      child.stdin?.write(`${JSON.stringify({ mode, request })}\n`, error => {
        if (error && worker === child && pending === asked) reset(messageOf(error))
      })
      return done
    },
    reset: () => reset(),
  }
}
