import { isId } from '#common/checks.ts'
import type { ThumbnailCandidate, WorksFile, WorksItem, WorksPage } from '#common/creation/works.ts'
import { canRetry, type Job } from '../core/jobs.ts'
import type { Project } from '../core/projects.ts'
import { type Call, type Family, originOf, refusal, route } from '../core/route.ts'
import { isCoverPreview } from './covers.ts'

/** What the outputs of a project are among the files of its work. */
const fileKinds = new Map<string, WorksFile['kind']>([
  ['source', 'avatar'],
  ['video', 'video'],
  ['cover', 'cover'],
])

/** The jobs that make such files. */
const filmJobs = ['avatar', 'effects', 'standard_packaging', 'subtitles', 'cover', 'video_generate']

/** What a work is called while its newest job is in a state. */
const statuses = {
  queued: 'queued',
  running: 'running',
  succeeded: 'completed',
  failed: 'failed',
  cancelled: 'completed',
} as const

const isUnderWay = ({ status }: WorksItem) => status === 'queued' || status === 'running'
const isThere = ({ files }: WorksItem) => files.some(({ available }) => available)

/** The words by which the two lists are narrowed. */
const works = new Map<string, (item: WorksItem) => boolean>([
  ['all', () => true],
  ['generating', isUnderWay],
  ...(['queued', 'running', 'completed', 'failed'] as const).map(
    status => [status, (item: WorksItem) => item.status === status] as const,
  ),
])
const archive = new Map<string, (item: WorksItem) => boolean>([
  ['all', ({ files }) => files.length > 0],
  ['available', isThere],
  ['expired', item => item.files.length > 0 && !isThere(item)],
])

/** What the user has made and is having made: one work a project that has files or a job. */
export const worksRoutes: Family = ({ projects, jobs, assets, clock, store, counts }) => {
  const receipts = store.table<{ id: string; owner: string; asset_ids: string[] }>('deleted-works')

  function itemOf(project: Project, job: Job | undefined): WorksItem {
    const files = project.outputs.flatMap(({ role, asset }): WorksFile[] => {
      const kind = fileKinds.get(role)
      const { id, created_at, duration, expires_at, available } = assets.recall(asset)
      return kind ? [{ id, kind, created_at, duration, expires_at, available }] : []
    })
    return {
      ...{ id: project.id, title: project.name, mode: project.mode, created_at: project.created_at },
      updated_at: Math.max(project.updated_at, Math.floor((job?.at ?? 0) / 1000)),
      status: job ? statuses[jobs.view(job).status] : 'completed',
      files: files.reverse(),
      ...(job && { job_id: job.id, job_kind: job.kind, error: job.end?.error, retryable: canRetry(job) }),
    }
  }

  function list({ user, query }: Call, filters: typeof works): WorksPage {
    const newest = new Map<unknown, Job>()
    for (const job of jobs.list(user.id))
      if (filmJobs.includes(job.kind) && job.end?.status !== 'cancelled' && !isCoverPreview(job.request))
        newest.set(job.request.project_id, job)
    const fits = filters.get(query.get('status') ?? 'all')
    if (!fits) throw refusal(422, '作品状态无效')
    const keyword = query.get('keyword') ?? ''
    const items = projects
      .list(user.id)
      .map(project => itemOf(project, newest.get(project.id)))
      .filter(item => (item.files.length > 0 || item.job_id) && item.title.includes(keyword) && fits(item))
      .sort((a, b) => b.updated_at - a.updated_at)
    const from = Number(query.get('offset') ?? 0)
    const most = Number(query.get('limit') ?? 20)
    return { items: items.slice(from, from + most), total: items.length, server_time: clock() / 1000 }
  }

  return [
    route({ method: 'GET', path: '/v1/works', handle: call => list(call, works) }),
    route({ method: 'GET', path: '/v1/projects', handle: call => list(call, archive) }),
    route({
      method: 'GET',
      path: '/v1/projects/<id>/thumbnail',
      handle(call): { candidates: ThumbnailCandidate[] } {
        const { user, params, query } = call
        const { outputs } = projects.get(user.id, params.id)
        const rank = ({ role, asset }: Project['outputs'][number]) =>
          asset.id === query.get('cover_asset_id') ? 0 : ['cover', 'video', 'source'].indexOf(role) + 1
        const candidates = [...outputs]
          .sort((a, b) => rank(a) - rank(b))
          .flatMap(({ role, asset: { id } }): ThumbnailCandidate[] => {
            if (!assets.has(user.id, id)) return []
            const { path, still, ticket_expires_at } = assets.ticket(user.id, id)
            const picture = role === 'cover' ? path : still
            const source = role === 'cover' ? 'image' : 'video'
            return picture ? [{ asset_id: id, source, url: originOf(call) + picture, ticket_expires_at }] : []
          })
        return { candidates: candidates.slice(0, 6) }
      },
    }),
    route({
      method: 'DELETE',
      path: '/v1/works/<id>',
      handle({ user, params: { id } }) {
        const receipt = ({ asset_ids }: { asset_ids: string[] }) => ({ deleted: true, project_id: id, asset_ids })
        const earlier = receipts.get(id)
        if (earlier?.owner === user.id) return receipt(earlier)
        const project = projects.get(user.id, id)
        const made = jobs.list(user.id).filter(({ request }) => request.project_id === id)
        made.forEach(jobs.cancel)
        const results = made.map(({ end }) => end?.result?.artifact_id).filter(isId)
        const ids = new Set([...project.outputs.map(({ asset }) => asset.id), ...results])
        const asset_ids = assets.removeResults(user.id, [...ids])
        projects.remove(project)
        return receipt(receipts.put({ id, owner: user.id, asset_ids }))
      },
    }),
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
}
