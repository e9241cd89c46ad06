/*
 * Offers the models and scenes for generated videos, checks orders and runs them as jobs of the
 * kind 'video_generate'. A quote and an order share checkVideo, so both refuse the same scenes,
 * models and materials. The job then builds the ordered video as a cut, renders it, stores the
 * file and adds it to the project as a source.
 */
import { isFilledText, type PlainRecord } from '#common/checks.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import { CATALOG_REVISION, models, scenes } from '../catalog/models.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { cutFilm } from '../studio/film.ts'
import { orderedVideo } from '../studio/generated.ts'
import { CATALOG_VERSION, checkOrder } from './jobs.ts'
import { isAuthorised } from './portraits.ts'

/** Videos generated from prompts, pictures and other videos. */
export const creationVideoRoutes: Routes = core => {
  const { jobs, assets, projects } = core

  /** One model requires the authorisation of the people who are shown. */
  function checkPeople({ owner, request: { model_id, materials } }: Job) {
    // For other models the list is empty, and every() is true for an empty list, so they pass
    // without a check.
    const shown = model_id === 'seedance' && Array.isArray(materials) ? materials : []
    if (shown.every(({ role, asset_id }) => role !== 'person' || isAuthorised(core, owner, asset_id))) return
    throw refusal(422, '请先完成本人形象授权', 'PORTRAIT_AUTHORIZATION_REQUIRED')
  }

  jobs.kind('video_generate', {
    async finish(job, signal) {
      // The check is made when the job runs, before any rendering, so an authorisation that was
      // missing or has gone by then fails the job.
      checkPeople(job)
      const { owner, request } = job
      const { bytes, facts } = await cutFilm(await orderedVideo(core, job), signal)
      signal.throwIfAborted()
      const asset = assets.fromBytes(bytes, { owner, listed: false, kind: 'video', name: '生成视频' }, facts)
      projects.addResult(job, 'source', asset)
      // The name is written into the result, so it stays with the job if the catalogue changes
      // later. A model that is no longer listed gives undefined.
      const model_name = models.find(({ id }) => id === request.model_id)?.name
      return { artifact_id: asset.id, snapshot: { model_name } }
    },
  })

  function checkVideo(owner: string, order: PlainRecord) {
    const scene = scenes.find(({ id }) => id === order.mode)
    // An unknown scene is undefined here, so it gets the same refusal as a model that the scene
    // doesn't allow.
    if (!scene?.allowed.includes(String(order.model_id))) throw refusal(422, '此场景暂不支持所选模型')
    projects.get(owner, order.project_id)
    checkOrder(core, owner, order)
  }

  return [
    route({
      method: 'GET',
      path: '/v1/creation/models',
      handle: (): ModelCatalog => ({ revision: CATALOG_REVISION, models, scenes }),
    }),
    route({
      method: 'POST',
      path: '/v1/creation/quote',
      handle({ user, body }) {
        // The prompt isn't checked for a quote, so a client can ask for one before the prompt is
        // written.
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
