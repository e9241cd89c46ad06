import { channelPlatforms } from '#common/console/platforms.ts'
import { type Route, route } from '../../core/route.ts'
import type { Access } from '../access.ts'
import type { Desks } from '../desk.ts'
import { consoleRoot, type On } from '../on.ts'

/** Who may use the console, where, and what has changed meanwhile. */
export const accessRoutes = (on: On, desks: Desks, access: Access): Route[] => [
  route({ method: 'GET', path: `${consoleRoot}/capabilities`, handle: () => ({ access: access.level }) }),
  route({
    method: 'GET',
    path: `${consoleRoot}/workspaces`,
    handle: ({ user }) => ({ items: desks.workspacesOf(user.id) }),
  }),
  on('POST', '/bootstrap', ({ workspace }) => ({
    workspace,
    permissions: { menus: access.menus },
    channels: channelPlatforms.map(([id, name]) => ({ id, name })),
  })),
  on('POST', '/presence', ({ me }) => desks.here(me)),
  on('GET', '/events', ({ records }, { query }) => records.since(Number(query.get('after') ?? 0))),
  on('GET', '/members', ({ records }) => ({
    items: records.list('member').map(member => {
      const { id, name, data } = member
      return { id, name, user_id: data.user_id, online: desks.isOnline(member) }
    }),
  })),
]
