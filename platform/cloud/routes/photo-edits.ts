import { CATALOG_VERSION, checkOrder } from '../core/ordering.ts'
import { type Family, route } from '../core/route.ts'

/** Prices of what is made of photos, and results that were lost on the way. */
export const photoEditRoutes: Family = core => [
  ...(['/v1/photo-edit/quote', '/v1/avatar/image/quote'] as const).map(path =>
    route({
      method: 'POST',
      path,
      handle({ user, body }) {
        checkOrder(core, user.id, body)
        return { catalog_version: CATALOG_VERSION }
      },
    }),
  ),
  route({
    method: 'POST',
    path: '/v1/photo-edit/jobs/<id>/recover',
    handle: ({ user, params }) => core.jobs.view(core.jobs.recover(core.jobs.get(user.id, params.id))),
  }),
]
