/*
 * Finds the workspaces a user belongs to and turns a call into a desk: the workspace, its records,
 * the caller's member row and the current time. Membership is read from the member rows inside
 * each workspace, so both the lookup and the check in `enter` go through `recordsOf`. Opened
 * record sets and last-seen times are held in memory for as long as the object returned by
 * `createDesks` lives.
 */
import { isId } from '#common/checks.ts'
import type { Core } from '../core/core.ts'
import { type Call, refusal } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { createRecords, type Desk, type Records, type Row, type Workspace } from './records.ts'
import { fillShop } from './shop/index.ts'
import { settleTalks } from './talks.ts'

/** The workspaces of all users. A user's first visit opens a bakery, and beside it a shop without anything. */
export function createDesks({ store, clock }: Pick<Core, 'store' | 'clock'>) {
  const workspaces = store.table<Workspace>('console-workspaces')
  // One `Records` for each workspace id, so that all callers work on the same object.
  const opened = new Map<string, Records>()
  const presence = new Map<string, number>()

  function recordsOf({ id }: Workspace): Records {
    const records = opened.get(id) ?? createRecords({ table: store.table<Row>(`console/${id}`), clock })
    opened.set(id, records)
    return records
  }
  const memberOf = (workspace: Workspace, user: string) =>
    recordsOf(workspace)
      .list('member')
      .find(({ data }) => data.user_id === user)

  function workspacesOf(user: string): Workspace[] {
    const mine = workspaces.all().filter(workspace => memberOf(workspace, user))
    if (mine.length) return mine
    // The member row is what makes the next call find these workspaces; without it, each visit
    // would open two more.
    return ['小满面包房', '小满咖啡（筹备中）'].map((name, index) => {
      const workspace = workspaces.put({ id: newId(), name })
      const records = recordsOf(workspace)
      records.add('member', '小满', { user_id: user, role_id: 'owner' })
      if (index === 0) fillShop(records, user, clock())
      return workspace
    })
  }

  return {
    workspacesOf,
    recordsOf,
    all: () => workspaces.all(),
    /** Fails for a workspace that the caller is no member of. */
    enter({ user, headers }: Pick<Call, 'user' | 'headers'>): Desk {
      const wanted = headers['x-private-customer-workspace']
      const mine = workspacesOf(user.id)
      // Without the header the first workspace is taken. A header that matches none of the
      // caller's workspaces leads to the 403 and doesn't fall back to the first.
      const workspace = wanted === undefined ? mine[0] : mine.find(({ id }) => isId(wanted) && id === wanted)
      const me = workspace && memberOf(workspace, user.id)
      if (!workspace || !me) throw refusal(403, '你没有权限访问该企业')
      const records = recordsOf(workspace)
      const desk = { workspace, records, me, userId: user.id, now: clock() }
      settleTalks(desk)
      return desk
    },
    here: ({ id }: Row<'member'>) => void presence.set(id, clock()),
    /** Colleagues of the sample shop say of themselves whether they are there. */
    isOnline: ({ id, data }: Row<'member'>) => data.online === true || (presence.get(id) ?? 0) > clock() - 90_000,
  }
}

export type Desks = ReturnType<typeof createDesks>
