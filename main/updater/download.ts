/*
 * Fetches an installer of known size and hash in up to three attempts and gives out its path only
 * after verification. The bytes collect in a `.part` file, whose size tells the next attempt, or a
 * later call, where to resume. `startOf` decides whether an answer fits that offset, `transfer`
 * appends and verifies, and `download` renames the result and sorts the failures. Calls for the
 * same artifact share the partial file and must not overlap.
 */
import { lstat, open, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { ifExists, privateFolder, retryWhileLocked } from '#platform/node/index.ts'
import { publishedBytes } from '../releases.ts'
import { type ReleaseArtifact, verified } from './manifest.ts'

const ATTEMPTS = 3
/**
 * The longest silence before the answer or between two chunks, not a limit for the whole download.
 */
const IDLE_MS = 60_000
const DISK_FULL = ['ENOSPC', 'EDQUOT']
const WRONG_CONTENT = '更新文件校验失败'

type Progress = (done: number, total: number) => void
type Transfer = { artifact: ReleaseArtifact; partial: string; progress: Progress; fetcher: typeof fetch }

/**
 * Downloads the signed installer into `directory` and returns its path. Interrupted downloads are resumed, also by
 * later calls; a complete installer isn't downloaded again.
 */
export async function download(
  artifact: ReleaseArtifact,
  directory: string,
  progress: Progress,
  fetcher: typeof fetch,
): Promise<string> {
  await privateFolder(directory)
  const target = join(directory, artifact.file)
  if (await verified(target, artifact)) {
    progress(artifact.bytes, artifact.bytes)
    return target
  }
  // Whatever stands here failed verification; even a folder of that name is removed, as it would
  // block the rename.
  await rm(target, { recursive: true, force: true })
  const partial = `${target}.part`
  for (let attempt = 1; ; attempt++) {
    // `lstat` doesn't follow links, so a link is refused here instead of having its destination
    // written to. The size is read anew for each attempt, and a refusal lies outside the `try`, so
    // it isn't retried.
    const found = await ifExists(lstat(partial))
    if (found && !found.isFile()) throw new Error('更新缓存位置无效')
    try {
      await transfer({ artifact, partial, progress, fetcher }, found?.size ?? 0)
      await retryWhileLocked(() => rename(partial, target))
      return target
    } catch (error) {
      // A full disk isn't retried, nor reported as a network failure.
      if (DISK_FULL.includes(codeOf(error) ?? '')) throw error
      if (attempt < ATTEMPTS) continue
      const wrong = error instanceof Error && error.message === WRONG_CONTENT
      throw new Error(wrong ? WRONG_CONTENT : '下载中断，请检查网络后重试')
    }
  }
}

/** One attempt: resumes after the last received byte and verifies the complete file. */
async function transfer({ artifact, partial, progress, fetcher }: Transfer, present: number): Promise<void> {
  const { url, bytes } = artifact
  let offset = present
  // A file of full length leaves no range to ask for, so it is dropped and fetched from the start.
  if (offset >= bytes) {
    await rm(partial)
    offset = 0
  }
  const request = new AbortController()
  const armIdle = () => setTimeout(() => request.abort(new Error('更新下载长时间无进展')), IDLE_MS)
  let idle = armIdle()
  try {
    const response = await fetcher(url, {
      redirect: 'error',
      credentials: 'omit',
      headers: { ...publishedBytes, ...(offset > 0 && { Range: `bytes=${offset}-` }) },
      signal: request.signal,
    })
    offset = startOf(response, offset, bytes)
    // A server that ignores the range answers 200, which sets the offset to 0 and so empties the
    // file; appending a whole body to old bytes would spoil it.
    const file = await open(partial, offset > 0 ? 'a' : 'w', 0o600)
    try {
      progress(offset, bytes)
      for await (const chunk of response.body as unknown as AsyncIterable<Uint8Array>) {
        clearTimeout(idle)
        idle = armIdle()
        offset += chunk.length
        // Checked before writing, so the partial file never grows beyond the signed size.
        if (offset > bytes) throw new Error('更新文件大小不符')
        await file.appendFile(chunk)
        progress(offset, bytes)
      }
      await file.sync()
    } finally {
      await file.close()
    }
  } finally {
    clearTimeout(idle)
    // Cancels an answer that wasn't read to its end.
    request.abort()
  }
  if (await verified(partial, artifact)) return
  await rm(partial)
  throw new Error(WRONG_CONTENT)
}

/** The offset at which the answer starts; fails when it doesn't continue the partial file. */
function startOf({ ok, status, body, headers }: Response, offset: number, bytes: number): number {
  if (!ok || !body || (status !== 200 && status !== 206)) throw new Error('更新下载暂不可用')
  if ((headers.get('Content-Encoding') ?? 'identity') !== 'identity') throw new Error('更新下载编码无效')
  // With 4 of 10 bytes present, only "bytes 4-9/10" is accepted, and the length checked below must
  // then be 6.
  if (status === 206 && headers.get('Content-Range') !== `bytes ${offset}-${bytes - 1}/${bytes}`)
    throw new Error('更新续传响应无效')
  const start = status === 200 ? 0 : offset
  const length = headers.get('Content-Length')
  if (length !== null && Number(length) !== bytes - start) throw new Error('更新文件大小不符')
  return start
}
