/** The names and URLs of published releases, and the version as the menu shows it. */
import type { ReleaseConfig } from './manifest.ts'

/**
 * Three numbers without leading zeros, then optionally a suffix whose parts are never empty:
 * "1.4.0-rc.1" fits, "2.04.0" and "2.4.0-" don't.
 */
const PACKAGE_VERSION = /^(?:0|[1-9]\d*)(?:\.(?:0|[1-9]\d*)){2}(?:-[0-9A-Za-z]+(?:[.-][0-9A-Za-z]+)*)?$/
/**
 * No slash can match, so an accepted name stays directly below the base URL. The prefix is fixed
 * here, so an `artifactPrefix` other than "morvia" gives names that `downloadUrl` refuses.
 */
const PUBLIC_FILE = /^morvia-v[A-Za-z0-9.-]+-(?:win|mac)-(?:x64|arm64)\.(?:exe|dmg|zip)$/

/**
 * Keyed by platform and architecture with a space between; a pair without an entry is refused by
 * `artifactName`.
 */
const SYSTEMS: Readonly<Record<string, { name: string; formats: readonly string[] }>> = {
  'win32 x64': { name: 'win', formats: ['exe', 'zip'] },
  'darwin arm64': { name: 'mac', formats: ['dmg', 'zip'] },
  'darwin x64': { name: 'mac', formats: ['dmg', 'zip'] },
}

type Target = { platform: string; arch: string; format: string }

/**
 * What a release consists of, in the order of the plan's rows. A Windows zip can be named but
 * isn't planned. The updater selects the exe and dmg rows and passes over the zips.
 */
const PUBLISHED: readonly Target[] = [
  { platform: 'win32', arch: 'x64', format: 'exe' },
  { platform: 'darwin', arch: 'arm64', format: 'dmg' },
  { platform: 'darwin', arch: 'x64', format: 'dmg' },
  { platform: 'darwin', arch: 'arm64', format: 'zip' },
  { platform: 'darwin', arch: 'x64', format: 'zip' },
]

/** A package version as users read it: "2.4.0" is V2.4. */
export function displayVersion(version: string): string {
  if (!PACKAGE_VERSION.test(version)) throw new Error('客户端版本号无效')
  // "2.4.1" and "1.4.0-rc.1" don't end in ".0" and are shown in full.
  return `V${version.replace(/\.0$/, '')}`
}

/** Validates a package manifest of this product and returns its version. */
function validatePackage(
  { productName, name, version }: { productName?: unknown; name?: unknown; version?: unknown },
  config: ReleaseConfig,
): string {
  if (productName !== config.productName || name !== config.packageName)
    throw new Error('桌面名称已固定为Morvia AI，包标识为 morvia-agent')
  // The fields come in as `unknown`, so the type is checked before the pattern; after that the
  // version can be returned as a string.
  if (typeof version !== 'string' || !PACKAGE_VERSION.test(version))
    throw new Error('客户端版本必须采用明确的三段版本号')
  return version
}

export function artifactName(
  {
    version,
    platform,
    arch,
    format,
    testLoginPackage = false,
  }: Target & { version: string; testLoginPackage?: boolean },
  { artifactPrefix }: ReleaseConfig,
): string {
  if (!PACKAGE_VERSION.test(version)) throw new Error('客户端版本号无效')
  const system = SYSTEMS[`${platform} ${arch}`]
  if (!system) throw new Error('发行平台限 Windows x64、Mac Apple Silicon 和 Mac Intel')
  if (!system.formats.includes(format)) throw new Error('文件格式与发行平台不匹配')
  // With 1.2.0 for Windows this gives "morvia-v1.2.0-win-x64.exe", or
  // "morvia-v1.2.0-test-win-x64.exe" for a test package. `downloadUrl` recognizes test packages by
  // that "-test-", so the two must change together.
  return `${artifactPrefix}-v${version}${testLoginPackage ? '-test' : ''}-${system.name}-${arch}.${format}`
}

/** The public URL of a release file; packages with the quick test login are never public. */
export function downloadUrl(filename: string, config: ReleaseConfig, baseUrl = config.downloadBaseUrl): string {
  // The pattern alone would let a test package through, because it reads "1.2.0-test" as the
  // version.
  if (!PUBLIC_FILE.test(filename) || filename.includes('-test-')) throw new Error('公开下载仅允许正式包的固定文件名')
  // An unused future base URL is empty and would match an empty `baseUrl`, hence the first
  // condition. The legacy base URL isn't accepted for new addresses.
  if (!baseUrl || ![config.downloadBaseUrl, config.futureDownloadBaseUrl].includes(baseUrl))
    throw new Error('下载入口必须使用已配置的 HTTPS 官网域名')
  // Without the base URL's final "/", its last path segment would be replaced by the file name.
  return new URL(filename, baseUrl).href
}

/**
 * Plans all files of a version without touching any. The package is validated first, and a single
 * name or address that is refused fails the whole plan.
 */
export function releasePlan(pkg: Parameters<typeof validatePackage>[0], config: ReleaseConfig) {
  const version = validatePackage(pkg, config)
  const { productName, applicationId, downloadBaseUrl, futureDownloadBaseUrl } = config
  const artifacts = PUBLISHED.map(target => {
    const file = artifactName({ ...target, version }, config)
    return { ...target, file, url: downloadUrl(file, config) }
  })
  return {
    schema: 'morvia-desktop-release-plan/v1',
    productName,
    applicationId,
    version,
    downloadBaseUrl,
    futureDownloadBaseUrl,
    status: 'planned_not_uploaded',
    artifacts,
  }
}
