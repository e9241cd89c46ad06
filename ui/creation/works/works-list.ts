import type { SavedArtifact } from '#common/bridge/records.ts'
import type { WorksItem, WorksPage } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { createStore } from '#ui/kit/store.ts'
import { isWorkDownloaded, type WorksStatusFilter, worksPageUrl } from '../model/works/works.ts'

export const WORKS_PER_PAGE = 20
const WORKS_PER_SEARCH = 50
const MOST_SAVED_IDS = 1000
const REFRESH_MS = 30_000
const CLOCK_MS = 15_000

export type WorksListState = {
  works: readonly WorksItem[]
  /** All that match, on every page. */
  total: number
  /** How many works lie on the pages before. */
  offset: number
  keyword: string
  status: WorksStatusFilter
  /** Shows only what isn't saved on this machine yet; it exists among the completed works. */
  unsaved: boolean
  /** The works' files that are on this machine, by their ids. */
  saved: ReadonlyMap<string, SavedArtifact>
  /** Grows when the list was read anew, and with it the pictures. */
  refreshes: number
  /** The user waits for this list; what the list does by itself isn't announced. */
  loading: boolean
  error: string
  /** The cloud's time in Unix seconds: files expire by it. */
  now: number
}

export type WorksList = ReturnType<typeof createWorksList>

const failure = (error: unknown) =>
  error instanceof CloudCallError && error.status === 404
    ? '作品列表服务尚未更新，请稍后重试。'
    : cleanBridgeError(error, '作品加载失败，请重试')

const lastPageOf = (total: number) => Math.max(0, Math.ceil(total / WORKS_PER_PAGE) - 1) * WORKS_PER_PAGE

/** One account's works as the user filters and leafs through them, kept up to date while they are shown. */
export function createWorksList(needs: {
  ask(path: ReturnType<typeof worksPageUrl>): Promise<WorksPage>
  /** The files among these that are on this machine. */
  savedFiles(ids: string[]): Promise<readonly SavedArtifact[]>
  /** Brings the open project's draft up to date, in which a new cover may stand. */
  saveDraft(): Promise<unknown>
  withDraftCover(work: WorksItem): WorksItem
  clock?(): number
}) {
  const { ask, savedFiles, saveDraft, withDraftCover, clock = Date.now } = needs
  const store = createStore<WorksListState>({
    works: [],
    total: 0,
    offset: 0,
    keyword: '',
    status: 'all',
    unsaved: false,
    saved: new Map(),
    refreshes: 0,
    loading: true,
    error: '',
    now: clock() / 1000,
  })
  const { set } = store
  /** How far the cloud's clock is ahead of this machine's, in seconds. */
  let ahead = 0
  const now = () => clock() / 1000 + ahead
  /** Only the newest load writes. */
  let newest = 0
  let running = false

  async function readPages(isNewest: () => boolean): Promise<WorksPage> {
    const { keyword, status, offset, unsaved } = store.read()
    async function page(from: number, size?: number) {
      const answer = await ask(worksPageUrl(from, keyword, status, size))
      ahead = answer.server_time - clock() / 1000
      return answer
    }
    if (!unsaved) return page(offset)
    // Only this machine knows what it has saved, so all works are needed to tell which ones are left.
    const first = await page(0, WORKS_PER_SEARCH)
    const items = [...first.items]
    for (let { total } = first; items.length < total && isNewest(); ) {
      const next = await page(items.length, WORKS_PER_SEARCH)
      if (next.items.length === 0) break
      items.push(...next.items)
      total = next.total
    }
    // A work that came in meanwhile has pushed another one onto the next page.
    return { ...first, items: [...new Map(items.map(work => [work.id, work])).values()] }
  }

  async function readSaved(works: readonly WorksItem[], isNewest: () => boolean) {
    const ids = [...new Set(works.flatMap(({ files }) => files.map(({ id }) => id)))]
    const saved = new Map<string, SavedArtifact>()
    for (let at = 0; at < ids.length && isNewest(); at += MOST_SAVED_IDS)
      for (const file of await savedFiles(ids.slice(at, at + MOST_SAVED_IDS)).catch(() => [])) saved.set(file.id, file)
    return saved
  }

  async function load(change: Partial<WorksListState> = {}, quietly = false): Promise<void> {
    const mine = ++newest
    const isNewest = () => mine === newest
    running = true
    set(quietly ? change : { ...change, loading: true, error: '' })
    try {
      // A draft that can't be stored is the workspace's trouble; the works are there all the same.
      await saveDraft().catch(() => {})
      const { items, total } = await readPages(isNewest)
      const works = items.map(withDraftCover)
      const saved = await readSaved(works, isNewest)
      if (!isNewest()) return
      const { offset, unsaved, refreshes } = store.read()
      const left = unsaved ? works.filter(work => !isWorkDownloaded(work, saved)) : works
      const shown = unsaved
        ? { works: left.slice(offset, offset + WORKS_PER_PAGE), total: left.length }
        : { works: left, total }
      // The page that was open has run empty.
      if (shown.works.length === 0 && offset > lastPageOf(shown.total))
        return await load({ offset: lastPageOf(shown.total) }, quietly)
      running = false
      set({ ...shown, saved, now: now(), refreshes: refreshes + 1, loading: false, error: '' })
    } catch (error) {
      if (!isNewest()) return
      running = false
      set({ loading: false, error: failure(error) })
    }
  }

  return {
    store,

    /** Reads the list and keeps it up to date until the answered function is called. */
    start() {
      void load({}, store.read().works.length > 0)
      const clockTimer = setInterval(() => set({ now: now() }), CLOCK_MS)
      const refreshTimer = setInterval(() => !running && void load({}, true), REFRESH_MS)
      return () => {
        newest++
        clearInterval(clockTimer)
        clearInterval(refreshTimer)
      }
    },

    filter: (status: WorksStatusFilter) => load({ status, unsaved: false, offset: 0 }),
    showUnsaved: (unsaved: boolean) => load({ unsaved, offset: 0 }),
    search: (keyword: string) => load({ keyword: keyword.trim(), offset: 0 }),
    /** Pages count from 1. */
    turnTo: (page: number) => load({ offset: (page - 1) * WORKS_PER_PAGE }),
    refresh: () => load(),
    /** After something has changed elsewhere. */
    refreshQuietly: () => load({}, true),

    /** Takes out a work that was deleted. */
    remove(id: string) {
      const { works, total, offset } = store.read()
      const left = Math.max(0, total - 1)
      const shown = works.filter(work => work.id !== id)
      return load({ works: shown, total: left, offset: Math.min(offset, lastPageOf(left)) }, true)
    },
  }
}
