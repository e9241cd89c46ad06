import { useRef, useState } from 'react'
import type { OutcomeRule } from '../requests/outcome-rules.ts'
import { type Settled, usePendingRequest } from '../requests/use-pending-request.ts'
import { afterPaint, base64Of } from './read-file.ts'

export type KeyedUploadOptions<Fields, Answer> = {
  rule: OutcomeRule
  /** Said when the file can't be read from the disk. */
  unreadable: string
  send(body: Fields & { content_base64: string }, key: string): Promise<Answer>
  /** Reads what was stored under a key; null when nothing was, and the user has to start again. */
  find(key: string): Promise<Answer | null>
}

/**
 * A file that goes to the cloud once: read whole, sent under a key, and asked for by that key when its answer was lost.
 * A file that can't be read was never sent, so nothing stays open.
 */
export function useKeyedUpload<Fields extends object, Answer>(options: KeyedUploadOptions<Fields, Answer>) {
  const content = useRef('')
  const running = useRef(false)
  const [reading, setReading] = useState(false)
  const { rule, unreadable, send, find } = options
  const request = usePendingRequest<Fields, Answer>({
    rule,
    // The bytes stay out of the frozen body, which is written as text once more.
    send: (fields, key) => send({ ...fields, content_base64: content.current }, key),
    find,
  })

  async function upload(file: Blob, fields: Fields): Promise<Settled<Answer>> {
    // A second press while the file is still being read would send it twice.
    if (running.current) return { state: 'changed' }
    running.current = true
    setReading(true)
    try {
      await afterPaint()
      content.current = await base64Of(file, unreadable)
      return await request.send(fields)
    } catch (error) {
      return { state: 'refused', message: error instanceof Error ? error.message : unreadable, status: 0 }
    } finally {
      content.current = ''
      running.current = false
      setReading(false)
    }
  }
  return { busy: reading || request.busy, unclear: request.unclear, upload, query: request.query }
}
