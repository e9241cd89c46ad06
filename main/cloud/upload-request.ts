/*
 * Turns an unknown value into one of three upload forms, or throws a Failure with a sentence for
 * the user. The checks run from the most exclusive form to the plainest: a ticket first, then what
 * every upload with bytes must satisfy, then the brand picture's extra fields, and last the choice
 * between two files and one. The form field of the result tells the receiver which other fields
 * exist. Nothing is sent or stored here.
 */
import { isSessionScope, type SessionScope } from '#common/account.ts'
import { isBrandImageCategory, type UploadKind } from '#common/bridge/records.ts'
import { isFilledText, isId, isKey, isRecord, type PlainRecord, utf16Length } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'

const MAX_FILE_BYTES = 256 * 1024 * 1024
const MAX_IMAGE_BYTES = 10 * 1024 * 1024

/** Every upload kind, and whether it is a picture with the smaller limit. */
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

/** An upload as it has passed the checks: one file, two camera files, or a ticket for two files on disk. */
export type CheckedUpload =
  | { form: 'single'; fields: Record<string, string>; bytes: Uint8Array; key?: string; session?: SessionScope }
  | { form: 'pair'; name: string; front: Uint8Array; side: Uint8Array; key: string; session?: SessionScope }
  | { form: 'ticket'; name: string; ticket: string; key: string; session: unknown }

/**
 * Object.hasOwn keeps inherited names out: 'toString' in smallPicture would be true, and the later
 * look-up would then yield a function.
 */
const isKind = (value: unknown): value is UploadKind => typeof value === 'string' && Object.hasOwn(smallPicture, value)
const isFile = (value: unknown): value is Uint8Array =>
  value instanceof Uint8Array && value.length > 0 && value.length <= MAX_FILE_BYTES

/** Reads what a caller wants uploaded, or fails with the sentence that says what is wrong with it. */
export function checkUpload(input: unknown): CheckedUpload {
  // A value that is not a record becomes an empty one, so it fails at the kind check below like
  // any other bad request.
  const request: PlainRecord = isRecord(input) ? input : {}
  const { kind, name, bytes, sideBytes, pairTicket, idempotencyKey, expectedSession, category, brandId } = request
  const pairRefused = () => new Failure('双镜头素材参数无效')
  const isNamed = isFilledText(name, 160)

  // A ticket stands in for the bytes, so sending both is refused. The session stays unknown in the
  // result, and the receiver has to judge it.
  if (pairTicket !== undefined) {
    const alone = bytes === undefined && sideBytes === undefined
    if (kind !== 'avatar' || !isNamed || !alone || !isKey(idempotencyKey)) throw pairRefused()
    return { form: 'ticket', name, ticket: String(pairTicket), key: idempotencyKey, session: expectedSession }
  }

  if (!isKind(kind) || !isNamed || !isFile(bytes)) throw new Failure('素材参数无效或文件超过 256MB')
  if (expectedSession !== undefined && !isSessionScope(expectedSession)) throw new Failure('素材账号标识无效')
  // This needs the checked kind and bytes from above. A brand picture of 20 MB passes isFile and
  // stops here with the sentence for pictures.
  if (smallPicture[kind] && bytes.length > MAX_IMAGE_BYTES) throw new Failure('图片不得超过10MB')

  const fields: Record<string, string> = { kind, name }
  if (kind === 'brand_image') {
    // Names are counted in UTF-16 units here, so 41 emoji of two units each make 82 and are
    // refused. For other kinds, a category or brand is an error and is not dropped silently.
    if (!isBrandImageCategory(category) || utf16Length(name) > 80 || (brandId !== undefined && !isId(brandId)))
      throw new Failure('图片资产参数无效')
    fields.category = category
    if (brandId !== undefined) fields.brand_id = brandId
  } else if (category !== undefined || brandId !== undefined) throw new Failure('素材参数无效')

  if (sideBytes !== undefined) {
    // Two files need the caller's own key, while a single file may come without one.
    if (kind !== 'avatar' || !isFile(sideBytes) || !isKey(idempotencyKey)) throw pairRefused()
    return { form: 'pair', name, front: bytes, side: sideBytes, key: idempotencyKey, session: expectedSession }
  }
  if (idempotencyKey !== undefined && !isKey(idempotencyKey)) throw new Failure('单镜头上传请求标识无效')
  return { form: 'single', fields, bytes, key: idempotencyKey, session: expectedSession }
}
