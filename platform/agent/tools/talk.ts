/*
 * Registers three tools through which the model turns to the user: one puts a question and waits
 * for the answer, one renders a plan as text, one grants a file. Each `apply` registers its tool,
 * and the work happens in `execute` when the model calls it. The string that `execute` returns is
 * the tool's result, while a thrown `Failure` carries a sentence on what stood in the way. Nothing
 * is remembered here between calls, so a plan has to arrive whole each time.
 */
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { Failure } from '#common/failure.ts'
import type { HostPlugin } from '../contract.ts'
import { defineTool } from '../contract.ts'
import { createAccess, shownPath } from './access/index.ts'
import { withFile } from './files/kinds.ts'

type Choice = { label: string; description?: string }

/** Asks the user a question with choices; a free answer is possible, too. */
export const toolAskUser: HostPlugin = {
  name: 'tool-ask-user',
  inject: ['tools', 'interactions', 'permissionPresets'],
  apply(ctx) {
    ctx.use('tools').register(
      defineTool<{ question: string; choices?: Choice[]; multiple?: boolean }, string>({
        name: 'ask_user',
        label: '向你提问',
        description:
          '只在缺少的信息会改变结果、而且从文件和资料中查不到时，向用户问一个问题。一次只问一件事，给 2 到 5 个选项，用户也可以自己写。',
        parameters: {
          question: { type: 'string', required: true, minLength: 2, maxLength: 500 },
          choices: {
            type: 'array',
            maxItems: 8,
            description: '可以直接点选的答案',
            items: {
              type: 'object',
              properties: {
                label: { type: 'string', required: true, minLength: 1, maxLength: 80 },
                description: { type: 'string', maxLength: 200, description: '一句补充说明' },
              },
            },
          },
          multiple: { type: 'boolean', description: '可以选几个' },
        },
        async execute({ question, choices = [], multiple = false }, exec) {
          // The policy is looked up in each call, so a preset changed during the conversation
          // counts from the next question on. The check comes before `ask`, so that no question is
          // opened in a conversation that may not have one.
          if (ctx.use('permissionPresets').policy(exec.agent.session) === 'never')
            throw new Failure(
              '这段对话不能提问。请按最稳妥的假设继续，并在回答中写明假设；要求了格式的，仍按那个格式回答',
            )
          const asked = { kind: 'question' as const, question, choices, multiple }
          const answer = await ctx.use('interactions').ask(exec, asked)
          // Answers are a union with other kinds, such as approvals; past this line `choices` and
          // `text` can be read.
          if (answer.kind !== 'question') throw new Failure('用户没有回答')
          // Picked labels come first, then the user's own words, trimmed. Choices ['A'] with the
          // text ' B ' give “用户回答：A、B”. Blank text adds nothing, and if no label was picked
          // either, the list is empty and counts as a skipped question.
          const words = [...answer.choices, ...(answer.text?.trim() ? [answer.text.trim()] : [])]
          return words.length ? `用户回答：${words.join('、')}` : '用户跳过了这个问题，请按最稳妥的假设继续'
        },
      }),
    )
  },
}

/**
 * This one list feeds both the type of `Item` and the `enum` of the schema. A state added here
 * also needs an entry in `marks`, or the lookup in `execute` no longer compiles.
 */
const states = ['pending', 'in_progress', 'done'] as const
type Item = { text: string; status: (typeof states)[number] }
const marks = { pending: '[ ]', in_progress: '[进行中]', done: '[x]' }

/** The plan of longer work as a list of steps. The page shows the latest one. */
export const toolTodo: HostPlugin<{ allowParallelInProgress?: boolean } | undefined> = {
  name: 'tool-todo',
  inject: ['tools'],
  apply(ctx, config) {
    ctx.use('tools').register(
      defineTool<{ items: Item[] }, string>({
        name: 'todo',
        label: '更新计划',
        description:
          '三步以上的工作先列出步骤，每完成一步就更新。每次给出整份清单，同时只有一步是 in_progress。简单的问题不要用。',
        parameters: {
          items: {
            type: 'array',
            required: true,
            minItems: 1,
            maxItems: 20,
            items: {
              type: 'object',
              properties: {
                text: { type: 'string', required: true, minLength: 1, maxLength: 120, description: '用户看得懂的一步' },
                status: { type: 'string', required: true, enum: states },
              },
            },
          },
        },
        execute({ items }) {
          const busy = items.filter(({ status }) => status === 'in_progress').length
          // Two busy steps are refused unless the plugin is configured to allow them; without any
          // config the limit holds. No busy step at all is accepted.
          if (busy > 1 && !config?.allowParallelInProgress) throw new Failure('同时只能有一步是 in_progress')
          return items.map(({ text, status }) => `${marks[status]} ${text}`).join('\n')
        },
      }),
    )
  },
}

/** Hands a finished file to the user as a card. */
export const toolPresent: HostPlugin = {
  name: 'tool-present',
  inject: ['tools', 'skills', 'environment', 'permissionPresets', 'interactions'],
  apply(ctx) {
    const access = createAccess(ctx)
    ctx.use('tools').register(
      defineTool<{ path: string; title?: string }, string>({
        name: 'present',
        label: '交付文件',
        description: '把做好的文件作为卡片交给用户，用户可以打开和保存。每个成品交一次，不要在回答中重复它的全部内容。',
        parameters: {
          path: { type: 'string', required: true, minLength: 1, maxLength: 1000 },
          title: { type: 'string', maxLength: 80, description: '卡片上的名称，默认是文件名' },
        },
        async execute({ path, title }, exec) {
          const real = await access.toRead(path, exec)
          const status = await withFile(path, () => stat(real))
          // Both checks stand before the grant, so a folder or an empty file never becomes a card.
          if (!status.isFile()) throw new Failure('只能交付文件，不能交付文件夹')
          if (status.size === 0) throw new Failure('这个文件是空的，请先写入内容')
          // `||` rather than `??`, because a title of blanks is trimmed to an empty string and
          // must fall back to the file name as well.
          exec.grant(real, { name: title?.trim() || basename(real), presented: true })
          return `已交给用户：${shownPath(exec.agent.session.workspace, real)}`
        },
      }),
    )
  },
}
