/*
 * Keeps the workspaces of the console and turns a request into a desk: one workspace, its records
 * and the member who asks. Membership isn't stored with the workspace but read from its `member`
 * records, so a lookup goes through the records of every workspace. `enter` is the way in for
 * requests; it also brings a workspace up to date and remembers it for `latest`. Workspaces live
 * in the store, whereas opened records, presence and the last workspace live in memory and start
 * empty with the process.
 */
import { isId } from '#common/checks.ts'
import type { Core } from '../../core/core.ts'
import { type Call, refusal } from '../../core/route.ts'
import { newId } from '../../core/secrets.ts'
import { DAY } from '../days.ts'
import { settleTalks } from '../inbox/answers.ts'
import { catchUp, openEmptyShop, openShop } from '../shop/index.ts'
import { learnNotes } from '../staff/learning.ts'
import type { Files } from './files.ts'
import { createRecords, type Desk, type Records, type Row, type Workspace } from './records.ts'

/** `until`: up to when the sample customers have come, in Unix seconds. */
type Kept = Workspace & { until?: number; closed?: true }

/**
 * A sign of life counts for 90 seconds; each call of `here` starts them again.
 */
const HERE_MS = 90_000

/** The workspaces of all users. A user's first visit opens a bakery, and beside it a shop that is still empty. */
export function createDesks({ store, clock }: Pick<Core, 'store' | 'clock'>, files: Files) {
  const workspaces = store.table<Kept>('console-workspaces')
  // One `Records` for each workspace, shared by all callers: the cursor and the list of changes
  // live inside it, so a second one would not tell of what was changed through the first.
  const opened = new Map<string, Records>()
  const presence = new Map<string, number>()
  let last: Workspace | undefined

  const tableOf = ({ id }: Workspace) => store.table<Row>(`console/${id}`)
  function recordsOf(workspace: Workspace): Records {
    const { id } = workspace
    const records = opened.get(id) ?? createRecords({ table: tableOf(workspace), clock })
    opened.set(id, records)
    return records
  }
  const memberOf = (workspace: Workspace, user: string) =>
    recordsOf(workspace)
      .list('member')
      .find(({ data }) => data.user_id === user)

  function workspacesOf(user: string, evenClosed = false): Workspace[] {
    const mine = workspaces.all().filter(workspace => memberOf(workspace, user))
    // Closed workspaces still count here. Somebody whose workspaces are all closed gets an empty
    // list, not a new pair of shops.
    if (!mine.length) {
      const bakery = { id: newId(), name: '小满面包房' }
      const empty = { id: newId(), name: '小满咖啡（筹备中）' }
      for (const workspace of [bakery, empty])
        recordsOf(workspace).add('member', '小满', { user_id: user, role_id: 'owner' })
      openEmptyShop(recordsOf(empty))
      tableOf(bakery).together(() =>
        openShop({ workspace: bakery, records: recordsOf(bakery), files, me: user, clock: clock() }),
      )
      // Only the bakery gets an `until`. For the empty shop `enter` takes the present moment
      // instead, so no time seems to have passed and no customers are caught up on.
      mine.push(workspaces.put({ ...bakery, until: Math.floor(clock() / 1000) }), workspaces.put(empty))
    }
    return mine.flatMap(({ id, name, closed }) => (closed && !evenClosed ? [] : { id, name }))
  }

  function deskOf(workspace: Workspace, me: Row<'member'>): Desk {
    return { workspace, records: recordsOf(workspace), me, userId: String(me.data.user_id), now: clock() }
  }

  return {
    workspacesOf: (user: string) => workspacesOf(user),
    recordsOf,
    /** Fails for a workspace that the caller is no member of. */
    enter({ user, headers }: Pick<Call, 'user' | 'headers'>, evenClosed = false): Desk {
      const wanted = headers['x-private-customer-workspace']
      const mine = workspacesOf(user.id, evenClosed)
      // Without the header the first workspace is taken. A header that fits none of the user's own
      // is refused below, without falling back to the first.
      const workspace = wanted === undefined ? mine[0] : mine.find(({ id }) => isId(wanted) && id === wanted)
      const me = workspace && memberOf(workspace, user.id)
      if (!workspace || !me) throw refusal(403, mine.length ? '你没有权限访问该企业' : '你目前没有可以进入的企业')
      const desk = deskOf(workspace, me)
      const now = Math.floor(desk.now / 1000)
      const { until = now } = workspaces.get(workspace.id) ?? {}
      if (now - until > DAY / 2) {
        catchUp(desk.records, until, now)
        // Moves `until` forward so that the next visit doesn't catch up on the same stretch again.
        workspaces.put({ ...workspace, until: now })
      }
      settleTalks(desk, files)
      learnNotes(desk)
      last = workspace
      return desk
    },
    rename({ id }: Workspace, name: string): Workspace {
      // Spreads the stored row first because the workspace handed in carries only `id` and `name`;
      // `until` would be lost otherwise.
      workspaces.put({ ...workspaces.get(id), id, name })
      return { id, name }
    },
    /** Nobody gets in any more. */
    close(workspace: Workspace) {
      workspaces.put({ ...workspace, closed: true })
    },
    /** The workspace that somebody was in last, at the desk of the member with this name. */
    latest(name?: string): Desk {
      const members = last ? recordsOf(last).list('member') : []
      const member = name === undefined ? members[0] : members.find(row => row.name === name)
      if (!last) throw refusal(409, 'Nobody has opened the console yet')
      if (!member) throw refusal(422, `Its members are ${members.map(row => row.name).join(', ')}`)
      return deskOf(last, member)
    },
    /** Lets every open screen look again. */
    tellAll(what: string) {
      for (const records of opened.values()) records.tell(what, '')
    },
    here: ({ id }: Row<'member'>) => void presence.set(id, clock()),
    /** Colleagues of the sample shop say of themselves whether they are there. */
    isOnline: ({ id, data }: Row<'member'>) => data.online === true || (presence.get(id) ?? 0) > clock() - HERE_MS,
  }
}

export type Desks = ReturnType<typeof createDesks>
