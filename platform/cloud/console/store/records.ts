import type { ChannelCardContent, ChannelData } from '#common/channels/accounts.ts'
import type { OutreachRecord } from '#common/channels/outreach.ts'
import type { PlainRecord } from '#common/checks.ts'
import type { PlatformCardType, SmartCardData } from '#common/console/cards.ts'
import type { ConversationData, ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerData } from '#common/console/customers.ts'
import type { ConsoleRecord } from '#common/console/records.ts'
import { checkVersion, refusal } from '../../core/route.ts'
import { newId } from '../../core/secrets.ts'
import type { Table } from '../../core/store.ts'
import type { Memory } from '../staff/respond.ts'

/** A native card of an account. */
type CardData = Partial<{
  type: PlatformCardType
  channel_id: string
  description: string
  definition: ChannelCardContent['definition']
  /** The platform has taken it away. */
  ended: boolean
}>
/** What is known of the data of some kinds; that of the others is whatever was saved. */
type Known = {
  auto_reach: OutreachRecord['data']
  card: CardData
  channel: ChannelData
  conversation: ConversationData
  customer: CustomerData
  mass_send: OutreachRecord['data']
  smart_card: SmartCardData
}
export type DataOf<Kind extends string> = Kind extends keyof Known ? Known[Kind] : PlainRecord

export type Row<Kind extends string = string> = Omit<ConsoleRecord<DataOf<Kind>>, 'kind'> & {
  /** A kind that screens read, or one of the cloud's own. */
  kind: Kind
  created_at: number
  /** Where somebody has put it in its list. */
  position?: number
  /** Whoever made it; what is personal is shown to nobody else. */
  owner?: string
  /** Of conversations. */
  messages?: ConversationMessage[]
  /** Of conversations: when something is to happen in it, in milliseconds. */
  due?: number
  /** Of conversations: what the staff member in it knows. */
  memory?: Memory
}

type Change = { cursor: number; at: number; kind: string; id: string }

const KEPT_CHANGES = 200
/** A screen that has just begun to look may have read its lists this long ago. */
const FIRST_LOOK_MS = 10_000

/** As screens read it. */
export function shown<Kind extends string>(row: Row<Kind>) {
  const { messages: _, due: __, position: ___, owner: ____, memory: _____, ...record } = row
  return record
}

/** All records of one workspace, whatever their kind. */
export function createRecords({ table, clock }: { table: Table<Row>; clock: () => number }) {
  const seconds = () => Math.floor(clock() / 1000)
  // Ahead of all that an earlier run has told.
  let cursor = seconds()
  const changes: Change[] = []

  function tell(kind: string, id: string) {
    changes.push({ cursor: ++cursor, at: clock(), kind, id })
    changes.splice(0, changes.length - KEPT_CHANGES)
  }
  function put<Kind extends string>(row: Row<Kind>): Row<Kind> {
    table.put(row as Row)
    tell(row.kind, row.id)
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
    /** A change that somebody makes on the version that they have read. */
    save<Kind extends string>(row: Row<Kind>, expected: unknown, changes: Partial<Row<Kind>>): Row<Kind> {
      checkVersion(expected, row.version)
      return put({ ...row, ...changes, version: row.version + 1, updated_at: seconds() })
    },
    /** What happens to a record by itself: nobody who is editing it is refused for that. */
    touch: <Kind extends string>(row: Row<Kind>, changes: Partial<Row<Kind>>) => put({ ...row, ...changes }),
    remove({ kind, id }: Pick<Row, 'kind' | 'id'>) {
      table.remove(id)
      tell(kind, id)
    },
    tell,
    /** What has changed since a screen looked last. */
    since(after: number) {
      const isFirst = after === 0 || after > cursor
      const items = changes.filter(({ at, cursor }) => (isFirst ? at > clock() - FIRST_LOOK_MS : cursor > after))
      return { cursor, items: items.map(({ kind, id }) => ({ kind, id })) }
    },
  }
}

export type Records = ReturnType<typeof createRecords>

export type Workspace = { id: string; name: string }

/** Where a request works: one workspace, as one of its members sees it. */
export type Desk = {
  workspace: Workspace
  records: Records
  me: Row<'member'>
  /** The account behind `me`. */
  userId: string
  now: number
}
