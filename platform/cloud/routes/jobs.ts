import type { Job } from '../core/jobs.ts'
import { type Family, refusal, route } from '../core/route.ts'

const POST_JOBS = 'POST /v1/jobs'

/** What each step of a talking-person video brings: a sample, and the kind and name of the asset made of it. */
const results = [
  { job: 'voice', sample: 'voice.wav', kind: 'audio', name: '配音' },
  { job: 'avatar', sample: 'talk.mp4', kind: 'avatar', name: '视频原片' },
  { job: 'effects', sample: 'shop.mp4', kind: 'video', name: '剪辑成片' },
  { job: 'cover', sample: 'cover.jpg', kind: 'cover', name: '封面图' },
  { job: 'outfit', sample: 'photo.jpg', kind: 'photo', name: '新形象' },
]

/** Ordering and following jobs. Families with kinds of their own teach them to `core.jobs`. */
export const jobRoutes: Family = ({ jobs, assets, ledger }) => {
  for (const { job: kind, sample, ...described } of results) {
    const finish = ({ owner }: Job) => {
      const { id } = assets.fromSample(sample, { owner, listed: false, ...described })
      // A changed photo also joins the person's photos.
      const more = kind === 'outfit' && assets.fromSample(sample, { owner, listed: true, ...described })
      return { artifact_id: id, ...(more && { library_asset_id: more.id }) }
    }
    jobs.kind(kind, { finish })
  }

  return [
    route({
      method: 'POST',
      path: '/v1/jobs',
      create: true,
      handle({ user, body, key }) {
        const kind = results.find(({ job }) => job === body.kind)?.job
        if (!kind) throw refusal(422, '不支持的生成类型')
        return jobs.view(jobs.create({ owner: user.id, kind, key, request: body, paid: true }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/jobs/by-key/<key>',
      handle({ user, params: { key } }) {
        const job = jobs.list(user.id).find(entry => entry.key === key)
        if (job) return jobs.view(job)
        if (ledger.find(user.id, key, POST_JOBS).state === 'unclear') return { status: 'unknown' }
        throw refusal(404, '任务不存在')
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
  ]
}
