import { isFilledText } from '#common/checks.ts'
import { covers, numberedCovers } from '../catalog/covers.ts'
import { packagingPosters, packagingTemplates } from '../catalog/packaging.ts'
import type { Core } from '../core/core.ts'
import { checkOrder } from '../core/ordering.ts'
import { type Family, originOf, refusal, route } from '../core/route.ts'
import { newId, sha256 } from '../core/secrets.ts'
import { ranged } from './assets.ts'

type Style = { id: string; owner: string; display_name: string; description: string; cover_asset_id: string }

const PACKAGING = 'standard_packaging'
const STYLE = 'custom_style'

/** The packaging templates with addresses of their previews. */
export const listPackaging = (origin: string) =>
  packagingTemplates.map(template => {
    const poster = packagingPosters.get(template.id)
    const preview = `${origin}/v1/templates/${template.id}/preview`
    return {
      ...template,
      ...(poster && {
        preview: { poster_url: `${preview}/poster?sha256=${sha256(poster)}`, video_url: `${preview}/video` },
      }),
    }
  })

export const stylesOf = ({ store }: Core, owner: string) =>
  store
    .table<Style>('custom-styles')
    .all()
    .filter(style => style.owner === owner)
    .reverse()

/** Ready-made looks for videos and covers, and styles that the user has made. */
export const templateRoutes: Family = core => {
  const { jobs, assets, projects, store } = core

  jobs.kind(PACKAGING, {
    finish(job) {
      const described = { owner: job.owner, listed: false, kind: 'video', name: '剪辑成片' }
      const asset = assets.fromSample('shop.mp4', described)
      projects.addResult(job, 'video', asset)
      return { artifact_id: asset.id }
    },
  })
  jobs.kind(STYLE, {
    finish({ owner, request }) {
      const asset = assets.fromSample('shop.jpg', { owner, listed: false, kind: 'reference_image', name: '风格参考图' })
      const texts = { display_name: String(request.display_name), description: String(request.description) }
      store.table<Style>('custom-styles').put({ id: newId(), owner, ...texts, cover_asset_id: asset.id })
      return { artifact_id: asset.id }
    },
  })

  return [
    route({
      method: 'GET',
      path: '/v1/packaging-templates',
      handle: call => ({ schema_version: 1, templates: listPackaging(originOf(call)) }),
    }),
    route({
      method: 'GET',
      path: '/v1/templates/<slug>/preview/<what>',
      open: true,
      handle({ params: { slug, what }, headers }) {
        const poster = packagingPosters.get(slug)
        if (!poster) throw refusal(404, '模板预览不存在')
        return ranged(assets.sample(what === 'video' ? 'talk.mp4' : poster), headers.range)
      },
    }),
    route({
      method: 'POST',
      path: '/v1/templates/<slug>/apply',
      create: true,
      handle({ user, params: { slug }, body, key }) {
        const { standard } = packagingTemplates.find(({ id }) => id === slug) ?? {}
        if (!standard) throw refusal(404, '模板不存在或已下架')
        const { content_sha256 } = standard
        if (body.expected_sha256 !== content_sha256) throw refusal(409, '所选模板已更新，请重新选择后生成')
        checkOrder(core, user.id, body)
        const manifest = { schema: 'morvia.template-package', schema_version: 1, template_id: slug, content_sha256 }
        const request = { bgm_volume: 0.12, ...body, packaging_template: slug, standard_package: { manifest } }
        return jobs.view(jobs.create({ owner: user.id, kind: PACKAGING, key, request, paid: true }))
      },
    }),

    route({
      method: 'GET',
      path: '/v1/cover-templates/static',
      handle: () => ({ schema_version: 1, templates: covers, legacy_templates: numberedCovers }),
    }),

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
        return jobs.view(jobs.create({ owner: user.id, kind: STYLE, key, request: body, paid: true }))
      },
    }),
  ]
}
