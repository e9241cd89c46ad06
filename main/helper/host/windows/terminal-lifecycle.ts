import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { builtIn } from '#common/agent/names.ts'
import { readTextIfExists } from '#platform/node/index.ts'
import { sha256 } from '../../../sha256.ts'
import { adaptWindowsTerminalHandle, type TerminalHandle } from './terminal-handle.ts'

/** Packages of the runtime's folder `vav` whose files the adaptation relies on, and the versions that were reviewed. */
const subprocess = { folder: builtIn('vav-subprocess-local'), versions: ['0.2.1-rc.2', '0.2.1-rc.5'] }
const pseudoTerminal = { folder: 'pseudo-terminal', versions: ['1.2.0-beta.15'] }
const entry = `${subprocess.folder}/index.mjs`
const reviewed = [entry, `${pseudoTerminal.folder}/windows-terminal.js`, `${pseudoTerminal.folder}/windows-agent.js`]

type Spawning = { spawnTerminal(...args: unknown[]): Promise<TerminalHandle> }
const wrapped = new WeakSet<object>()

async function versionOf(packages: string, { folder }: { folder: string }): Promise<unknown> {
  const manifest = await readTextIfExists(join(packages, folder, 'plugin.json'))
  return manifest === null ? null : JSON.parse(manifest).version
}

/**
 * Adapts how the runtime ends the shells of its Windows terminals, once it has seen that the runtime's files are those
 * that were reviewed. Answers whether there was anything to adapt. `digests` holds the SHA-256 of each reviewed file.
 */
export async function installWindowsTerminalLifecycle(
  runtimeRoot: string,
  platform: NodeJS.Platform,
  digests: Readonly<Record<string, string>> = {},
): Promise<boolean> {
  if (platform !== 'win32') return false
  const packages = join(runtimeRoot, 'vav')
  const versions = await Promise.all([subprocess, pseudoTerminal].map(one => versionOf(packages, one)))
  // The runtime may do without terminals of its own.
  if (versions.every(version => version === null)) return false
  if (![subprocess, pseudoTerminal].every((one, at) => one.versions.includes(String(versions[at]))))
    throw new Error('Windows terminal lifecycle requires upstream version review')
  for (const file of reviewed) {
    const digest = sha256(await readFile(join(packages, file)))
    if (digest !== digests[file]) throw new Error(`Windows terminal lifecycle asset changed: ${file}`)
  }

  const { LocalSubprocessRuntime } = await import(pathToFileURL(join(packages, entry)).href)
  const prototype: Spawning = LocalSubprocessRuntime.prototype
  if (wrapped.has(prototype)) return true
  const { spawnTerminal } = prototype
  prototype.spawnTerminal = async function (...args) {
    return adaptWindowsTerminalHandle(await spawnTerminal.apply(this, args), platform)
  }
  wrapped.add(prototype)
  return true
}
