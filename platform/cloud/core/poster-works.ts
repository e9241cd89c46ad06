import type { ReceiptLayer } from '#common/posters/job.ts'
import type { PosterPlan } from '#common/posters/plan.ts'
import type { Core } from './core.ts'
import type { Job } from './jobs.ts'
import type { Store } from './store.ts'

export const POSTER = 'poster'

/** The words of a poster that the cloud has set itself, anew after a repair. */
export type PosterSetting = { id: string; artifact_id: string; layers: ReceiptLayer[] }
export const posterSettings = (store: Store) => store.table<PosterSetting>('poster-settings')

/**
 * Articles order their pictures as posters, under keys that begin like this. Nothing else tells them apart for certain:
 * a helper that makes a poster for an article describes it in the same words.
 */
const ARTICLE_KEY = 'wg-image-'

export const isPosterWork = ({ kind, key, end }: Pick<Job, 'kind' | 'key' | 'end'>) =>
  kind === POSTER && end?.status !== 'cancelled' && !key?.startsWith(ARTICLE_KEY)

/** The posters that a user has ordered, each a piece of work of its own. */
export function createPosterWorks({ jobs, assets, store }: Pick<Core, 'jobs' | 'assets' | 'store'>) {
  const repaired = posterSettings(store)

  /** Everything that was made for a poster; the picture that shows it as a whole comes first. */
  const filesOf = ({ id, end }: Job): string[] => {
    const { whole, artifact_id, background } = end?.result ?? {}
    const files = [repaired.get(id)?.artifact_id, whole, artifact_id, background]
    return files.flatMap(file => (typeof file === 'string' ? file : []))
  }

  /** What the poster is about, and which one of its set it is. */
  function titleOf({ owner, request }: Job): string {
    const planned = jobs.get(owner, String(request.plan_id)).end?.result as unknown as PosterPlan | undefined
    const { name, headline } = planned?.brief.facts ?? {}
    const panels = planned?.plan.items ?? []
    const subject = name || headline || panels[Number(request.index)]?.headline
    const place = panels.length > 1 ? Number(request.index) + 1 : ''
    return [subject, `海报${place}`].filter(Boolean).join(' · ')
  }

  return {
    /** Newest first. */
    list: (owner: string) => jobs.list(owner).filter(isPosterWork).reverse(),
    find: (owner: string, id: string) => jobs.list(owner).find(job => job.id === id && isPosterWork(job)),
    titleOf,
    filesOf,

    /** The picture as it is now; it isn't available once its file is gone. */
    pictureOf(job: Job) {
      const [id] = filesOf(job)
      const known = { kind: 'photo', name: '海报', size: 0, duration: 0, format: 'webp' }
      return id === undefined ? undefined : assets.recall({ id, created_at: Math.floor(job.at / 1000), ...known })
    },
  }
}
