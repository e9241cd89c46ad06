/*
 * Keeps the rules that differ between kinds of record, and the two functions that read them for
 * lists and answers. An entry can say whether the list has a stored order, which values are worked
 * out for an answer, what data must satisfy and what happens before a deletion. A refusal thrown
 * by a rule carries the status and the text for the member.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { RecordKind } from '#common/console/records.ts'
import { recordsIn, refusal } from '../core/route.ts'
import { dateTime } from './days.ts'
import { flowKind } from './flows.ts'
import { type KindRules, publicRecord, type Records, type Row, type Session } from './records.ts'
import { staffKinds } from './staff/staff-records.ts'

/** The rules for each kind of record; kinds without an entry have none. */
export const kinds: Readonly<Record<string, KindRules>> = {
  channel: { ordered: true },
  customer: { derived: (_, { created_at }) => ({ created_at: dateTime(created_at) }) },
  tag: {
    ordered: true,
    // Counted anew for each answer and not stored, so it needs no upkeep when customers gain or
    // lose the tag.
    derived: (records, { id }) => ({
      usage_count: records.list('customer').filter(({ data }) => data.tag_ids?.includes(id)).length,
    }),
    beforeDelete(records, { id }) {
      for (const customer of records.list('customer')) {
        const { tag_ids = [] } = customer.data
        if (!tag_ids.includes(id)) continue
        // Uses touch, so that deleting a tag doesn't put a member's open edit of the customer in
        // conflict.
        records.touch(customer, { data: { ...customer.data, tag_ids: tag_ids.filter(tag => tag !== id) } })
      }
    },
  },
  tag_group: {
    ordered: true,
    beforeDelete(records, { id }) {
      for (const tag of records.list('tag')) {
        // The tags outlive their group and become ungrouped, whereas a group of quick replies
        // can't be deleted until it is empty.
        if (tag.data.group_id === id) records.touch(tag, { data: { ...tag.data, group_id: '' } })
      }
    },
  },
  quick_group: {
    ordered: true,
    beforeDelete(records, { id }) {
      const left = records.list('quick_reply').filter(({ data }) => data.group_id === id).length
      if (left > 0) throw refusal(422, `分组中还有${left}条快捷回复，请先删除`)
    },
  },
  quick_reply: { ordered: true },
  smart_card: {
    status: 'active',
    check(_, data) {
      if (!(data.platform && data.channel_id && data.message_type)) throw refusal(422, '请选择渠道、账号和卡片类型')
      const { send_mode, card_ids, default_card_id, mappings } = data
      const cards =
        send_mode === 'attribute' ? [default_card_id, ...recordsIn(mappings).map(({ card_id }) => card_id)] : card_ids
      // One usable card is enough: in attribute mode an empty default with a mapping to card c1
      // gives ['', 'c1'] and passes. The array test catches card_ids that are missing or
      // malformed.
      if (!(Array.isArray(cards) && cards.some(Boolean))) throw refusal(422, '请选择要发送的卡片')
    },
  },
  automation: flowKind,
  ...staffKinds,
  field: {
    ordered: true,
    check(records, { key }, id) {
      // Leaves out the record itself, or saving a field with its key unchanged would be refused.
      const isTaken = records.list('field').some(field => field.id !== id && field.data.key === key)
      if (isTaken) throw refusal(409, '该字段名称已存在，请换一个')
    },
    beforeDelete(_, { data }) {
      // withContacts reads these three keys to work out contact details and lead status.
      if (['tel', 'weixin', 'manual_tag_resource'].includes(String(data.key))) throw refusal(422, '系统字段不能删除')
    },
  },
}

/** The records of a kind that a member may see. In lists with a stored order new records come last. */
export function inOrder<Kind extends string>(
  { records, userId }: Pick<Session, 'records' | 'userId'>,
  kind: Kind,
): Row<Kind>[] {
  const rows = records
    .list(kind)
    .filter(({ data, owner }) => (data as PlainRecord).scope !== 'personal' || owner === userId)
  // Records without a position sort last and keep their list order among themselves. The filter
  // above made a new array, so sorting or reversing it leaves the store's list alone.
  const place = ({ position = Number.MAX_SAFE_INTEGER }: Row<Kind>) => position
  return kinds[kind]?.ordered ? rows.sort((one, other) => place(one) - place(other)) : rows.reverse()
}

/** A record as answers carry it. The contract's requests admit known kinds only, hence the cast. */
export function recordView<Kind extends string>(records: Records, row: Row<Kind>) {
  const view = { ...publicRecord(row), kind: row.kind as Kind & RecordKind }
  const added = kinds[row.kind]?.derived?.(records, row as Row)
  // Derived values are spread last and replace stored ones of the same name.
  return added ? { ...view, data: { ...view.data, ...added } } : view
}
