import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { StartupPhase } from '#common/agent/channel.ts'
import { builtIn } from '#common/agent/names.ts'
import type { AgentRuntime, RunningProfile } from '#platform/agent/contract.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import { enterPackages } from './profile/enter-packages.ts'
import { applyProductDefaults, type ProgramProfile } from './profile/product-defaults.ts'
import { stagePackages } from './profile/staging.ts'
import { installWindowsOfficeGuidance } from './windows/office-guidance.ts'
import { installWindowsTerminalLifecycle } from './windows/terminal-lifecycle.ts'

const PROFILE = 'morvia'
const MANIFEST = 'profile.json'

export type BootOptions = {
  runtime: AgentRuntime
  runtimeRoot: string
  /** The folder of the host entry. */
  host: string
  home: string
  overlay: string
  platform: NodeJS.Platform
  report(phase: StartupPhase): void
  /** Told as soon as something runs that must be shut down. */
  started(application: RunningProfile): void
}

const manifestIn = (folder: string) =>
  storedFile(join(folder, MANIFEST), { name: '生意帮手的插件设置', parse: parseRecord, anew: '已恢复为默认设置' })

/** The folder of the account's profile. One that exists isn't opened by the runtime before its packages are fresh. */
async function profileFolder(runtime: AgentRuntime, home: string): Promise<string> {
  const existing = join(home, 'profiles', PROFILE)
  if (await manifestIn(existing).read()) return existing
  return (await runtime.prepareProfile(PROFILE, true, 'web')).dir
}

/** Makes the account's profile ready, runs it and adapts what runs. */
export async function boot(options: BootOptions): Promise<RunningProfile> {
  const { runtime, runtimeRoot, host, home, overlay, platform, report, started } = options
  await installWindowsTerminalLifecycle(runtimeRoot, platform)

  const profile = await profileFolder(runtime, home)
  report('profile')
  const manifestFile = manifestIn(profile)
  const manifest: ProgramProfile = (await manifestFile.read()) ?? {}
  applyProductDefaults(manifest, JSON.parse(await readFile(join(host, 'product-defaults.json'), 'utf8')))
  enterPackages(manifest)
  await manifestFile.write(`${JSON.stringify(manifest, null, 2)}\n`)
  await stagePackages({ host, runtime: runtimeRoot, home, profile }, report)

  const application = await runtime.runProfile({
    environment: runtime.loadLayeredEnv('vav'),
    profile: PROFILE,
    patchFiles: [overlay, join(host, 'product.patch.yml')],
    args: ['--no-open', '--port', '0'],
  })
  started(application)
  report('host')

  const { ctx } = application
  installWindowsOfficeGuidance(ctx, platform)
  // The brand's page module shows the model settings in its own way; what stands behind them is the runtime's.
  const entry = ctx.use('loader').entries.find(({ options: { id } }) => id === 'ui-settings-models')
  if (!entry?.disabled) throw new Error('Morvia Models policy entry contract changed')
  await ctx.plugin(runtime.builtInPlugin(builtIn('vav-client-ui-settings-models')), entry.options.config ?? {}).ready
  return application
}
