/*
 * Serves a user's creation projects, and the lists, thumbnails and deletion of the works that come
 * from them. Works have no table of their own: each request builds them from projects, jobs and
 * posters, joined by the project_id in a job's request. Project changes pass on the version the
 * client expects. Deletion cancels jobs and removes the project before the files go, then stores a
 * receipt, which answers a repeated request and hides a poster whose job remains.
 */
import { isFilledText, isId, isRecord } from '#common/checks.ts'
import type { ThumbnailCandidate, WorksFile, WorksItem, WorksPage } from '#common/creation/works.ts'
import { canRetry, type Job } from '../core/jobs.ts'
import type { Project } from '../core/projects.ts'
import { type Call, originOf, type Routes, refusal, route } from '../core/route.ts'
import { isCoverPreview } from './covers.ts'
import { createPosterWorks } from './posters.ts'

/** The user's creation projects: names, drafts and source videos. */
export const creationProjectRoutes: Routes = ({ projects, assets }) => [
  route({
    method: 'GET',
    path: '/v1/creation/projects',
    handle: ({ user }) => projects.list(user.id).map(projects.view),
  }),
  route({
    method: 'POST',
    path: '/v1/creation/projects',
    handle({ user, body: { id, mode, name } }) {
      // The client chooses the project's id, so its form is checked before anything is created.
      if (!isId(id)) throw refusal(422, '项目编号无效')
      return projects.view(projects.create(user.id, { id, mode, name }))
    },
  }),
  route({
    method: 'GET',
    path: '/v1/creation/projects/<id>',
    handle: ({ user, params }) => projects.view(projects.get(user.id, params.id)),
  }),
  route({
    method: 'PUT',
    path: '/v1/creation/projects/<id>',
    handle({ user, params, body: { expected_version, name, draft } }) {
      const project = projects.get(user.id, params.id)
      if (name !== undefined && !isFilledText(name, 200)) throw refusal(422, '请填写项目名称')
      if (draft !== undefined && !isRecord(draft)) throw refusal(422, '项目草稿无效')
      // A member left out of the body keeps its present value, so name and draft can be saved
      // separately.
      const changes = { name: name ?? project.name, draft: draft ?? project.draft }
      return projects.view(projects.edit(project, expected_version, changes))
    },
  }),
  route({
    method: 'POST',
    path: '/v1/creation/projects/<id>/source',
    handle({ user, params, body: { expected_version, asset_id } }) {
      const asset = assets.get(user.id, String(asset_id))
      // A video is told by having both a width and a duration; an asset lacking either, or with 0
      // there, is refused.
      if (!asset.width || !asset.duration) throw refusal(422, '请选择视频素材')
      return projects.view(projects.confirm(projects.get(user.id, params.id), expected_version, asset))
    },
  }),
]

/** The kinds of a work's files by the role of the project's output. */
const fileKinds = new Map<string, WorksFile['kind']>([
  ['source', 'avatar'],
  ['video', 'video'],
  ['cover', 'cover'],
])

/** The kinds of jobs that make such files. */
const filmJobs = ['avatar', 'effects', 'standard_packaging', 'subtitles', 'cover', 'video_generate']

/** A work's status by that of its newest job. */
const statuses = {
  queued: 'queued',
  running: 'running',
  succeeded: 'completed',
  failed: 'failed',
  cancelled: 'completed',
} as const

const isUnderWay = ({ status }: WorksItem) => status === 'queued' || status === 'running'
/**
 * False for a work without files, since some finds nothing in an empty list.
 */
const isThere = ({ files }: WorksItem) => files.some(({ available }) => available)

/** The status filters of the two lists. */
const works = new Map<string, (item: WorksItem) => boolean>([
  ['all', () => true],
  ['generating', isUnderWay],
  ...(['queued', 'running', 'completed', 'failed'] as const).map(
    status => [status, (item: WorksItem) => item.status === status] as const,
  ),
])
/**
 * The expired filter asks for files first, because a project without any also fails isThere and
 * would otherwise count as expired.
 */
const archive = new Map<string, (item: WorksItem) => boolean>([
  ['all', ({ files }) => files.length > 0],
  ['available', isThere],
  ['expired', item => item.files.length > 0 && !isThere(item)],
])

/**
 * Names each member it passes on, so other members of an asset don't reach the client.
 */
const fileOf = (
  kind: WorksFile['kind'],
  { id, created_at, duration, expires_at, available }: Omit<WorksFile, 'kind'>,
) => ({
  id,
  kind,
  created_at,
  duration,
  expires_at,
  available,
})

/** The user's works: one for each project that has files or a job, and one for each poster. */
export const worksRoutes: Routes = core => {
  const { projects, jobs, assets, clock, store, counts } = core
  const posters = createPosterWorks(core)
  // Keyed by the work's id, which is a project's id or that of a poster's job.
  const receipts = store.table<{ id: string; owner: string; asset_ids: string[] }>('deleted-works')

  function itemOf(project: Project, job: Job | undefined): WorksItem {
    // An output whose role isn't in fileKinds is left out of the work.
    const files = project.outputs.flatMap(({ role, asset }): WorksFile[] => {
      const kind = fileKinds.get(role)
      return kind ? [fileOf(kind, assets.recall(asset))] : []
    })
    // A job counts as a change to the work: with a project updated at 1000 and a job at 1500900
    // milliseconds, updated_at is 1500. Without a job the work is completed and has no job
    // members. The files are a fresh array, so reversing them doesn't touch the project's outputs.
    return {
      id: project.id,
      title: project.name,
      mode: project.mode,
      created_at: project.created_at,
      updated_at: Math.max(project.updated_at, Math.floor((job?.at ?? 0) / 1000)),
      status: job ? statuses[jobs.view(job).status] : 'completed',
      files: files.reverse(),
      ...(job && { job_id: job.id, job_kind: job.kind, error: job.end?.error, retryable: canRetry(job) }),
    }
  }

  /** Posters can't be edited or retried from the list of works, only on the poster page. */
  function posterItem(job: Job): WorksItem {
    // There is no picture until the job has made one; until then the work has no files and its
    // update time is that of the order.
    const picture = posters.pictureOf(job)
    const ordered = Math.floor(job.at / 1000)
    return {
      id: job.id,
      title: posters.titleOf(job),
      created_at: ordered,
      updated_at: picture?.created_at ?? ordered,
      status: statuses[jobs.view(job).status],
      files: picture ? [fileOf('image', picture)] : [],
      job_id: job.id,
      job_kind: job.kind,
      error: job.end?.error,
      retryable: false,
    }
  }
  // Deleting a poster leaves its job in place, so the receipt is what keeps it out of the list.
  const posterItems = (owner: string) =>
    posters
      .list(owner)
      .filter(({ id }) => !receipts.get(id))
      .map(posterItem)

  function projectItems(owner: string): WorksItem[] {
    // A later job overwrites an earlier one of the same project, so the loop's order decides. The
    // stable sort puts ended jobs first and otherwise keeps the order of the list: with A running
    // and B ended, B is set first and A wins. Cancelled jobs and cover previews are skipped, so
    // the job before them still counts.
    const newest = new Map<unknown, Job>()
    // One that still runs counts as the newest: the business helper orders film and cover together.
    for (const job of jobs.list(owner).sort((a, b) => Number(!a.end) - Number(!b.end)))
      if (filmJobs.includes(job.kind) && job.end?.status !== 'cancelled' && !isCoverPreview(job.request))
        newest.set(job.request.project_id, job)
    // Starts from the projects, so jobs of a removed project don't show up. A project with neither
    // files nor a job isn't a work yet.
    return projects
      .list(owner)
      .map(project => itemOf(project, newest.get(project.id)))
      .filter(item => item.files.length > 0 || item.job_id)
  }

  function page(all: WorksItem[], { query }: Call, filters: typeof works): WorksPage {
    // A missing status means all; an unknown or empty one is refused.
    const fits = filters.get(query.get('status') ?? 'all')
    if (!fits) throw refusal(422, '作品状态无效')
    const keyword = query.get('keyword') ?? ''
    // An empty keyword fits each title. filter makes a new array, so the sort doesn't reorder the
    // caller's.
    const items = all
      .filter(item => item.title.includes(keyword) && fits(item))
      .sort((a, b) => b.updated_at - a.updated_at)
    const from = Number(query.get('offset') ?? 0)
    const most = Number(query.get('limit') ?? 20)
    // The total is counted before the cut: with 45 matches, offset 40 and limit 20 give 5 items
    // and a total of 45.
    return { items: items.slice(from, from + most), total: items.length, server_time: clock() / 1000 }
  }

  /** Candidates for a work's thumbnail, best first; `still` means a frame of a film. */
  function picturesOf(owner: string, id: string, cover: string | null): { id: string; still: boolean }[] {
    // Posters are tried first, since an id may name a poster's job instead of a project.
    const poster = posters.find(owner, id)
    if (poster) return posters.filesOf(poster).map(file => ({ id: file, still: false }))
    // The cover the client asked for ranks 0, then come other covers with 1, videos with 2 and
    // sources with 3.
    const rank = ({ role, asset }: Project['outputs'][number]) =>
      asset.id === cover ? 0 : ['cover', 'video', 'source'].indexOf(role) + 1
    // Sorts a copy, because sort works in place and would reorder the project's own outputs.
    return [...projects.get(owner, id).outputs]
      .sort((a, b) => rank(a) - rank(b))
      .map(({ role, asset }) => ({ id: asset.id, still: role !== 'cover' }))
  }

  /** Cancels a work's jobs, removes its project, and returns the ids of all its files. */
  function end(owner: string, id: string): string[] {
    const poster = posters.find(owner, id)
    if (poster) {
      // The job stays, so that a repeated order under its key can't make another poster.
      jobs.cancel(poster)
      return posters.filesOf(poster)
    }
    const project = projects.get(owner, id)
    // Takes jobs of any kind, cover previews included, so their results are removed too.
    const made = jobs.list(owner).filter(({ request }) => request.project_id === id)
    made.forEach(jobs.cancel)
    projects.remove(project)
    // A job without a result gives undefined here, which isId filters out.
    const results = made.map(job => job.end?.result?.artifact_id).filter(isId)
    // A file can be both an output and a job's result; the set names it once.
    return [...new Set([...project.outputs.map(({ asset }) => asset.id), ...results])]
  }

  return [
    route({
      method: 'GET',
      path: '/v1/works',
      // Posters appear only in this list; the one under /v1/projects is built from projects alone.
      handle: call => page([...projectItems(call.user.id), ...posterItems(call.user.id)], call, works),
    }),
    route({
      method: 'GET',
      path: '/v1/projects',
      handle: call => page(projectItems(call.user.id), call, archive),
    }),
    route({
      method: 'GET',
      path: '/v1/projects/<id>/thumbnail',
      handle(call): { candidates: ThumbnailCandidate[] } {
        const { user, params, query } = call
        const pictures = picturesOf(user.id, params.id, query.get('cover_asset_id'))
        const candidates = pictures.flatMap(({ id, still }): ThumbnailCandidate[] => {
          // An output may name a file the user no longer has, which then gives no candidate.
          if (!assets.has(user.id, id)) return []
          const ticket = assets.ticket(user.id, id)
          const { ticket_expires_at } = ticket
          // A film is shown by a frame and a picture by its own file. A film without a frame is
          // dropped below.
          const picture = still ? ticket.still : ticket.path
          const source = still ? 'video' : 'image'
          return picture ? [{ asset_id: id, source, url: originOf(call) + picture, ticket_expires_at }] : []
        })
        // Cut after the filtering, so missing files don't use up any of the six places.
        return { candidates: candidates.slice(0, 6) }
      },
    }),
    route({
      method: 'DELETE',
      path: '/v1/works/<id>',
      handle({ user, params: { id } }) {
        const receipt = ({ asset_ids }: { asset_ids: string[] }) => ({ deleted: true, project_id: id, asset_ids })
        const earlier = receipts.get(id)
        // A repeated deletion gets the first answer again. Without this, end would look for a
        // project that is already gone.
        if (earlier?.owner === user.id) return receipt(earlier)
        // The argument is evaluated first, so jobs are cancelled and the project is removed before
        // the files. The receipt keeps the ids that removeResults returns.
        const asset_ids = assets.removeResults(user.id, end(user.id, id))
        return receipt(receipts.put({ id, owner: user.id, asset_ids }))
      },
    }),
    route({
      method: 'POST',
      path: '/v1/projects/download-ack',
      handle({ user, body }) {
        if (!isId(body.asset_id)) throw refusal(422, '素材编号无效')
        // The result isn't used; the lookup comes before the count so that an asset it refuses
        // isn't counted.
        assets.get(user.id, body.asset_id)
        counts.acknowledgements++
        return { ok: true }
      },
    }),
  ]
}
