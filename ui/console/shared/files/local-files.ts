import { useEffect, useRef, useState } from 'react'
import { shownFileName } from '#common/file-names.ts'
import type { OutcomeRule } from '../requests/request.ts'
import { type Settled, usePendingRequest } from '../requests/use-pending-request.ts'

/** Reads a file as base64 for a request body. */
export const base64Of = (file: Blob, failure: string): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ''))
    reader.onerror = () => reject(new Error(failure))
    reader.readAsDataURL(file)
  })

/** Resolves after the next paint: reading a large file blocks rendering for a while. */
export const afterPaint = (): Promise<void> =>
  new Promise(resolve => {
    requestAnimationFrame(() => setTimeout(resolve))
    // A hidden window doesn't paint, so its animation frames never come.
    setTimeout(resolve, 100)
  })

/** An object URL for `content`, which is revoked when the component is unmounted. */
export function useObjectUrl(content: Blob | null | undefined): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!content) return setUrl(undefined)
    const own = URL.createObjectURL(content)
    setUrl(own)
    return () => URL.revokeObjectURL(own)
  }, [content])
  return content ? url : undefined
}

/** Long enough for the browser to have started the download. */
const TAKEN_MS = 40_000

/** Downloads bytes that the page holds as a file. */
export function handOver(bytes: Uint8Array<ArrayBuffer>, name: string) {
  const href = URL.createObjectURL(new Blob([bytes], { type: 'application/octet-stream' }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(href), TAKEN_MS)
}

/** Why a picture can't be used, with `most` as the limit in MB; empty if it can. */
export function pictureTrouble({ name, size }: Pick<File, 'name' | 'size'>, most: number, takesGif = false): string {
  const fits = (takesGif ? /\.(png|jpe?g|gif)$/i : /\.(png|jpe?g)$/i).test(name)
  return fits && size > 0 && size <= most * 1_048_576 ? '' : `支持JPG、PNG${takesGif ? '、GIF' : ''}格式，最大${most}MB`
}

const LONGEST_NAME = 160

/** The name under which a file is uploaded: the cloud refuses longer ones, and tells the file's type by the ending. */
export function uploadName(file: Pick<File, 'name'>): string {
  const name = shownFileName(file.name)
  const ending = name.slice(name.lastIndexOf('.'))
  return name.length > LONGEST_NAME ? name.slice(0, LONGEST_NAME - ending.length) + ending : name
}

type KeyedUploadOptions<Fields, Answer> = {
  rule: OutcomeRule
  /** The error message if the file can't be read from the disk. */
  unreadable: string
  send(body: Fields & { content_base64: string }, key: string): Promise<Answer>
  /** Returns what was stored under an idempotency key; null if nothing was, and the user has to start again. */
  find(key: string): Promise<Answer | null>
}

/**
 * Uploads a file once: it is read and sent under an idempotency key, and after a lost answer the outcome is queried by
 * that key. A file that can't be read was never sent, so no outcome is unclear.
 */
export function useKeyedUpload<Fields extends object, Answer>(options: KeyedUploadOptions<Fields, Answer>) {
  const content = useRef('')
  const running = useRef(false)
  const [reading, setReading] = useState(false)
  const { rule, unreadable, send, find } = options
  const request = usePendingRequest<Fields, Answer>({
    rule,
    // The bytes are kept out of the pending request's body, which is serialised once more.
    send: (fields, key) => send({ ...fields, content_base64: content.current }, key),
    find,
  })

  async function upload(file: Blob, fields: Fields): Promise<Settled<Answer>> {
    // A second click while the file is still being read would upload it twice.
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
