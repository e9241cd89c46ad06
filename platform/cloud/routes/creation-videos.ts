import { isFilledText, type PlainRecord } from '#common/checks.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import { models, scenes } from '../catalog/models.ts'
import { CATALOG_VERSION, checkOrder } from '../core/ordering.ts'
import { type Family, refusal, route } from '../core/route.ts'

/** Videos that a model makes of words, pictures and other videos. */
export const creationVideoRoutes: Family = core => {
  const { jobs, assets, projects } = core

  jobs.kind('video_generate', {
    finish(job) {
      const { owner, request } = job
      const isSpoken = request.mode === 'motion' || request.mode === 'product_oral'
      const described = { owner, listed: false, kind: 'video', name: '生成视频' }
      const asset = assets.fromSample(isSpoken ? 'talk.mp4' : 'shop.mp4', described)
      projects.addResult(job, 'source', asset)
      const model_name = models.find(({ id }) => id === request.model_id)?.name
      return { artifact_id: asset.id, snapshot: { model_name } }
    },
  })

  function checkVideo(owner: string, order: PlainRecord) {
    const scene = scenes.find(({ id }) => id === order.mode)
    if (!scene?.allowed.includes(String(order.model_id))) throw refusal(422, '此场景暂不支持所选模型')
    projects.get(owner, order.project_id)
    checkOrder(core, owner, order)
  }

  return [
    route({
      method: 'GET',
      path: '/v1/creation/models',
      handle: (): ModelCatalog => ({ models, scenes }),
    }),
    route({
      method: 'POST',
      path: '/v1/creation/quote',
      handle({ user, body }) {
        checkVideo(user.id, body)
        return { catalog_version: CATALOG_VERSION }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/creation/jobs',
      create: true,
      handle({ user, body, key }) {
        if (!isFilledText(body.prompt, 10_000)) throw refusal(422, '请填写提示词')
        checkVideo(user.id, body)
        return jobs.view(jobs.create({ owner: user.id, kind: 'video_generate', key, request: body, paid: true }))
      },
    }),
  ]
}
