import type { Order } from '../core/orders.ts'
import { type Call, type Routes, refusal, route } from '../core/route.ts'

/** Refuses web pages, which reach this machine through its browsers. They send an Origin or a foreign Host. */
export function refusePages({ headers }: Pick<Call, 'headers'>) {
  const direct = /^127\.0\.0\.1(:\d+)?$/.test(headers.host ?? '') && headers.origin === undefined
  if (!direct) throw refusal(403, 'Only programs on this machine may give orders')
}

/**
 * Orders for the local cloud by hand, as JSON (see core/orders.ts):
 * `curl <origin>/~orders -d '{"do":"sign-in","status":"confirmed"}'`
 */
export const orderRoutes: Routes = ({ orders, counts, seen }) => [
  route({
    method: 'GET',
    path: '/~orders',
    open: true,
    handle(call) {
      refusePages(call)
      return { orders: orders.list(), counts, requests: seen.slice(-100) }
    },
  }),
  route({
    method: 'POST',
    path: '/~orders',
    open: true,
    handle(call) {
      refusePages(call)
      return { id: orders.give(call.body as Order).id }
    },
  }),
  route({
    method: 'DELETE',
    path: '/~orders/<number>',
    open: true,
    handle(call) {
      refusePages(call)
      orders.end(Number(call.params.number))
    },
  }),
]
