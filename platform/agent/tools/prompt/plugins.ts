import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { readCapped, usableFile } from '#platform/node/index.ts'
import type { AssemblyInput, HostContext, HostPlugin, PromptContext } from '../../contract.ts'
import { defineTool } from '../../tool.ts'
import { decodePart } from '../files/text.ts'
import { standardPersona } from './standard-persona.ts'

/** Adds a text that is made anew for every turn, behind what stands there already. */
function eachTurn(ctx: HostContext, name: string, text: (input: AssemblyInput) => Promise<string> | string) {
  ctx.on('system-prompt/assemble', async (_assembly, input, next) => {
    const assembly = await next()
    const made: PromptContext = { name, text: await text(input) }
    const others = assembly.contexts.filter(context => context.name !== name)
    return { ...assembly, contexts: made.text ? [...others, made] : others }
  })
}

type PersonaSettings = { prefix?: string; complete?: boolean; includeRuntimeContext?: boolean } | undefined

/** Who the helper is. `complete` takes the text for the whole prompt, without what is said of the place of work. */
export const persona: HostPlugin<PersonaSettings> = {
  name: 'persona',
  inject: ['systemPrompt'],
  apply(ctx, config) {
    ctx.use('systemPrompt').context({ name: 'persona', order: 0, text: config?.prefix ?? standardPersona })
    if (config?.complete || config?.includeRuntimeContext === false) return
    eachTurn(ctx, 'workplace', ({ agent: { session } }) =>
      [
        `工作文件夹：${session.workspace}`,
        '用户发来的文件在其中的 attachments/。做好的文件写在工作文件夹里，用相对路径。',
      ].join('\n'),
    )
  },
}

/**
 * The day is part of most answers here: weekdays, holidays, seasons. Not the hour: a model that finds the same text
 * again needn't be paid for reading it.
 */
export const timeContext: HostPlugin = {
  name: 'time-context',
  apply(ctx) {
    eachTurn(ctx, 'time', () => `今天是${new Date().toLocaleDateString('zh-CN', { dateStyle: 'full' })}。`)
  },
}

const instructionsFile = 'INSTRUCTIONS.md'

/** What the user has written down for every conversation in a workspace. */
export const agentInstructions: HostPlugin<{ maxBytes?: number } | undefined> = {
  name: 'agent-instructions',
  apply(ctx, config) {
    eachTurn(ctx, 'instructions', async ({ agent: { session } }) => {
      const path = join(session.workspace, instructionsFile)
      // A link could lead to what the file tools keep closed.
      if (!(await usableFile(path))) return ''
      const bytes = await readCapped(path, config?.maxBytes ?? 65_536).catch(() => null)
      if (!bytes) return `工作文件夹中的 ${instructionsFile} 过长或打不开，没有读入。请提醒用户。`
      const text = decodePart(bytes).trim()
      return text && `用户写在 ${instructionsFile} 中的长期要求：\n${text}`
    })
  },
}

const onPath = (names: readonly string[], variables: Readonly<Record<string, string | undefined>>) =>
  (variables.PATH ?? variables.Path ?? '')
    .split(delimiter)
    .flatMap(folder => names.map(name => join(folder, name)))
    // The system's own stand-in for a missing program only opens a shop.
    .find(path => !path.includes('WindowsApps') && existsSync(path))

/** Tells where the programs lie that scripts of the skills need. */
export const toolWorkspaceDependencies: HostPlugin = {
  name: 'tool-workspace-dependencies',
  inject: ['tools'],
  apply(ctx) {
    ctx.use('tools').register(
      defineTool<object, string>({
        name: 'load_workspace_dependencies',
        label: '查看运行环境',
        description: '给出这台电脑上可以用来运行脚本的 Node 和 Python 的位置。',
        parameters: {},
        execute() {
          const python = onPath(process.platform === 'win32' ? ['python.exe', 'py.exe'] : ['python3'], process.env)
          return [
            `Node：${process.execPath}（${process.version}），命令中直接写 node`,
            `Python：${python ?? '这台电脑上没有，请改用 Node'}`,
          ].join('\n')
        },
      }),
    )
  },
}
