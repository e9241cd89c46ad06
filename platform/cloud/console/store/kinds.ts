import type { PlainRecord } from '#common/checks.ts'
import type { RecordKind } from '#common/console/records.ts'
import { refusal } from '../../core/route.ts'
import { dateTime } from '../days.ts'
import { flowKind } from '../flows/kind.ts'
import { staffKinds } from '../staff/kinds.ts'
import { type Desk, type Records, type Row, shown } from './records.ts'

export type Kind = {
  /** Its list stands as somebody has arranged it; others begin with the newest. */
  byHand?: boolean
  /** Refuses what can't be stored. */
  check?(records: Records, data: PlainRecord, id?: string): void
  /** The status of a new record. */
  status?: string
  /** What is stored of what somebody sends, where the cloud itself keeps a part. */
  keeps?(data: PlainRecord, before?: Row): PlainRecord
  /** What a new record brings along. */
  made?(records: Records, row: Row, sent: PlainRecord): void
  /** What an answer tells beyond what was saved. */
  adds?(records: Records, row: Row): PlainRecord
  /** What a deletion takes along, or why it can't be. */
  goes?(records: Records, row: Row, dropFile: (asset: unknown) => void): void
}

/** What sets a kind of record apart from all others. */
export const kinds: Readonly<Record<string, Kind>> = {
  channel: { byHand: true },
  customer: { adds: (_, { created_at }) => ({ created_at: dateTime(created_at) }) },
  tag: {
    byHand: true,
    adds: (records, { id }) => ({
      usage_count: records.list('customer').filter(({ data }) => data.tag_ids?.includes(id)).length,
    }),
    goes(records, { id }) {
      for (const customer of records.list('customer')) {
        const { tag_ids = [] } = customer.data
        if (!tag_ids.includes(id)) continue
        records.touch(customer, { data: { ...customer.data, tag_ids: tag_ids.filter(tag => tag !== id) } })
      }
    },
  },
  tag_group: {
    byHand: true,
    goes(records, { id }) {
      for (const tag of records.list('tag')) {
        if (tag.data.group_id === id) records.touch(tag, { data: { ...tag.data, group_id: '' } })
      }
    },
  },
  quick_group: {
    byHand: true,
    goes(records, { id }) {
      const left = records.list('quick_reply').filter(({ data }) => data.group_id === id).length
      if (left > 0) throw refusal(422, `分组中还有${left}条快捷回复，请先删除`)
    },
  },
  quick_reply: { byHand: true },
  smart_card: { status: 'active' },
  automation: flowKind,
  ...staffKinds,
  field: {
    byHand: true,
    check(records, { key }, id) {
      const isTaken = records.list('field').some(field => field.id !== id && field.data.key === key)
      if (isTaken) throw refusal(409, '该字段名称已存在，请换一个')
    },
    goes(_, { data }) {
      if (['tel', 'weixin', 'manual_tag_resource'].includes(String(data.key))) throw refusal(422, '系统字段不能删除')
    },
  },
}

/** All that a member may see of a kind. Arranged by hand, what is new comes last. */
export function inOrder<Kind extends string>(
  { records, userId }: Pick<Desk, 'records' | 'userId'>,
  kind: Kind,
): Row<Kind>[] {
  const rows = records
    .list(kind)
    .filter(({ data, owner }) => (data as PlainRecord).scope !== 'personal' || owner === userId)
  const place = ({ position = Number.MAX_SAFE_INTEGER }: Row<Kind>) => position
  return kinds[kind]?.byHand ? rows.sort((one, other) => place(one) - place(other)) : rows.reverse()
}

/** As screens read it: the requests' rows let no kind through that they don't know. */
export function recordView<Kind extends string>(records: Records, row: Row<Kind>) {
  const view = { ...shown(row), kind: row.kind as Kind & RecordKind }
  const added = kinds[row.kind]?.adds?.(records, row as Row)
  return added ? { ...view, data: { ...view.data, ...added } } : view
}
