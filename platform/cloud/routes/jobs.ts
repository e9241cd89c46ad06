import type { PlainRecord } from '#common/checks.ts'
import type { GenerationKind } from '#common/creation/jobs.ts'
import { writtenCover } from '../catalog/covers.ts'
import type { Asset } from '../core/assets.ts'
import { canRetry, type Job, type Stage } from '../core/jobs.ts'
import { checkOrder } from '../core/ordering.ts'
import { type Family, refusal, route } from '../core/route.ts'

/** What each step of a digital-human video brings: a sample, and the kind and name of the asset made of it. */
const steps: Record<GenerationKind, { sample: string; kind: string; name: string }> = {
  voice: { sample: 'voice.wav', kind: 'audio', name: '配音' },
  avatar: { sample: 'talk.mp4', kind: 'video', name: '视频原片' },
  effects: { sample: 'shop.mp4', kind: 'video', name: '剪辑成片' },
  cover: { sample: 'cover.png', kind: 'cover', name: '封面图' },
  outfit: { sample: 'photo.jpg', kind: 'photo', name: '新形象' },
}
const effectsStages: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 500 },
  { stage: 'preparing', label: '正在准备素材', ms: 400 },
  { stage: 'recognizing', label: '正在识别口播', ms: 500 },
  { stage: 'generating', label: '正在合成画面', ms: 1100 },
  { stage: 'mixing', label: '正在混合声音', ms: 500 },
  { stage: 'saving', label: '正在保存成品', ms: 500 },
]

const isStep = (kind: unknown): kind is GenerationKind => typeof kind === 'string' && Object.hasOwn(steps, kind)

/** Ordering and following jobs. Families with kinds of their own teach them to `core.jobs`. */
export const jobRoutes: Family = core => {
  const { jobs, assets, projects } = core

  /** What becomes of a result beside being one, and what the finished job tells of it. */
  const uses: Partial<Record<GenerationKind, (job: Job, asset: Asset) => PlainRecord>> = {
    avatar(job, asset) {
      return { snapshot: { confirmed_source_revision: projects.addSource(job, asset)?.source_revision } }
    },
    effects(job, asset) {
      projects.addResult(job, 'video', asset)
      return {}
    },
    cover(job, asset) {
      projects.addResult(job, 'cover', asset)
      return { snapshot: writtenCover(job.request) }
    },
    /** A changed photo also joins the person's photos. */
    outfit({ owner, request: { reference_id, edit_target = 'outfit' } }) {
      const { sample, ...described } = steps.outfit
      const more = { photo_edit: { reference_id, edit_target } }
      return { library_asset_id: assets.fromSample(sample, { owner, listed: true, ...described, more }).id }
    },
  }

  for (const kind of Object.keys(steps).filter(isStep)) {
    const { sample, ...described } = steps[kind]
    jobs.kind(kind, {
      stages: kind === 'effects' ? effectsStages : undefined,
      finish(job) {
        const { owner, request } = job
        const result = { owner, listed: false, ...described }
        // A dubbing sounds like its voice, so that whoever listens knows which one it was.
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
        return jobs.view(jobs.create({ owner: user.id, kind, key, request, paid: true }))
      },
    })

  return [
    route({
      method: 'POST',
      path: '/v1/jobs',
      create: true,
      handle({ user, body, key }) {
        const { kind, reference_id } = body
        if (!isStep(kind)) throw refusal(422, '不支持的生成类型')
        if (reference_id === undefined) throw refusal(422, '请先选择素材')
        checkOrder(core, user.id, body)
        return jobs.view(jobs.create({ owner: user.id, kind, key, request: body, paid: true }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/jobs/by-key/<key>',
      handle({ user, params }) {
        const job = jobs.byKey(user.id, params.key)
        return job ? jobs.view(job) : { status: 'unknown' }
      },
    }),
    route({
      method: 'GET',
      path: '/v1/jobs/<id>',
      handle: ({ user, params }) => jobs.view(jobs.get(user.id, params.id)),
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
