import { setTimeout } from 'node:timers/promises'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type GenerationKind, generationKinds } from '#common/creation/jobs.ts'
import { photoPresets } from '#common/creation/photo-presets.ts'
import type { Asset } from '../core/assets.ts'
import type { Core } from '../core/core.ts'
import { canRetry, type Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { isCoverPreview } from './covers.ts'
import { checkEffects } from './effects.ts'

/** The version of the price list. An order with a quote of another version is refused. */
export const CATALOG_VERSION = 1

const mediaFields = ['reference_id', 'audio_id', 'bgm_id', 'material_id', 'portrait_asset_id']

/** The ids of all media in an order. */
function mediaOf({ materials, pip, cover_image_assets: pictures, ...order }: PlainRecord): unknown[] {
  const bindings = isRecord(pip) ? pip.bindings : undefined
  const listed = [materials, bindings].flatMap(list => (Array.isArray(list) ? list : []))
  return [
    ...mediaFields.map(name => order[name]),
    ...listed.map(entry => isRecord(entry) && entry.asset_id),
    ...Object.values(isRecord(pictures) ? pictures : {}),
  ].filter(id => id !== undefined)
}

/** Fails unless the user owns the order's project and media, and its price is up to date. */
export function checkOrder({ projects, assets }: Core, owner: string, order: PlainRecord) {
  if (order.project_id !== undefined) projects.get(owner, order.project_id)
  for (const id of mediaOf(order)) assets.get(owner, String(id))
  const { expected_catalog_version: version = CATALOG_VERSION, system_material_id: preset } = order
  if (preset !== undefined && !photoPresets.some(({ id }) => id === preset)) throw refusal(422, '替换素材不存在')
  if (version !== CATALOG_VERSION) throw refusal(409, '价格已更新，请重新确认后生成')
}

/** The steps of a digital-human video: the sample that stands in for the result, and the asset's kind and name. */
const steps = {
  voice: { sample: 'voice.wav', kind: 'audio', name: '配音' },
  avatar: { sample: 'talk.mp4', kind: 'video', name: '视频原片' },
  outfit: { sample: 'photo.jpg', kind: 'photo', name: '新形象' },
}

const PATIENCE_MS = 8000

const isStep = (kind: string): kind is keyof typeof steps => Object.hasOwn(steps, kind)
/** The kinds that can be ordered through /v1/jobs. */
const orderable = [...generationKinds, 'subtitles', 'timeline']

/** Creating and polling jobs. Other families register their kinds with `core.jobs`. */
export const jobRoutes: Routes = core => {
  const { jobs, assets, projects } = core

  /** Further effects of a result, and the members that they add to the finished job. */
  const uses: Partial<Record<GenerationKind, (job: Job, asset: Asset) => PlainRecord>> = {
    avatar(job, asset) {
      return { snapshot: { confirmed_source_revision: projects.addSource(job, asset)?.source_revision } }
    },
    /** An edited photo is also added to the library. */
    outfit({ owner, request: { reference_id, edit_target = 'outfit' } }) {
      const { sample, ...details } = steps.outfit
      const more = { photo_edit: { reference_id, edit_target } }
      return { library_asset_id: assets.fromSample(sample, { owner, listed: true, ...details, more }).id }
    },
  }

  for (const kind of Object.keys(steps).filter(isStep)) {
    const { sample, ...details } = steps[kind]
    jobs.kind(kind, {
      finish(job) {
        const { owner, request } = job
        const result = { owner, listed: false, ...details }
        // A dubbing has the sound of its voice, so that tests and users can tell voices apart.
        const asset =
          kind === 'voice' ? assets.fromSound(String(request.reference_id), result) : assets.fromSample(sample, result)
        return { artifact_id: asset.id, ...uses[kind]?.(job, asset) }
      },
    })
  }

  const retry = (path: '/v1/jobs/<id>/retry' | '/v1/creation/jobs/<id>/retry') =>
    route({
      method: 'POST',
      path,
      create: true,
      handle({ user, params, key }) {
        const job = jobs.get(user.id, params.id)
        const { kind, request } = job
        if (!canRetry(job)) throw refusal(409, '该任务暂不能重试，请核对原任务')
        checkOrder(core, user.id, request)
        if (kind === 'effects') checkEffects(core, user.id, request)
        return jobs.view(jobs.create({ owner: user.id, kind, key, request, paid: true }))
      },
    })

  return [
    route({
      method: 'POST',
      path: '/v1/jobs',
      create: true,
      handle({ user, body, key }) {
        const kind = orderable.find(kind => kind === body.kind)
        if (!kind) throw refusal(422, '不支持的生成类型')
        if (body.reference_id === undefined) throw refusal(422, '请先选择素材')
        checkOrder(core, user.id, body)
        if (kind === 'effects') checkEffects(core, user.id, body)
        const atOnce = isCoverPreview(body)
        const paid = kind !== 'timeline' && !atOnce
        return jobs.view(jobs.create({ owner: user.id, kind, key, request: body, paid, atOnce }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/jobs/by-key/<key>',
      handle({ user, params }) {
        const job = jobs.byKey(user.id, params.key)
        return job ? jobs.view(job) : { status: 'unknown' as const }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/jobs/<id>',
      async handle({ user, params }) {
        const job = jobs.get(user.id, params.id)
        // Long polling: waits for a result that is being made now.
        return jobs.view(await Promise.race([jobs.whenMade(job), setTimeout(PATIENCE_MS, job, { ref: false })]))
      },
    }),
    route({
      method: 'POST',
      path: '/v1/jobs/<id>/cancel',
      handle: ({ user, params }) => jobs.view(jobs.cancel(jobs.get(user.id, params.id))),
    }),
    retry('/v1/jobs/<id>/retry'),
    retry('/v1/creation/jobs/<id>/retry'),
  ]
}
