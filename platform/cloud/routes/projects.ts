import { isId } from '#common/checks.ts'
import { type Family, refusal, route } from '../core/route.ts'

/** What the client tells about the results that it has saved. */
export const projectRoutes: Family = ({ counts, assets }) => [
  route({
    method: 'POST',
    path: '/v1/projects/download-ack',
    handle({ user, body }) {
      if (!isId(body.asset_id)) throw refusal(422, '素材编号无效')
      assets.get(user.id, body.asset_id)
      counts.acknowledgements++
      return { ok: true }
    },
  }),
]
