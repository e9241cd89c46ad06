import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { ToolViewProps } from '../../chat/contract.ts'

type Row = { id?: string; title: string; date?: string }
export type Result = {
  title: string
  /** Set for a batch of candidates, which aren't in the calendar yet. */
  batchId?: string
  rows: Row[]
  /** The total number, as `rows` may be truncated. */
  count: number
}

const titles: Record<string, string> = {
  read: '内容日历',
  save_batch: '候选选题已准备好',
  adopt: '已加入内容日历',
  schedule: '排期已更新',
  save_topic: '选题已保存',
  remove_topic: '已移出内容日历',
}

function recordIn(text: string): PlainRecord | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

const recordsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : undefined)
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
const rowOf = ({ id, title, date }: PlainRecord): Row => ({
  id: textOf(id),
  title: textOf(title) ?? '',
  date: textOf(date),
})

export const contentOf = ({ block }: ToolViewProps): string =>
  block.kind === 'settled' ? block.content.flatMap(part => (part.type === 'text' ? part.text : [])).join('\n') : ''

/** The ids named in the call, to find its topics in the answer, which contains the whole calendar. */
function namedIn(action: unknown, { topics, items, topic }: PlainRecord): unknown[] | undefined {
  if (action === 'adopt') return recordsOf(topics)?.map(({ id }) => id)
  if (action === 'schedule') return recordsOf(items)?.map(({ id }) => id)
  return isRecord(topic) ? [topic.id] : undefined
}

/** Summarises a finished call of the calendar's tool. Falls back to its arguments if the answer was truncated. */
export function resultOf(view: ToolViewProps): Result {
  const { block } = view
  const { action, input: given } = recordIn(block.kind === 'settled' ? block.call.argsRaw : block.argsRaw) ?? {}
  const input = isRecord(given) ? given : {}
  const saved = recordIn(contentOf(view))
  const title = titles[String(action)] ?? '导师陪跑'

  if (action === 'save_batch') {
    const batch = recordsOf(saved?.batches)?.find(({ id }) => id === input.id)
    const rows = (recordsOf(batch?.topics) ?? recordsOf(input.topics) ?? []).map(rowOf)
    return { title, batchId: textOf(batch?.id ?? input.id), rows, count: rows.length }
  }
  if (action === 'remove_topic') return { title, rows: [], count: 0 }
  const named = namedIn(action, input)
  const all = recordsOf(saved?.topics) ?? recordsOf(input.topics) ?? []
  const rows = all.filter(({ id }) => !named || named.includes(id)).map(rowOf)
  return { title, rows, count: named ? rows.length : Number(saved?.topicCount ?? rows.length) }
}
