import { isFilledText } from '#common/checks.ts'
import type { Core } from '../core/core.ts'
import { type Family, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { paintStyleReference } from '../studio/style-reference.ts'

type Style = { id: string; owner: string; display_name: string; description: string; cover_asset_id: string }

const KIND = 'custom_style'

const tableOf = ({ store }: Core) => store.table<Style>('custom-styles')

/** Newest first. */
export const stylesOf = (core: Core, owner: string) =>
  tableOf(core)
    .all()
    .filter(style => style.owner === owner)
    .reverse()

/** Styles that a user has had made of a name and a description. */
export const customStyleRoutes: Family = core => {
  const { jobs, assets } = core

  jobs.kind(KIND, {
    async finish({ owner, request }, signal) {
      const texts = { display_name: String(request.display_name), description: String(request.description) }
      const { canvas } = await paintStyleReference(texts.display_name, texts.description)
      const bytes = await canvas.encode('jpeg', 88)
      signal.throwIfAborted()
      const facts = { format: 'jpg', duration: 0, width: canvas.width, height: canvas.height }
      const asset = assets.fromBytes(
        bytes,
        { owner, listed: false, kind: 'reference_image', name: '风格参考图' },
        facts,
      )
      tableOf(core).put({ id: newId(), owner, ...texts, cover_asset_id: asset.id })
      return { artifact_id: asset.id }
    },
  })

  return [
    route({
      method: 'GET',
      path: '/v1/custom-styles',
      handle: ({ user }) => ({ items: stylesOf(core, user.id).map(({ owner: _, ...style }) => style) }),
    }),
    route({
      method: 'POST',
      path: '/v1/custom-styles',
      create: true,
      handle({ user, body, key }) {
        const { display_name, description } = body
        if (!isFilledText(display_name, 30) || !isFilledText(description, 500)) throw refusal(422, '风格名称或描述无效')
        return jobs.view(jobs.create({ owner: user.id, kind: KIND, key, request: body, paid: true }))
      },
    }),
  ]
}
