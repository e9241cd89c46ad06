import { photoPresets } from '#common/creation/photo-presets.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { CATALOG_VERSION, checkOrder } from './jobs.ts'

/** The resolutions for talking photos. Higher ones would need a contract with the provider. */
const resolutions: readonly string[] = ['720P']

/** Capabilities and quotes for videos of a talking photo. */
export const avatarImageRoutes: Routes = core => [
  route({ method: 'GET', path: '/v1/avatar/image/capabilities', handle: () => ({ enabled: true, resolutions }) }),
  route({
    method: 'POST',
    path: '/v1/avatar/image/quote',
    handle({ user, body }) {
      const { resolution = '720P' } = body
      if (!resolutions.includes(String(resolution))) throw refusal(422, '该清晰度尚未开放')
      checkOrder(core, user.id, body)
      return { catalog_version: CATALOG_VERSION }
    },
  }),
]

/** Photo edits: presets, quotes, and recovery of results that were lost in the download. */
export const photoEditRoutes: Routes = core => [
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
