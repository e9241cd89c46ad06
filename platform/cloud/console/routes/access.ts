/*
 * Tells a console page its access level, its workspaces, menus and channels, who is online and
 * what has happened since it last asked. The two handlers registered with besideDesks take no
 * desk; the others work on the desk that `on` hands them. Presence goes through `desks` both when
 * a member reports it and when the member list is read. The visitors are optional, so without them
 * the routes answer from the records alone.
 */
import { channelPlatforms } from '#common/console/platforms.ts'
import type { Route } from '../../core/route.ts'
import { besideDesks, type On } from '../console-route.ts'
import type { createVisitors } from '../inbox/visitors.ts'
import type { Access } from '../store/access.ts'
import type { Desks } from '../store/desk.ts'
import { menusOf } from '../team/permissions.ts'

/** Who may use the console, where, and what has changed meanwhile. */
export const accessRoutes = (
  on: On,
  { desks, access, visitors }: { desks: Desks; access: Access; visitors?: ReturnType<typeof createVisitors> },
): Route[] => [
  besideDesks('GET', '/capabilities', () => ({ access: access.level })),
  besideDesks('GET', '/workspaces', ({ user }) => ({ items: desks.workspacesOf(user.id) })),
  on('POST', '/bootstrap', desk => ({
    workspace: desk.workspace,
    permissions: { menus: menusOf(desk, access) },
    channels: channelPlatforms.map(([id, name]) => ({ id, name })),
  })),
  on('POST', '/presence', ({ me }) => desks.here(me)),
  on('GET', '/events', (desk, { query }) => {
    // Comes before the read, so that anything it changes in the records can already be part of
    // this answer. Without `after` the read starts from 0.
    visitors?.come(desk)
    return desk.records.since(Number(query.get('after') ?? 0))
  }),
  on('GET', '/members', desk => {
    // The inbox asks this twice a minute.
    visitors?.look(desk)
    const items = desk.records.list('member').map(member => {
      const { id, name, data } = member
      return { id, name, user_id: String(data.user_id), online: desks.isOnline(member) }
    })
    return { items }
  }),
]
