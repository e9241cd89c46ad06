/*
 * Adds up the sizes of the user's assets against a fixed allowance, and counts telemetry events
 * without storing them.
 */
import { type Routes, refusal, route } from '../core/route.ts'

const ROOM = 5 * 1024 ** 3

/** Storage usage, and telemetry. */
export const usageRoutes: Routes = ({ assets }) => [
  route({
    method: 'GET',
    path: '/v1/storage/usage',
    handle({ user }) {
      // With no assets the sum starts and stays at 0. The warning needs more than 90% of ROOM,
      // which is 4.5 GiB.
      const used = assets.list(user.id).reduce((sum, { size }) => sum + size, 0)
      return { used_bytes: used, warning: used > 0.9 * ROOM, last_auto_cleanup_at: null, auto_cleanup_count_7d: 0 }
    },
  }),
  route({
    method: 'POST',
    path: '/v1/telemetry/events',
    handle({ body: { events } }) {
      if (!Array.isArray(events)) throw refusal(422, '统计内容无效')
      return { accepted: events.length }
    },
  }),
]
