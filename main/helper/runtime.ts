import { readFile } from 'node:fs/promises'
import { delimiter, dirname, join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { sha256 } from '../sha256.ts'
import lock from './harness-lock.json' with { type: 'json' }

/** The shipped agent runtime: its expected version, and the arguments and environment of its process. */

export const harnessVersion = lock.version

/** A hash that names an account's home folder and browser partition. */
export function ownerKey(id: unknown): string {
  if (typeof id !== 'string' || !id.trim() || id.length > 256) throw new Failure('请先登录Morvia账号')
  return sha256(id)
}

export const partitionName = (key: string) => `persist:morvia-harness-${key}`

export const accountHome = (userData: string, key: string) => join(userData, 'business-helper', 'accounts', key)

export async function checkRuntime(runtimeRoot: string): Promise<void> {
  let manifest: unknown
  try {
    manifest = JSON.parse(await readFile(join(runtimeRoot, 'manifest.json'), 'utf8'))
  } catch {
    throw new Failure('生意帮手运行时未随客户端安装，请更新客户端')
  }
  const fits =
    isRecord(manifest) &&
    manifest.version === lock.version &&
    manifest.upstreamSourceSha === lock.sourceSha &&
    manifest.hostProtocolVersion === lock.hostProtocolVersion &&
    manifest.platform === process.platform &&
    manifest.arch === process.arch
  if (!fits) throw new Failure('生意帮手运行时版本或平台不匹配')
}

/** The runtime's own Node.js executable. */
export const runtimeExecutable = (runtimeRoot: string, platform: NodeJS.Platform = process.platform) =>
  join(runtimeRoot, 'runtime/primary-runtime/dependencies/node/bin', platform === 'win32' ? 'node.exe' : 'node')

const inheritedNames = [
  'PATH',
  'HOME',
  'USERPROFILE',
  'APPDATA',
  'LOCALAPPDATA',
  'TMPDIR',
  'TMP',
  'TEMP',
  'SystemRoot',
  'WINDIR',
  'COMSPEC',
  // Without it PowerShell finds no `node`, only `node.exe`.
  'PATHEXT',
  'LANG',
  'LC_ALL',
  'HTTP_PROXY',
  'HTTPS_PROXY',
  'ALL_PROXY',
  'NO_PROXY',
  // For the renderer of product cards, which starts the program again. On Windows it looks for the browser in these two
  // folders; in a development build only the set-up knows where the browser is.
  'ProgramFiles',
  'ProgramFiles(x86)',
  'SHELL_CHROMIUM',
]

/** The child's complete environment: it contains none of the program's tokens, model keys or engine options. */
export function launchEnvironment(
  home: string,
  runtime: { root: string; desktop: string; entry: string | null; executable?: string },
  inherited: NodeJS.ProcessEnv = process.env,
): Record<string, string> {
  const kept = inheritedNames.flatMap(name => (inherited[name] ? [[name, inherited[name]]] : []))
  const engine = dirname(runtime.executable ?? runtimeExecutable(runtime.root))
  return {
    ...Object.fromEntries(kept),
    VAV_HOME: home,
    MORVIA_HARNESS_RUNTIME: runtime.root,
    MORVIA_DESKTOP_EXECUTABLE: runtime.desktop,
    ...(runtime.entry !== null && { MORVIA_DESKTOP_APP_ENTRY: runtime.entry }),
    VAV_TELEMETRY_MODE: 'DISABLED',
    VAV_CLIENT_VERSION: lock.version,
    PATH: `${engine}${delimiter}${inherited.PATH ?? ''}`,
  }
}
