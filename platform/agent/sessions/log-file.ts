import { open, readFile } from 'node:fs/promises'
import type { LogEvent } from '#common/agent/events.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { syncName } from '#platform/node/index.ts'
import { RemoteError } from '../remote.ts'

const damaged = () =>
  new RemoteError('session/damaged', '这段对话的记录已损坏，无法打开。其它对话不受影响，可以新建对话继续。')

function readLines(text: string): LogEvent[] {
  const events: LogEvent[] = []
  for (const line of text.split('\n')) {
    if (!line) continue
    let event: unknown
    try {
      event = JSON.parse(line)
    } catch {
      throw damaged()
    }
    if (!isRecord(event) || typeof event.type !== 'string' || !isRecord(event.data)) throw damaged()
    if (event.seq !== events.length + 1) throw damaged()
    events.push(event as LogEvent)
  }
  return events
}

export type LogFile = {
  /** Queues events for the next write; those of one call reach the disk together. */
  add(events: readonly LogEvent[]): void
  /** Writes the queued events. Resolves when they are on the disk. */
  flush(): Promise<void>
  readonly bytes: number
}

/**
 * A session's append-only file of JSON lines. After a failed write, the next one truncates what it left and writes its
 * lines again, so that memory and disk agree in the end.
 */
function logFile(path: string, goodBytes: number, cut: boolean): LogFile {
  let bytes = goodBytes
  let torn = cut
  let waiting = ''
  let writing: Promise<void> | null = null

  async function write() {
    const text = waiting
    const file = await open(path, 'r+')
    try {
      if (torn) await file.truncate(bytes)
      torn = true
      const data = Buffer.from(text)
      for (let done = 0; done < data.length; )
        done += (await file.write(data, done, data.length - done, bytes + done)).bytesWritten
      await file.datasync()
      torn = false
      bytes += data.length
      waiting = waiting.slice(text.length)
    } finally {
      await file.close()
    }
  }

  return {
    add(events) {
      for (const event of events) waiting += `${JSON.stringify(event)}\n`
    },
    async flush() {
      while (waiting) {
        writing ??= write()
          .catch(cause => {
            throw new Failure('对话没能存到磁盘上。请腾出一些磁盘空间后重试，在那之前不要关闭程序', {
              code: 'session/not-saved',
              cause,
            })
          })
          .finally(() => {
            writing = null
          })
        await writing
      }
    },
    get bytes() {
      return bytes
    },
  }
}

/** Creates a log. An incomplete first line that a kill left there is overwritten. */
export async function createLogFile(path: string): Promise<LogFile> {
  const file = await open(path, 'a', 0o600)
  await file.close()
  await syncName(path)
  return logFile(path, 0, true)
}

/** Reads a log. A last line that a kill left incomplete is dropped; other damage fails and leaves the file as it is. */
export async function readLogFile(path: string): Promise<{ events: LogEvent[]; file: LogFile }> {
  const data = await readFile(path)
  const good = data.lastIndexOf(10) + 1
  // A log without a complete line was just being created. With zero bytes in it the disk has lost its content.
  if (good === 0 && data.includes(0)) throw damaged()
  return { events: readLines(data.toString('utf8', 0, good)), file: logFile(path, good, good < data.length) }
}
