/** Decides which published version may be installed on this computer. The update helper repeats these checks. */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { isHash, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { canonical, compareVersions, isSignedBy } from '../releases.ts'

export { canonical }

/** The name of the configuration, which ships beside the program and is copied beside the update helper. */
export const RELEASE_CONFIG = 'release-config.json'

export type ReleaseConfig = {
  productName: string
  /** The `name` of the program's package manifest. */
  packageName: string
  /** The macOS bundle identifier. */
  applicationId: string
  /** The first word of every installer's file name. */
  artifactPrefix: string
  /** Ends with "/": the feed and the installers lie directly below. */
  downloadBaseUrl: string
  /** Other base URLs from which feeds are accepted: a later and an earlier one. Empty when unused. */
  futureDownloadBaseUrl: string
  legacyDownloadBaseUrl?: string
  updateKeyId: string
  /** An Ed25519 key: its SPKI form in Base64. */
  updatePublicKey: string
}

export type ReleaseArtifact = {
  platform: 'darwin' | 'win32'
  arch: 'arm64' | 'x64'
  format: 'dmg' | 'exe'
  file: string
  url: string
  bytes: number
  sha256: string
}

/** The feed. Rows for other machines are covered by the signature and otherwise ignored. */
export type ReleaseManifest = {
  schema: typeof SCHEMA
  version: string
  productName: string
  testLoginPackage: false
  downloadBaseUrl: string
  artifacts: PlainRecord[]
  signature: { algorithm: 'Ed25519'; keyId: string; value: string }
}

const SCHEMA = 'morvia-desktop-downloads/v1'
const MOST_BYTES = 8 * 1024 ** 3
/** The systems that the program is made for. */
export const MACHINES = ['darwin-arm64', 'darwin-x64', 'win32-x64']

const invalid = (message: string) => new Failure(message, { code: 'INVALID_RELEASE' })

/** Whether `next` is a later version than `current`; fails for invalid versions. */
export function newer(next: unknown, current: unknown): boolean {
  const order = compareVersions(next, current)
  if (order === null) throw invalid('更新版本无效')
  return order > 0
}

/** Verifies the feed's signature, then its content. */
export function verifyManifest(value: unknown, settings: ReleaseConfig): ReleaseManifest {
  const { signature, ...signed } = isRecord(value) ? value : {}
  const isGenuine =
    isRecord(signature) &&
    signature.algorithm === 'Ed25519' &&
    signature.keyId === settings.updateKeyId &&
    isSignedBy(settings.updatePublicKey, canonical(signed), signature.value)
  if (!isGenuine) throw invalid('更新发布校验失败')
  if (compareVersions(signed.version, signed.version) === null) throw invalid('更新版本无效')
  const bases = [settings.downloadBaseUrl, settings.futureDownloadBaseUrl, settings.legacyDownloadBaseUrl]
  const isComplete =
    signed.schema === SCHEMA &&
    signed.productName === settings.productName &&
    signed.testLoginPackage === false &&
    bases.some(base => base && base === signed.downloadBaseUrl) &&
    Array.isArray(signed.artifacts) &&
    signed.artifacts.every(isRecord)
  if (!isComplete) throw invalid('更新清单无效')
  return value as ReleaseManifest
}

/** Selects the installer for this computer. */
export function release(
  value: unknown,
  platform: string,
  arch: string,
  settings: ReleaseConfig,
): { version: string; artifact: ReleaseArtifact } {
  const { version, downloadBaseUrl, artifacts } = verifyManifest(value, settings)
  const format = platform === 'darwin' ? 'dmg' : 'exe'
  const fitting = artifacts.filter(row => row.platform === platform && row.arch === arch && row.format === format)
  const [row] = fitting
  if (!row) throw new Failure('当前设备暂没有适配的更新', { code: 'NO_COMPATIBLE_RELEASE' })
  if (fitting.length > 1) throw invalid('更新清单包含重复安装包')
  const file = `morvia-v${version}-${platform === 'darwin' ? 'mac' : 'win'}-${arch}.${format}`
  const isUsable =
    MACHINES.includes(`${platform}-${arch}`) &&
    row.file === file &&
    row.url === downloadBaseUrl + file &&
    isWhole(row.bytes, 1, MOST_BYTES) &&
    isHash(row.sha256)
  if (!isUsable) throw invalid('更新安装包无效')
  return { version, artifact: row as ReleaseArtifact }
}

export async function checksum(file: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(file), hash)
  return hash.digest('hex')
}

/** Whether this path is a regular file with the size and hash of the signed installer. */
export async function verified(file: string, { bytes, sha256 }: Pick<ReleaseArtifact, 'bytes' | 'sha256'>) {
  const status = await lstat(file).catch(() => null)
  return status?.isFile() === true && status.size === bytes && (await checksum(file)) === sha256
}
