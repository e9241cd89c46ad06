/*
 * Splits a multipart upload into text fields and files while it streams in, hashing and measuring
 * each file as it is written to disk. `readUpTo` keeps the bytes not yet consumed, and its methods
 * all advance that one buffer, so they must be called strictly in turn: boundary, two bytes, head,
 * content. `readForm` sets this order and removes the files it has collected if any step fails.
 */
import { createHash, randomUUID } from 'node:crypto'
import { open, rm } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { refusal } from './route.ts'

export type FormFile = { path: string; size: number; sha256: string }
export type Form = { fields: Record<string, string>; files: Record<string, FormFile> }

const MAX_HEAD = 8 * 1024
const MAX_FIELD = 64 * 1024
const HEAD_END = Buffer.from('\r\n\r\n')

const malformed = () => refusal(400, '上传内容不完整，请重试')

/** Reads a body up to given marks, with one piece of it in memory at a time. */
function readUpTo(request: IncomingMessage) {
  // Ending the iteration early must not destroy the request, as its socket is still needed to
  // answer a refusal.
  const source = request.iterator({ destroyOnReturn: false })
  let held = Buffer.alloc(0)
  async function more() {
    const next = await source.next()
    if (next.done) throw malformed()
    held = Buffer.concat([held, next.value])
  }
  return {
    async *pieces(mark: Buffer): AsyncGenerator<Buffer> {
      for (;;) {
        const at = held.indexOf(mark)
        // Without a match the last `mark.length - 1` bytes are held back, since they may be the
        // start of a mark split between chunks. With a mark of 4 bytes and 10 held, 7 are passed
        // on and 3 wait for more.
        const end = at < 0 ? Math.max(0, held.length - mark.length + 1) : at
        if (end > 0) yield held.subarray(0, end)
        held = held.subarray(at < 0 ? end : end + mark.length)
        if (at >= 0) return
        await more()
      }
    },
    async two(): Promise<string> {
      while (held.length < 2) await more()
      const text = held.toString('latin1', 0, 2)
      held = held.subarray(2)
      return text
    },
    async text(mark: Buffer, most: number): Promise<string> {
      const found: Buffer[] = []
      let size = 0
      for await (const piece of this.pieces(mark)) {
        size += piece.length
        if (size > most) throw malformed()
        found.push(piece)
      }
      return Buffer.concat(found).toString('utf8')
    },
    close: () => source.return?.(),
  }
}

/** Reads a multipart form and writes its files into `folder` while they arrive. A failure leaves nothing there. */
export async function readForm(request: IncomingMessage, folder: string, maxFileBytes: number): Promise<Form> {
  const boundary = /^multipart\/form-data;.*boundary="?([^";]+)"?/i.exec(request.headers['content-type'] ?? '')?.[1]
  if (!boundary) throw malformed()
  const form: Form = { fields: {}, files: {} }
  const body = readUpTo(request)
  // The line break before a boundary belongs to the delimiter, so it never ends up in a field or
  // file.
  const end = Buffer.from(`\r\n--${boundary}`)

  async function receive(): Promise<FormFile> {
    const path = join(folder, randomUUID())
    const hash = createHash('sha256')
    const file = await open(path, 'wx')
    let size = 0
    try {
      for await (const piece of body.pieces(end)) {
        size += piece.length
        // Checked before the write, so the file on disk never grows beyond the limit.
        if (size > maxFileBytes) throw refusal(413, '文件过大，请压缩后重试')
        hash.update(piece)
        await file.writeFile(piece)
      }
      return { path, size, sha256: hash.digest('hex') }
    } catch (error) {
      // The path enters `form.files` only once `receive` returns, so `deleteFiles` couldn't find
      // this partial file.
      await rm(path, { force: true })
      throw error
    } finally {
      await file.close()
    }
  }

  try {
    // The first boundary may open the body with no line break before it, hence the mark without
    // its first two bytes. Text ahead of it is dropped.
    await body.text(end.subarray(2), MAX_HEAD)
    // `--` after a boundary closes the form; otherwise these two bytes are the line break before
    // the next part's head.
    while ((await body.two()) !== '--') {
      const head = await body.text(HEAD_END, MAX_HEAD)
      const name = /;\s*name="([^"]*)"/i.exec(head)?.[1]
      if (name === undefined) throw malformed()
      if (/;\s*filename="/i.test(head)) form.files[name] = await receive()
      else form.fields[name] = await body.text(end, MAX_FIELD)
    }
    return form
  } catch (error) {
    await deleteFiles(form)
    throw error
  } finally {
    await body.close()
  }
}

/** Removes the uploaded files that no route has moved away. */
export async function deleteFiles({ files }: Form) {
  // `force` lets paths pass that no longer exist because a route has moved the file.
  for (const { path } of Object.values(files)) await rm(path, { force: true })
}
