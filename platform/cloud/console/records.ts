import type { ChannelCardContent, ChannelData } from '#common/channels/accounts.ts'
import type { OutreachRecord } from '#common/channels/outreach.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { PlatformCardType, SmartCardData } from '#common/console/cards.ts'
import type { ConversationData, ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerData } from '#common/console/customers.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { checkVersion, refusal } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import type { Table } from '../core/store.ts'
import type { Memory } from './staff/respond.ts'

/** A native card of an account. */
type CardData = Partial<{
  type: PlatformCardType
  channel_id: string
  description: string
  definition: ChannelCardContent['definition']
  /** The platform has deleted it. */
  ended: boolean
}>
/** Types of the data of some kinds; the other kinds store what clients send. */
type DataByKind = {
  auto_reach: OutreachRecord['data']
  card: CardData
  channel: ChannelData
  conversation: ConversationData
  customer: CustomerData
  mass_send: OutreachRecord['data']
  smart_card: SmartCardData
}
type DataOf<Kind extends string> = Kind extends keyof DataByKind ? DataByKind[Kind] : PlainRecord

export type Row<Kind extends string = string> = Omit<ConsoleRecord<DataOf<Kind>>, 'kind'> & {
  /** A kind that clients read, or one of the cloud's own. */
  kind: Kind
  created_at: number
  /** The record's place in a list that users have sorted. */
  position?: number
  /** The user who created it. Records with personal scope are shown to this user only. */
  owner?: string
  /** Of conversations. */
  messages?: ConversationMessage[]
  /** Of conversations: when the next step is due, in milliseconds. */
  due?: number
  /** Of conversations: what the AI staff member has learnt of the customer. */
  memory?: Memory
}

type Change = { cursor: number; at: number; kind: string; id: string }

const KEPT_CHANGES = 200
/** A screen's first poll also gets the changes of this time: it may have read its lists before them. */
const FIRST_LOOK_MS = 10_000

/** The record without the cloud's own members. */
export function publicRecord<Kind extends string>(row: Row<Kind>) {
  const { messages: _, due: __, position: ___, owner: ____, memory: _____, ...record } = row
  return record
}

/** All records of one workspace, whatever their kind. */
export function createRecords({ table, clock }: { table: Table<Row>; clock: () => number }) {
  const seconds = () => Math.floor(clock() / 1000)
  // Starts at the clock, which is ahead of every cursor of an earlier run.
  let cursor = seconds()
  const changes: Change[] = []

  function logChange(kind: string, id: string) {
    changes.push({ cursor: ++cursor, at: clock(), kind, id })
    changes.splice(0, changes.length - KEPT_CHANGES)
  }
  function put<Kind extends string>(row: Row<Kind>): Row<Kind> {
    table.put(row as Row)
    logChange(row.kind, row.id)
    return row
  }
  const find = <Kind extends string>(kind: Kind, id: unknown) => {
    const row = table.get(String(id))
    return row?.kind === kind ? (row as Row<Kind>) : undefined
  }
  const list = <Kind extends string>(kind: Kind) => table.all().filter(row => row.kind === kind) as Row<Kind>[]

  return {
    find,
    /** Oldest first. */
    list,
    get<Kind extends string>(kind: Kind, id: unknown): Row<Kind> {
      const row = find(kind, id)
      if (!row) throw refusal(404, '记录不存在或已删除')
      return row
    },
    add<Kind extends string>(
      kind: Kind,
      name: string,
      data: DataOf<Kind>,
      more: Partial<Omit<Row<Kind>, 'kind' | 'name' | 'data'>> = {},
    ): Row<Kind> {
      const now = seconds()
      return put<Kind>({
        id: newId(),
        kind,
        name,
        version: 1,
        created_at: now,
        updated_at: now,
        ...more,
        data,
      } as Row<Kind>)
    },
    /** Saves a user's change with an optimistic lock: `expected` is the version that the client has read. */
    save<Kind extends string>(row: Row<Kind>, expected: unknown, changes: Partial<Row<Kind>>): Row<Kind> {
      checkVersion(expected, row.version)
      return put({ ...row, ...changes, version: row.version + 1, updated_at: seconds() })
    },
    /** Changes a record without raising its version, so that no client's edit is refused over it. */
    touch: <Kind extends string>(row: Row<Kind>, changes: Partial<Row<Kind>>) => put({ ...row, ...changes }),
    remove({ kind, id }: Pick<Row, 'kind' | 'id'>) {
      table.remove(id)
      logChange(kind, id)
    },
    logChange,
    /** The changes since a poll's cursor. */
    since(after: number) {
      const isFirst = after === 0 || after > cursor
      const items = changes.filter(({ at, cursor }) => (isFirst ? at > clock() - FIRST_LOOK_MS : cursor > after))
      return { cursor, items: items.map(({ kind, id }) => ({ kind, id })) }
    },
  }
}

export type Records = ReturnType<typeof createRecords>

export type Workspace = { id: string; name: string }

/** What a console request works with: the caller's workspace, its records, and the caller as a member. */
export type Session = {
  workspace: Workspace
  records: Records
  me: Row<'member'>
  /** The account behind `me`. */
  userId: string
  now: number
}

/** What sets a kind of record apart from the others. */
export type KindRules = {
  /** Lists of this kind keep the users' own order; others begin with the newest. */
  ordered?: boolean
  /** Refuses data that can't be stored. */
  check?(records: Records, data: PlainRecord, id?: string): void
  /** The status of a new record. */
  status?: string
  /** The data to store, where the cloud itself keeps a part of what was sent. */
  stored?(data: PlainRecord, before?: Row): PlainRecord
  /** What a new record brings along. */
  afterCreate?(records: Records, row: Row, sent: PlainRecord): void
  /** Members that answers have beside the stored data. */
  derived?(records: Records, row: Row): PlainRecord
  /** Removes what depends on the record, or refuses the deletion. */
  beforeDelete?(records: Records, row: Row, dropFile: (asset: unknown) => void): void
}
