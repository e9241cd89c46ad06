/** The rules for releases of the interface. A broken rule throws an error whose message is the rule's code. */
import { createHash } from 'node:crypto'
import { hasExactly, isHash, isWhole, matches } from '#common/checks.ts'
import { canonical, compareVersions, requireThat } from '../releases.ts'

const MIB = 1024 * 1024

export const LIMITS = Object.freeze({ envelope: 4 * MIB, files: 10_000, archive: 512 * MIB, unpacked: 512 * MIB })

/** Tolerance for a publisher's clock that is ahead of this computer's. */
const CLOCK_AHEAD_MS = 5 * 60 * 1000

/** Releases come as one archive or as single files. */
export const ARCHIVE_RELEASE = 'morvia-web-release/v1'
export const OBJECT_RELEASE = 'morvia-web-release/v2'
const PRODUCT = 'morvia-ai'
const ENTRY = 'index.html'

export type ReleaseFile = { path: string; bytes: number; sha256: string }

export type WebRelease = {
  schema: typeof ARCHIVE_RELEASE | typeof OBJECT_RELEASE
  product: typeof PRODUCT
  target: string
  platforms: string[]
  revision: string
  sequence: number
  epoch: number
  bridge: number
  api: number
  data: number
  minShell: string
  capabilities: string[]
  issuedAt: number
  expiresAt: number
  entry: typeof ENTRY
  archive: { url: string; bytes: number; sha256: string }
  files: ReleaseFile[]
}

/** The releases that this program accepts. */
export type ContractConfig = {
  target: string
  /** System and processor, as in "win32-x64". */
  platform: string
  shellVersion: string
  epoch: number
  bridge: number
  api: number
  data: number
  capabilities: readonly string[]
  /** Ends with "/": files of releases come from below this URL only. */
  artifactBase: string
  /** Plain HTTP from this machine, for development. */
  allowLoopback: boolean
}

/** `fresh` (the default) also rejects expired releases and those issued in the future. */
export type Freshness = { now?: number; fresh?: boolean }

export type ParsedEnvelope = { payload: WebRelease; envelope: WebRelease; id: string; bytes: Buffer }

export const sha = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

export { canonical }

/** Encodes a manifest for publishing. */
export const encodeManifest = (payload: WebRelease) => Buffer.from(`${canonical(payload)}\n`)

const DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i
const UNSAFE = /[\\\0-\x1f\x7f:?*"<>|]/
const EXTENSION =
  /\.(?:html|m?js|css|json|png|webp|jpe?g|gif|svg|ico|mp4|webm|mp3|wav|ogg|m4a|woff2?|ttf|otf|pdf|txt|md)$/i

/** Whether a relative path is valid on every system and has an extension that the interface uses. */
export function safePath(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > 240 || UNSAFE.test(value) || !EXTENSION.test(value)) return false
  return value.split('/').every(segment => segment !== '' && !/[. ]$/.test(segment) && !DEVICE.test(segment))
}

const hasRevisionForm = matches(/^[a-z0-9][a-z0-9-]{0,79}$/)
export const isRevision = (value: unknown): value is string => hasRevisionForm(value) && !DEVICE.test(value)

const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** The normalised URL of something below the artefact base. */
export function artifactURL(
  value: unknown,
  { artifactBase, allowLoopback }: Pick<ContractConfig, 'artifactBase' | 'allowLoopback'>,
): string {
  requireThat(typeof value === 'string', 'INVALID_ARTIFACT_URL')
  const url = new URL(value)
  const base = new URL(artifactBase)
  const safeScheme =
    url.protocol === 'https:' || (allowLoopback && url.protocol === 'http:' && LOOPBACK.includes(url.hostname))
  requireThat(
    safeScheme &&
      base.pathname.endsWith('/') &&
      url.origin === base.origin &&
      url.pathname.startsWith(base.pathname) &&
      /^[A-Za-z0-9\-/_.]*$/.test(url.pathname) &&
      // Excludes user, password, query and fragment, even empty ones.
      url.href === url.origin + url.pathname,
    'INVALID_ARTIFACT_URL',
  )
  return url.href
}

const KEYS = [
  ...['schema', 'product', 'target', 'platforms', 'revision', 'sequence', 'epoch', 'bridge', 'api', 'data'],
  ...['minShell', 'capabilities', 'issuedAt', 'expiresAt', 'entry', 'archive', 'files'],
]
const FILE_KEYS = ['path', 'bytes', 'sha256']
const ARCHIVE_KEYS = ['url', 'bytes', 'sha256']

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(item => typeof item === 'string')

/** Validates a manifest; the first broken rule throws its code. */
export function validate(
  payload: unknown,
  config: ContractConfig,
  { now = Date.now(), fresh = true }: Freshness = {},
): WebRelease {
  requireThat(hasExactly(payload, KEYS), 'INVALID_FIELDS')
  const { schema, platforms, capabilities, issuedAt, expiresAt } = payload
  requireThat(
    (schema === ARCHIVE_RELEASE || schema === OBJECT_RELEASE) &&
      payload.product === PRODUCT &&
      payload.target === config.target,
    'WRONG_TARGET',
  )
  requireThat(isTextList(platforms) && platforms.includes(config.platform), 'WRONG_PLATFORM')
  requireThat(isRevision(payload.revision), 'INVALID_REVISION')
  requireThat(isWhole(payload.sequence, 1), 'INVALID_SEQUENCE')
  for (const name of ['epoch', 'bridge', 'api', 'data'] as const) {
    requireThat(isWhole(payload[name], 1) && payload[name] === config[name], `WRONG_${name.toUpperCase()}`)
  }
  const order = compareVersions(config.shellVersion, payload.minShell)
  requireThat(order !== null, 'INVALID_VERSION')
  requireThat(order >= 0, 'NEW_SHELL_REQUIRED')
  requireThat(
    isTextList(capabilities) &&
      new Set(capabilities).size === capabilities.length &&
      capabilities.every(capability => config.capabilities.includes(capability)),
    'MISSING_CAPABILITY',
  )
  const isTime = (value: unknown) => isWhole(value, Number.MIN_SAFE_INTEGER)
  requireThat(isTime(issuedAt) && isTime(expiresAt) && Number(issuedAt) < Number(expiresAt), 'INVALID_TIME')
  if (fresh) {
    requireThat(Number(issuedAt) <= now + CLOCK_AHEAD_MS && Number(expiresAt) > now, 'EXPIRED_RELEASE')
  }
  requireThat(payload.entry === ENTRY, 'INVALID_FILES')
  checkFiles(payload.files)
  checkArchive(payload.archive, config)
  return payload as WebRelease
}

function checkFiles(files: unknown): void {
  requireThat(Array.isArray(files) && isWhole(files.length, 1, LIMITS.files), 'INVALID_FILES')
  const paths = new Set<string>()
  let total = 0
  for (const row of files) {
    requireThat(hasExactly(row, FILE_KEYS), 'INVALID_FIELDS')
    requireThat(safePath(row.path) && !paths.has(row.path.toLowerCase()), 'INVALID_PATH')
    requireThat(isWhole(row.bytes) && isHash(row.sha256), 'INVALID_FILE')
    paths.add(row.path.toLowerCase())
    total += row.bytes
  }
  requireThat(paths.has(ENTRY) && total <= LIMITS.unpacked, 'INVALID_BUDGET')
}

function checkArchive(archive: unknown, config: ContractConfig): void {
  requireThat(hasExactly(archive, ARCHIVE_KEYS), 'INVALID_FIELDS')
  requireThat(isWhole(archive.bytes, 1, LIMITS.archive) && isHash(archive.sha256), 'INVALID_ARCHIVE')
  artifactURL(archive.url, config)
}

/** Parses a manifest from a feed or a stored copy. Its id is the hash of the exact bytes. */
export function parseEnvelope(input: Uint8Array | string, config: ContractConfig, options?: Freshness): ParsedEnvelope {
  const bytes = Buffer.from(input)
  requireThat(bytes.length <= LIMITS.envelope, 'ENVELOPE_TOO_LARGE')
  const value: unknown = JSON.parse(bytes.toString('utf8'))
  const text = Buffer.from(canonical(value))
  const ending = bytes.subarray(text.length)
  requireThat(
    bytes.subarray(0, text.length).equals(text) && (ending.length === 0 || (ending.length === 1 && ending[0] === 0x0a)),
    'NON_CANONICAL_MANIFEST',
  )
  const payload = validate(value, config, options)
  return { payload, envelope: payload, id: sha(bytes), bytes }
}
