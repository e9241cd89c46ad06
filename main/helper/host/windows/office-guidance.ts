/*
 * On Windows, adds a fixed instruction text to the system prompt whenever one is assembled; on
 * other platforms it registers nothing.
 */
import type { Off } from '#common/agent/context.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { withContext } from '../prompt-contexts.ts'

const CONTEXT = 'morvia:windows-office-runtime'
const guidance =
  'Windows 办公运行时：先调用 load_workspace_dependencies 获取已提供的 Python／Node 路径。当前 Windows 的受限 PowerShell 中，直接使用 & 调用外部程序可能无输出、也不产生文件；这不能视为运行成功。执行已授权的工作区脚本时，使用同一个 pwsh 工具中的 Start-Process -Wait -PassThru -WindowStyle Hidden，并将标准输出和错误重定向到当前会话工作区内的独立文件，再读取日志。正确引用带空格的每个参数，避免重复拼接工作目录。核对目标文件存在、非空且可由对应库重新打开，再交付链接；不要只写脚本或凭空退出码宣称生成完成。遇到明确的沙箱拒绝，遵守原审批流程，不改为更宽权限、不访问工作区外的私有文件。'

/** Tells every agent on Windows how the office scripts are run there. */
export function installWindowsOfficeGuidance(ctx: HostContext, platform: NodeJS.Platform): Off | undefined {
  if (platform !== 'win32') return undefined
  // Awaits the rest of the chain first, so the text goes after the contexts gathered there and
  // replaces one of the same name instead of doubling it.
  return ctx.on('system-prompt/assemble', async (_assembly, _input, next) =>
    withContext(await next(), CONTEXT, guidance),
  )
}
