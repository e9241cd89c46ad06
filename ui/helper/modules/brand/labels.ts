/*
 * Puts Chinese texts on two kinds of data before they are displayed. Plugin rows are matched by
 * module name against the table below, while skill candidates and skill calls use a mapping from
 * id to label passed in by the caller. Changes are made on copies, and a row, candidate or call
 * without a match is handed back as the same object.
 */
import { builtIn } from '#common/agent/names.ts'
import type { CandidateSource, PluginList, PluginRow, PluginText, ToolViewProps } from '../../chat/contract.ts'
import { rankByName } from '../../chat/rank.ts'

/**
 * The keys go through `builtIn` because rows are looked up by their full `moduleName`, not by the
 * short names written here.
 */
const labels: Record<string, readonly [title: string, description: string]> = Object.fromEntries(
  Object.entries({
    'vav-tool-schedule': ['提醒管理工具', '让 AI 创建、查看和修改会话中的提醒任务。'],
    'vav-plugin-market/tools': ['插件市场工具', '让 AI 查询已配置的插件市场。'],
    'vav-api-remote-access': ['远程访问控制', '按连接和接口控制远程访问权限。'],
    'vav-working-directory': ['会话工作目录', '保存会话当前工作目录，并提供给模型参考。'],
    'vav-tool-working-directory': ['工作目录工具', '让 AI 查看和切换当前会话的工作目录。'],
    'vav-harness-dev-context': ['运行环境上下文', '向模型提供当前运行环境的项目目录和网页地址。'],
    'vav-client-ui-deepseek-model-label-1017': ['模型版本标签', '为 DeepSeek Flash 模型显示当前版本标签。'],
    'vav-tool-workspace-dependencies': ['工作区依赖工具', '查询随包提供的 Python、Node.js 和 pnpm 运行环境路径。'],
    'vav-skill-office': ['办公文档技能', '提供 Word、PowerPoint、Excel 工作流与本地办公文档处理。'],
  } as const).map(([name, texts]) => [builtIn(name), texts]),
)

/** Adds a Chinese translation to a text that has none. */
function inChinese(current: PluginText | undefined, zh: string): PluginText {
  // A blank `zh`, such as ' ', counts as missing and is overwritten; other languages are kept.
  if (typeof current === 'object') return current.zh?.trim() ? current : { ...current, zh }
  // One Chinese character is enough for a plain string to count as translated.
  if (current && /[\u4e00-\u9fff]/.test(current)) return current
  // 'Office' becomes `{ zh, en: 'Office' }`; an empty or missing text yields just `{ zh }`.
  return current ? { zh, en: current } : { zh }
}

function labelledRow(row: PluginRow): PluginRow {
  // Checks own keys, so that a module called 'toString' doesn't pick up an inherited function.
  const texts = Object.hasOwn(labels, row.moduleName) ? labels[row.moduleName] : undefined
  if (!texts) return row
  const [title, description] = texts
  const { meta } = row
  return {
    ...row,
    meta: {
      ...meta,
      title: inChinese(meta.title ?? row.moduleName, title),
      description: inChinese(meta.description, description),
    },
  }
}

/** Adds Chinese titles and descriptions to the plugins that lack them. */
export const labelledPlugins = ({ entries, agentPresets, ...rest }: PluginList): PluginList => ({
  ...rest,
  entries: entries.map(labelledRow),
  ...(agentPresets && {
    agentPresets: agentPresets.map(preset => ({ ...preset, rows: preset.rows.map(labelledRow) })),
  }),
})

type Labels = Readonly<Record<string, string>>

/**
 * Accepts `unknown` because the name may come from parsed JSON, where it can be a number or
 * absent.
 */
const labelOf = (labels: Labels, name: unknown) =>
  typeof name === 'string' && Object.hasOwn(labels, name) ? labels[name] : undefined

/** Wraps a source of skills so that they are displayed and searched by their Chinese labels. */
export const labelledSource = (source: CandidateSource, labels: Labels): CandidateSource => ({
  async candidates(session, request) {
    // Asks for all candidates: the source doesn't know the labels, so passing on the user's words
    // could lose matches.
    const candidates = await source.candidates(session, { ...request, query: '' })
    // The request may have been aborted during the wait above.
    if (request.signal.aborted) return []
    const labelled = candidates.map(candidate => {
      const label = labelOf(labels, candidate.name)
      return label ? { ...candidate, label } : candidate
    })
    return rankByName(labelled, request.query)
  },
})

/** Replaces the skill's id by its label in a displayed call; the stored call stays unchanged. */
export function labelledCall(props: ToolViewProps, labels: Labels): ToolViewProps {
  const { phase, block } = props
  if (phase === 'preparing') return props
  // Returns null when there is nothing to replace, which lets the caller hand back the very same
  // props.
  const relabelled = (argsRaw: string) => {
    try {
      const given = JSON.parse(argsRaw)
      // `?.` is needed as the text 'null' parses without an error.
      const label = labelOf(labels, given?.name)
      return label ? JSON.stringify({ ...given, name: label }) : null
    } catch {
      return null
    }
  }
  // A settled block keeps its arguments inside `call`; a live one has them directly on the block.
  if (block.kind === 'settled') {
    const argsRaw = relabelled(block.call.argsRaw)
    return argsRaw === null ? props : { ...props, block: { ...block, call: { ...block.call, argsRaw } } }
  }
  const argsRaw = relabelled(block.argsRaw)
  return argsRaw === null ? props : { ...props, block: { ...block, argsRaw } }
}
