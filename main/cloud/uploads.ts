/*
 * Checks an upload request, picks the endpoint for its form and hands a Delivery to the shared
 * loop in deliver. That loop sends the file, decides whether the answer is final and, if not, asks
 * by key what became of it before it sends again. One key, one account and one deadline hold for
 * the whole loop. Malformed requests throw, while cloud errors are returned as envelopes.
 */
import { randomUUID } from 'node:crypto'
import { isSessionScope, type SessionScope } from '#common/account.ts'
import { isBrandImageCategory, type UploadKind, type UploadRequest } from '#common/bridge/records.ts'
import { isFilledText, isId, isKey, isRecord, type PlainRecord, utf16Length } from '#common/checks.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import { cloudError, isCloudError } from '#common/cloud/exchange.ts'
import type { UploadPath } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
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

const MAX_FILE_BYTES = 256 * 1024 * 1024
const MAX_IMAGE_BYTES = 10 * 1024 * 1024

/** Every upload kind; true for pictures with the smaller size limit. */
const smallPicture: Readonly<Record<UploadKind, boolean>> = {
  voice: false,
  voice_source: false,
  avatar: false,
  music: false,
  pip_video: false,
  pip_image: false,
  photo: false,
  outfit_material: true,
  background_material: true,
  reference_image: false,
  reference_video: false,
  live_video: false,
  brand_image: true,
}

/** A validated upload: one file, two camera files, or a ticket for two files on disk. */
export type CheckedUpload =
  | { form: 'single'; fields: Record<string, string>; bytes: Uint8Array; key?: string; session?: SessionScope }
  | { form: 'pair'; name: string; front: Uint8Array; side: Uint8Array; key: string; session?: SessionScope }
  | { form: 'ticket'; name: string; ticket: string; key: string; session: unknown }

/**
 * Object.hasOwn refuses names that objects inherit, such as 'constructor', which a plain look-up
 * in smallPicture would find.
 */
const isKind = (value: unknown): value is UploadKind => typeof value === 'string' && Object.hasOwn(smallPicture, value)
const isFile = (value: unknown): value is Uint8Array =>
  value instanceof Uint8Array && value.length > 0 && value.length <= MAX_FILE_BYTES

/** Validates an upload request, or fails with a sentence that names the fault. */
function checkUpload(input: unknown): CheckedUpload {
  const request: PlainRecord = isRecord(input) ? input : {}
  const { kind, name, bytes, sideBytes, pairTicket, idempotencyKey, expectedSession, category, brandId } = request
  const pairRefused = () => new Failure('双镜头素材参数无效')
  const isNamed = isFilledText(name, 160)

  // This comes first because a ticket request has no bytes and would fail the file check below.
  if (pairTicket !== undefined) {
    const alone = bytes === undefined && sideBytes === undefined
    if (kind !== 'avatar' || !isNamed || !alone || !isKey(idempotencyKey)) throw pairRefused()
    return { form: 'ticket', name, ticket: String(pairTicket), key: idempotencyKey, session: expectedSession }
  }

  if (!isKind(kind) || !isNamed || !isFile(bytes)) throw new Failure('素材参数无效或文件超过 256MB')
  if (expectedSession !== undefined && !isSessionScope(expectedSession)) throw new Failure('素材账号标识无效')
  // The general limit was checked above, so a picture between 10 and 256 MiB gets this more exact
  // sentence.
  if (smallPicture[kind] && bytes.length > MAX_IMAGE_BYTES) throw new Failure('图片不得超过10MB')

  const fields: Record<string, string> = { kind, name }
  // Category and brand belong to this kind alone. The snake-case names are those of the form
  // fields that the cloud receives.
  if (kind === 'brand_image') {
    if (!isBrandImageCategory(category) || utf16Length(name) > 80 || (brandId !== undefined && !isId(brandId)))
      throw new Failure('图片资产参数无效')
    fields.category = category
    if (brandId !== undefined) fields.brand_id = brandId
  } else if (category !== undefined || brandId !== undefined) throw new Failure('素材参数无效')

  if (sideBytes !== undefined) {
    if (kind !== 'avatar' || !isFile(sideBytes) || !isKey(idempotencyKey)) throw pairRefused()
    return { form: 'pair', name, front: bytes, side: sideBytes, key: idempotencyKey, session: expectedSession }
  }
  if (idempotencyKey !== undefined && !isKey(idempotencyKey)) throw new Failure('单镜头上传请求标识无效')
  return { form: 'single', fields, bytes, key: idempotencyKey, session: expectedSession }
}

const ATTEMPTS = 3
/**
 * A look-up carries no file, so it gets a short limit of its own in place of the form's signal.
 */
const LOOK_UP_MS = 30_000

/**
 * What differs between one file and two. settled and found must return undefined for an unclear
 * answer, since any other value except null from settled ends the loop.
 */
type Delivery = {
  path: UploadPath
  /** The path that looks an upload up by its idempotency key. */
  lookUp: (key: string) => CloudPath<'GET'>
  form(totalMs: number): MultipartForm
  /** The final result of an upload's answer; undefined while the outcome is unclear. */
  settled(answer: unknown): unknown
  /** The same for an answer to the look-up. */
  found(answer: unknown): unknown
  /** The sentence for an upload whose outcome stays unclear. */
  unclear: string
}

/**
 * A 5xx status does not tell whether the file was stored. Lower statuses are refusals, so nothing
 * needs to be looked up.
 */
const isUnclear = (answer: unknown) => isCloudError(answer) && answer.cloudError.status >= 500

/**
 * An error envelope has no id, so a failed look-up counts as unclear and leads to the next
 * attempt.
 */
function foundAsset(answer: unknown): unknown {
  if (!isRecord(answer)) return undefined
  if (answer.id) return answer
  return answer.status === 'expired' ? cloudError(410, '原上传记录已清理，请重新选择素材') : undefined
}

/**
 * A pair that is still running gives undefined. The loop then looks it up, and if it still runs,
 * posts it again under the same key.
 */
function settledPair(answer: unknown): unknown {
  if (!isRecord(answer)) return undefined
  if (answer.status === 'succeeded') return answer
  return answer.status === 'failed' ? cloudError(409, '原双镜头上传记录未完成，请重新选择素材') : undefined
}

/**
 * Uploads files as cloud assets, each at most once: after an unclear answer the idempotency key is looked up before the
 * next attempt.
 */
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
  /** All attempts and look-ups run as the account of the first one. */
  async function deliver(
    { path, lookUp, form, settled, found, unclear }: Delivery,
    key: string,
    owner: ExpectedSession = session(),
  ): Promise<unknown> {
    // The hour covers all attempts, look-ups and pauses together. It does not start again with a
    // new attempt.
    const deadline = clock() + TOTAL_UPLOAD_MS
    const inTime = () => clock() < deadline
    let last: unknown
    for (let attempt = 1; attempt <= ATTEMPTS && inTime(); attempt++) {
      // Each attempt needs a new form, as close ends the old one. It gets the time that is left:
      // after 20 minutes, 40 remain.
      const { headers, body, signal, close } = form(deadline - clock())
      try {
        const options = { method: 'POST', headers: { ...headers, 'Idempotency-Key': key }, body, limit: signal }
        last = await exchange(path, options, owner)
      } finally {
        // Runs before the look-up and also when exchange throws, so no timer or open file outlives
        // its attempt.
        close()
      }
      // The look-up is sent only if the answer to the send settled nothing. Without it, an upload
      // that arrived but whose answer was lost would be sent once more.
      const outcome = settled(last) ?? found(await exchange(lookUp(key), { method: 'GET', limit: LOOK_UP_MS }, owner))
      if (outcome !== undefined) return outcome
      // Waits 500 ms after the first attempt and 1000 ms after the second. After the last one a
      // pause would only delay the error.
      if (attempt < ATTEMPTS && inTime()) await wait(500 * attempt)
    }
    // A particular server failure, such as 507, says more than the general sentence. A 503 is
    // replaced by that sentence.
    if (isCloudError(last) && isUnclear(last) && last.cloudError.status !== 503) return last
    // Time left over means that the attempts ran out, otherwise the hour did.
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
        // A refusal below 500 is final too. Server errors and running pairs fall through to
        // undefined and are looked up.
        settled: answer => settledPair(answer) ?? (isCloudError(answer) && !isUnclear(answer) ? answer : undefined),
        found: settledPair,
        unclear: '双镜头上传可能因网络等原因失败，请重新选择同一素材重试',
      },
      key,
      owner,
    )

  /** Returns the asset record, or an error envelope; fails when the request itself is refused. */
  return async function upload(input: UploadRequest): Promise<unknown> {
    const request = checkUpload(input)
    if (request.form === 'ticket') {
      // The account comes from the ticket's record, not from the request. take stays outside the
      // try, so a ticket that it refuses is not released.
      const { files, owner } = pairFiles.take(request.ticket, request.session)
      try {
        // The await is needed: without it, finally would release the files while they are still
        // being sent.
        return await uploadPair(request.name, files, request.key, owner)
      } finally {
        pairFiles.release(request.ticket)
      }
    }
    if (request.form === 'pair') {
      const { name, front, side, key } = request
      return uploadPair(name, [memorySource(front), memorySource(side)], key, request.session)
    }
    // The key is made here and not in deliver's loop, so that all attempts share it. A caller
    // without a key who uploads again starts a separate upload.
    const { fields, bytes, key = randomUUID() } = request
    return deliver(
      {
        path: '/v1/assets',
        lookUp: sent => `/v1/assets/by-key/${sent}`,
        form: totalMs => createMultipartUpload(fields, bytes, { totalMs }),
        // Whatever is not a server error ends the upload, refusals included.
        settled: answer => (isUnclear(answer) ? undefined : answer),
        found: foundAsset,
        unclear: '上传可能因网络等原因失败，请重新选择同一素材重试',
      },
      key,
      request.session,
    )
  }
}
