/*
 * Decides which workspace a console request works in and hands out a session bound to that
 * workspace's records and the caller's member row. Membership lives in each workspace's own table,
 * so finding a user's workspaces means looking through the members of all of them. `enter` goes
 * through that search, brings generated history up to date, and remembers the workspace for
 * `latest`. Opened records, presence and the last workspace are kept in memory only; the workspace
 * rows and members are in the store.
 */
import { isId } from '#common/checks.ts'
import type { Core } from '../core/core.ts'
import { type Call, refusal } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { DAY } from './days.ts'
import type { Files } from './files.ts'
import { settleTalks } from './inbox/answers.ts'
import { createRecords, type Records, type Row, type Session, type Workspace } from './records.ts'
import { catchUp, createEmptyShop, createSampleShop } from './sample-shop/index.ts'
import { learnNotes } from './staff/staff-records.ts'

/** `until`: the end of the generated history, in Unix seconds. */
type StoredWorkspace = Workspace & { until?: number; closed?: true }

/**
 * In milliseconds. A member seen at 10,000 counts as online until just before 100,000; at exactly
 * 100,000 the strict comparison in `isOnline` fails.
 */
const HERE_MS = 90_000

/** The workspaces of all users. A user's first visit creates two: a bakery with history, and an empty shop. */
export function createWorkspaces({ store, clock }: Pick<Core, 'store' | 'clock'>, files: Files) {
  const workspaces = store.table<StoredWorkspace>('console-workspaces')
  const opened = new Map<string, Records>()
  const presence = new Map<string, number>()
  let last: Workspace | undefined

  const tableOf = ({ id }: Workspace) => store.table<Row>(`console/${id}`)
  function recordsOf(workspace: Workspace): Records {
    const { id } = workspace
    // One `Records` per workspace id is reused, so `tellAll` reaches the same objects that
    // sessions hold.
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
    // Closed workspaces still count here, so a user who has closed them all is not given a new
    // pair.
    if (!mine.length) {
      const bakery = { id: newId(), name: '小满面包房' }
      const empty = { id: newId(), name: '小满咖啡（筹备中）' }
      for (const workspace of [bakery, empty])
        recordsOf(workspace).add('member', '小满', { user_id: user, role_id: 'owner' })
      createEmptyShop(recordsOf(empty))
      tableOf(bakery).together(() =>
        createSampleShop({ workspace: bakery, records: recordsOf(bakery), files, me: user, clock: clock() }),
      )
      // The workspace rows are stored last: if building the sample shop throws, neither is listed
      // and the next visit starts over. Only the bakery gets `until`, converted from milliseconds
      // to whole seconds.
      mine.push(workspaces.put({ ...bakery, until: Math.floor(clock() / 1000) }), workspaces.put(empty))
    }
    return mine.flatMap(({ id, name, closed }) => (closed && !evenClosed ? [] : { id, name }))
  }

  function sessionOf(workspace: Workspace, me: Row<'member'>): Session {
    return { workspace, records: recordsOf(workspace), me, userId: String(me.data.user_id), now: clock() }
  }

  return {
    workspacesOf: (user: string) => workspacesOf(user),
    recordsOf,
    /** Fails for a workspace that the caller is no member of. */
    enter({ user, headers }: Pick<Call, 'user' | 'headers'>, evenClosed = false): Session {
      const wanted = headers['x-private-customer-workspace']
      const mine = workspacesOf(user.id, evenClosed)
      // Without the header the first open workspace is taken; a malformed or foreign id finds
      // nothing and ends in the 403 below.
      const workspace = wanted === undefined ? mine[0] : mine.find(({ id }) => isId(wanted) && id === wanted)
      const me = workspace && memberOf(workspace, user.id)
      if (!workspace || !me) throw refusal(403, mine.length ? '你没有权限访问该企业' : '你目前没有可以进入的企业')
      const session = sessionOf(workspace, me)
      const now = Math.floor(session.now / 1000)
      // A workspace without `until`, such as the empty shop, gets a difference of 0 and therefore
      // no generated history.
      const { until = now } = workspaces.get(workspace.id) ?? {}
      if (now - until > DAY / 2) {
        catchUp(session.records, until, now)
        // Moving `until` forward keeps the next visit from generating the same stretch again.
        workspaces.put({ ...workspace, until: now })
      }
      settleTalks(session, files)
      learnNotes(session)
      last = workspace
      return session
    },
    rename({ id }: Workspace, name: string): Workspace {
      // Spreading the stored row first keeps `until` and `closed` through a rename.
      workspaces.put({ ...workspaces.get(id), id, name })
      return { id, name }
    },
    /** Closes a workspace for all its members. */
    close(workspace: Workspace) {
      workspaces.put({ ...workspace, closed: true })
    },
    /** A session in the workspace that was entered last, as the member with this name. */
    latest(name?: string): Session {
      const members = last ? recordsOf(last).list('member') : []
      const member = name === undefined ? members[0] : members.find(row => row.name === name)
      // Checked before the member, because with no workspace entered the member list is empty too.
      if (!last) throw refusal(409, 'Nobody has opened the console yet')
      if (!member) throw refusal(422, `Its members are ${members.map(row => row.name).join(', ')}`)
      return sessionOf(last, member)
    },
    /** Reports a change to every open screen. */
    tellAll(what: string) {
      for (const records of opened.values()) records.logChange(what, '')
    },
    here: ({ id }: Row<'member'>) => void presence.set(id, clock()),
    /** The sample shop's colleagues have a fixed presence. */
    isOnline: ({ id, data }: Row<'member'>) => data.online === true || (presence.get(id) ?? 0) > clock() - HERE_MS,
  }
}

export type Workspaces = ReturnType<typeof createWorkspaces>
