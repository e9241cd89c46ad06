import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Context } from '#common/agent/context.ts'
import type { ApprovalPolicy } from '#common/agent/events.ts'
import { builtInName } from '#common/agent/names.ts'
import { privateFolder, readTextIfExists, writeAtomic } from '#platform/node/index.ts'
import type { HostEvents, HostPlugin, HostServices, ProfileOptions, Session } from './contract.ts'
import { builtIns } from './profile/base.ts'
import { manifestFile } from './profile/loader.ts'
import type { LiveSession } from './sessions/store.ts'
import { startHost } from './start.ts'

/** The entry of the runtime: what the host child loads from the runtime's folder. */

const ownFolder = dirname(fileURLToPath(import.meta.url))

function homeOf(environment: Readonly<Record<string, string | undefined>>): string {
  const home = environment.VAV_HOME
  if (!home) throw new Error('VAV_HOME names no folder')
  return home
}

const profileFolder = (home: string, name: string) => {
  if (!/^[a-z0-9-]+$/.test(name)) throw new Error(`${name} is no profile name`)
  return join(home, 'profiles', name)
}

/** The folder of a profile, made with an empty manifest where there is none. */
export async function prepareProfile(name: string): Promise<{ dir: string }> {
  const dir = await privateFolder(profileFolder(homeOf(process.env), name))
  const manifest = join(dir, manifestFile)
  if ((await readTextIfExists(manifest)) === null) {
    const empty = { name, private: true, dependencies: {}, vav: { profile: { bundles: [] } } }
    await writeAtomic(manifest, `${JSON.stringify(empty, null, 2)}\n`)
  }
  return { dir }
}

export const loadLayeredEnv = (): Record<string, string | undefined> => ({ ...process.env })

export function setApprovalPolicy(session: Session, policy: ApprovalPolicy): void {
  const live = session as LiveSession
  if (live.state.policy !== policy) live.append([{ type: 'approval/policy', data: { policy } }])
}

export function builtInPlugin(name: string): HostPlugin {
  const found = builtIns[builtInName(name) ?? '']
  if (!found) throw new Error(`The runtime has no ${name}`)
  return found
}

export async function runProfile({ environment, profile, patchFiles, args }: ProfileOptions) {
  const home = homeOf(environment)
  const port = Number(args[args.indexOf('--port') + 1] ?? 0)
  return startHost({
    root: Context.root<HostServices, HostEvents>(),
    home,
    profile: profileFolder(home, profile),
    runtime: environment.MORVIA_HARNESS_RUNTIME ? join(environment.MORVIA_HARNESS_RUNTIME, 'vav') : ownFolder,
    environment,
    patchFiles,
    port: args.includes('--port') && Number.isInteger(port) ? port : 0,
  })
}
