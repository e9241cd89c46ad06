import { randomUUID } from 'node:crypto'
import type { UploadRequest } from '#common/bridge/records.ts'
import { isRecord } from '#common/checks.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { cloudError, isCloudError } from '#common/cloud/exchange.ts'
import type { UploadPath } from '#common/cloud/unlisted.ts'
import type { Exchange, ExpectedSession } from './exchange.ts'
import {
  createMultipartFiles,
  createMultipartUpload,
  type MultipartForm,
  memorySource,
  TOTAL_UPLOAD_MS,
  UPLOAD_RETRY_MESSAGE,
} from './multipart.ts'
import type { createPairFiles, PairFiles } from './pair-files.ts'
import { checkUpload } from './upload-request.ts'

const ATTEMPTS = 3
const LOOK_UP_MS = 30_000

type Delivery = {
  path: UploadPath
  /** Where the cloud tells what became of a key. */
  lookUp: (key: string) => CloudPath<'GET'>
  form(totalMs: number): MultipartForm
  /** What an answer to the upload settles; undefined while its fate is unclear. */
  settled(answer: unknown): unknown
  /** The same for an answer to the look-up. */
  found(answer: unknown): unknown
  /** The sentence for an upload whose fate stays unclear. */
  unclear: string
}

const isUnclear = (answer: unknown) => isCloudError(answer) && answer.cloudError.status >= 500

function foundAsset(answer: unknown): unknown {
  if (!isRecord(answer)) return undefined
  if (answer.id) return answer
  return answer.status === 'expired' ? cloudError(410, '原上传记录已清理，请重新选择素材') : undefined
}

function settledPair(answer: unknown): unknown {
  if (!isRecord(answer)) return undefined
  if (answer.status === 'succeeded') return answer
  return answer.status === 'failed' ? cloudError(409, '原双镜头上传记录未完成，请重新选择素材') : undefined
}

/** Turns files into cloud assets, each at most once: an unclear answer is looked up by its key before the next attempt. */
export function createUploads({
  exchange,
  session,
  pairFiles,
  clock,
  wait,
}: {
  exchange: Exchange
  /** Who is signed in now. */
  session: () => ExpectedSession
  pairFiles: Pick<ReturnType<typeof createPairFiles>, 'take' | 'release'>
  clock: () => number
  wait: (ms: number) => Promise<void>
}) {
  /** All attempts and look-ups belong to the account of the first one. */
  async function deliver(
    { path, lookUp, form, settled, found, unclear }: Delivery,
    key: string,
    owner: ExpectedSession = session(),
  ): Promise<unknown> {
    const deadline = clock() + TOTAL_UPLOAD_MS
    const inTime = () => clock() < deadline
    let last: unknown
    for (let attempt = 1; attempt <= ATTEMPTS && inTime(); attempt++) {
      const { headers, body, signal, close } = form(deadline - clock())
      try {
        const options = { method: 'POST', headers: { ...headers, 'Idempotency-Key': key }, body, limit: signal }
        last = await exchange(path, options, owner)
      } finally {
        close()
      }
      const outcome = settled(last) ?? found(await exchange(lookUp(key), { method: 'GET', limit: LOOK_UP_MS }, owner))
      if (outcome !== undefined) return outcome
      if (attempt < ATTEMPTS && inTime()) await wait(500 * attempt)
    }
    if (isCloudError(last) && isUnclear(last) && last.cloudError.status !== 503) return last
    return cloudError(503, inTime() ? unclear : UPLOAD_RETRY_MESSAGE)
  }

  const uploadPair = (name: string, [front, side]: PairFiles, key: string, owner?: ExpectedSession) =>
    deliver(
      {
        path: '/v1/avatar/pairs',
        lookUp: sent => `/v1/avatar/pairs/by-key/${sent}`,
        form: totalMs =>
          createMultipartFiles(
            { name },
            [
              { part: 'front_video', fileName: 'front.mp4', source: front },
              { part: 'side_video', fileName: 'side.mp4', source: side },
            ],
            { totalMs },
          ),
        settled: answer => settledPair(answer) ?? (isCloudError(answer) && !isUnclear(answer) ? answer : undefined),
        found: settledPair,
        unclear: '双镜头上传可能因网络等原因失败，请重新选择同一素材重试',
      },
      key,
      owner,
    )

  /** Answers the asset record, or an error envelope; fails when the request itself is refused. */
  return async function upload(input: UploadRequest): Promise<unknown> {
    const request = checkUpload(input)
    if (request.form === 'ticket') {
      const { files, owner } = pairFiles.take(request.ticket, request.session)
      try {
        return await uploadPair(request.name, files, request.key, owner)
      } finally {
        pairFiles.release(request.ticket)
      }
    }
    if (request.form === 'pair') {
      const { name, front, side, key } = request
      return uploadPair(name, [memorySource(front), memorySource(side)], key, request.session)
    }
    const { fields, bytes, key = randomUUID() } = request
    return deliver(
      {
        path: '/v1/assets',
        lookUp: sent => `/v1/assets/by-key/${sent}`,
        form: totalMs => createMultipartUpload(fields, bytes, { totalMs }),
        settled: answer => (isUnclear(answer) ? undefined : answer),
        found: foundAsset,
        unclear: '上传可能因网络等原因失败，请重新选择同一素材重试',
      },
      key,
      request.session,
    )
  }
}
