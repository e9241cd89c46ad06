import { photoPresets } from '#common/creation/photo-presets.ts'
import { CATALOG_VERSION, checkOrder } from '../core/ordering.ts'
import { type Family, route } from '../core/route.ts'

/** Ready-made clothes and backgrounds, what putting them into a photo costs, and results that were lost on the way. */
export const photoEditRoutes: Family = core => [
  route({
    method: 'GET',
    path: '/v1/photo-edit/catalog',
    handle: () => ({ items: photoPresets.map(({ id, name, kind, industries }) => ({ id, name, kind, industries })) }),
  }),
  route({
    method: 'POST',
    path: '/v1/photo-edit/quote',
    handle({ user, body }) {
      checkOrder(core, user.id, body)
      return { catalog_version: CATALOG_VERSION }
    },
  }),
  route({
    method: 'POST',
    path: '/v1/photo-edit/jobs/<id>/recover',
    handle: ({ user, params }) => core.jobs.view(core.jobs.recover(core.jobs.get(user.id, params.id))),
  }),
]
