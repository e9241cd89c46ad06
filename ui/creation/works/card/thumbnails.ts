import { cloudNow } from '#common/cloud/time.ts'
import type { ThumbnailCandidate, WorksItem } from '#common/creation/works.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { createStore } from '#ui/kit/store.ts'
import { parseThumbnailCandidates } from '../../model/works/thumbnails.ts'
import { filmOf, partOf } from '../../model/works/works.ts'

type ThumbnailPath = `/v1/projects/${string}/thumbnail`

/** A URL that expires this soon may have expired while the picture was loading. */
const SHORT_S = 5

/** Finds the thumbnail of a work: the local one, else the cloud's candidates, best first. */
export function createThumbnail({
  ask,
  developmentOrigin,
  clock = cloudNow,
}: {
  ask(path: ThumbnailPath | `${ThumbnailPath}?cover_asset_id=${string}`): Promise<unknown>
  /** A development run's own cloud. */
  developmentOrigin: string | null
  clock?(): number
}) {
  const store = createStore<{ url?: string }>({})
  const show = (url: string | undefined) => store.set({ url })
  let work: WorksItem | undefined
  let localUrl: string | undefined
  /** A local URL that has failed: the file was deleted. */
  let lostUrl: string | undefined
  let candidates: readonly ThumbnailCandidate[] = []
  let askedAgain = { afterFailure: false, afterExpiry: false }
  let newest = 0

  /** The cloud's pictures of the film that stands for the work. */
  async function picturesOf(work: WorksItem): Promise<ThumbnailCandidate[]> {
    const path: ThumbnailPath = `/v1/projects/${work.id}/thumbnail`
    const read = async (first?: string) =>
      parseThumbnailCandidates(await ask(first ? `${path}?cover_asset_id=${first}` : path), developmentOrigin)
    const own = partOf(work).files
    const others = new Set(work.files.filter(file => !own.includes(file)).map(({ id }) => id))
    const isOwn = ({ asset_id }: ThumbnailCandidate) => !others.has(asset_id)
    const named = await read(work.cover_asset_id)
    const film = filmOf(work)
    if (!film || named.length === 0 || named.some(isOwn)) return named.filter(isOwn)
    // The cloud names only a few pictures, and the covers of other films have taken all places.
    return (await read(film.id).catch(() => [])).filter(isOwn)
  }

  async function load(): Promise<void> {
    const mine = ++newest
    if (!work) return
    if (localUrl && localUrl !== lostUrl) return show(localUrl)
    try {
      const [best, ...others] = await picturesOf(work)
      if (mine !== newest) return
      // Every answer has new URLs. The one of an unchanged picture is kept, or it would be loaded again.
      const shown = candidates.find(candidate => candidate.url === store.read().url)
      const isShown = best && shown?.asset_id === best.asset_id && shown.source === best.source
      candidates = best ? [isShown ? shown : best, ...others] : []
      show(candidates[0]?.url)
    } catch (error) {
      if (mine !== newest || askedAgain.afterFailure) return
      if (error instanceof CloudCallError && (error.status === 404 || error.status === 410)) return
      askedAgain = { ...askedAgain, afterFailure: true }
      return load()
    }
  }

  return {
    store,

    /** Called for a work, and again after every refresh of the list. */
    show(next: WorksItem, local: string | undefined) {
      if (work?.cover_asset_id !== next.cover_asset_id) {
        candidates = []
        show(undefined)
      }
      work = next
      if (localUrl !== local) lostUrl = undefined
      localUrl = local
      askedAgain = { afterFailure: false, afterExpiry: false }
      void load()
    },

    /** Call it when the picture at this URL fails to load. */
    failed(address: string) {
      if (address !== store.read().url) return
      if (address === localUrl) {
        lostUrl = address
        show(undefined)
        return void load()
      }
      const ends = candidates[0]?.ticket_expires_at ?? 0
      candidates = candidates.slice(1)
      if (!askedAgain.afterExpiry && ends <= clock() / 1000 + SHORT_S) {
        askedAgain = { ...askedAgain, afterExpiry: true }
        show(undefined)
        return void load()
      }
      show(candidates[0]?.url)
    },

    close() {
      newest++
    },
  }
}
