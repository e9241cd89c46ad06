import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { StartupPhase } from '#common/agent/channel.ts'
import type { Off } from '#common/agent/context.ts'
import { builtIn } from '#common/agent/names.ts'
import type { AgentRuntime, HostContext, RunningProfile } from '#platform/agent/contract.ts'
import { parseRecord, storedFile } from '#platform/node/stored-file.ts'
import { applyProductDefaults, enterPackages, type ProgramProfile } from './profile/manifest.ts'
import { stagePackages } from './profile/staging.ts'
import { withContext } from './prompt-contexts.ts'
import { installWindowsTerminalLifecycle } from './windows-terminal.ts'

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
  /** Called as soon as something is running that must be shut down. */
  started(application: RunningProfile): void
}

const manifestIn = (folder: string) =>
  storedFile(join(folder, MANIFEST), { name: '生意帮手的插件设置', parse: parseRecord, anew: '已恢复为默认设置' })

/** The folder of the account's profile. An existing profile is opened only after its packages are up to date. */
async function profileFolder(runtime: AgentRuntime, home: string): Promise<string> {
  const existing = join(home, 'profiles', PROFILE)
  if (await manifestIn(existing).read()) return existing
  return (await runtime.prepareProfile(PROFILE, true, 'web')).dir
}

/** Prepares the account's profile, starts the runtime on it and adapts the running services. */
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
  // The brand's page module has its own view of the model settings; the service behind it is the runtime's.
  const entry = ctx.use('loader').entries.find(({ options: { id } }) => id === 'ui-settings-models')
  if (!entry?.disabled) throw new Error('Morvia Models policy entry contract changed')
  await ctx.plugin(runtime.builtInPlugin(builtIn('vav-client-ui-settings-models')), entry.options.config ?? {}).ready
  return application
}

const CONTEXT = 'morvia:windows-office-runtime'
const guidance =
  'Windows 办公运行时：先调用 load_workspace_dependencies 获取已提供的 Python／Node 路径。当前 Windows 的受限 PowerShell 中，直接使用 & 调用外部程序可能无输出、也不产生文件；这不能视为运行成功。执行已授权的工作区脚本时，使用同一个 pwsh 工具中的 Start-Process -Wait -PassThru -WindowStyle Hidden，并将标准输出和错误重定向到当前会话工作区内的独立文件，再读取日志。正确引用带空格的每个参数，避免重复拼接工作目录。核对目标文件存在、非空且可由对应库重新打开，再交付链接；不要只写脚本或凭空退出码宣称生成完成。遇到明确的沙箱拒绝，遵守原审批流程，不改为更宽权限、不访问工作区外的私有文件。'

/** Adds to every agent's prompt on Windows how to run the office scripts. */
function installWindowsOfficeGuidance(ctx: HostContext, platform: NodeJS.Platform): Off | undefined {
  if (platform !== 'win32') return undefined
  return ctx.on('system-prompt/assemble', async (_assembly, _input, next) =>
    withContext(await next(), CONTEXT, guidance),
  )
}
