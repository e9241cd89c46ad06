import type { SavedArtifact } from '#common/bridge/records.ts'
import { lacksService } from '#common/cloud/exchange.ts'
import { cloudNow, noteCloudTime } from '#common/cloud/time.ts'
import type { WorksItem, WorksPage } from '#common/creation/works.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import { type Availability, isWorkDownloaded, type WorksStatusFilter, worksPageUrl } from '../model/works/works.ts'

export const WORKS_PER_PAGE = 20
const WORKS_PER_SEARCH = 50
const MOST_LOCAL_IDS = 1000
const REFRESH_MS = 30_000
const CLOCK_MS = 15_000

export type WorksListState = Availability & {
  works: readonly WorksItem[]
  /** The number of matches on all pages. */
  total: number
  /** The number of works on earlier pages. */
  offset: number
  keyword: string
  status: WorksStatusFilter
  /** Shows only works that aren't on this machine; a filter of the completed works. */
  unsaved: boolean
  /** Raised by every refresh, which also reloads the thumbnails. */
  refreshes: number
  /** Loading was started by the user; background refreshes don't set it. */
  loading: boolean
  error: string
}

export type WorksList = ReturnType<typeof createWorksList>

const failure = (error: unknown) =>
  lacksService(error) ? '作品列表服务尚未更新，请稍后重试。' : cleanBridgeError(error, '作品加载失败，请重试')

const lastPageOf = (total: number) => Math.max(0, Math.ceil(total / WORKS_PER_PAGE) - 1) * WORKS_PER_PAGE

/** The controller of the list: filters, pages and background refreshes. */
export function createWorksList(needs: {
  ask(path: ReturnType<typeof worksPageUrl>): Promise<WorksPage>
  /** The files among these that the user has saved on this machine. */
  savedFiles(ids: string[]): Promise<readonly SavedArtifact[]>
  /** Those of which the program has copies of its own. */
  ownCopies(ids: string[]): Promise<readonly SavedArtifact[]>
  /** Stores the open project's draft, which may have a new cover. */
  saveDraft(): Promise<unknown>
  withDraftCover(work: WorksItem): WorksItem
}) {
  const { ask, savedFiles, ownCopies, saveDraft, withDraftCover } = needs
  const now = () => cloudNow() / 1000
  const store = createStore<WorksListState>({
    works: [],
    total: 0,
    offset: 0,
    keyword: '',
    status: 'all',
    unsaved: false,
    saved: new Map(),
    copies: new Map(),
    refreshes: 0,
    loading: true,
    error: '',
    now: now(),
  })
  const { set } = store
  /** Cancel counter: only the newest load changes the state. */
  let newest = 0
  let running = false

  async function readPages(isNewest: () => boolean): Promise<WorksPage> {
    const { keyword, status, offset, unsaved } = store.read()
    async function page(from: number, size?: number) {
      const answer = await ask(worksPageUrl(from, keyword, status, size))
      noteCloudTime(answer.server_time)
      return answer
    }
    if (!unsaved) return page(offset)
    // The cloud doesn't know which files are on this machine, so all works are read and filtered here.
    const first = await page(0, WORKS_PER_SEARCH)
    const items = [...first.items]
    for (let { total } = first; items.length < total && isNewest(); ) {
      const next = await page(items.length, WORKS_PER_SEARCH)
      if (next.items.length === 0) break
      items.push(...next.items)
      total = next.total
    }
    // A new work may have shifted another one to the next page: removes duplicates.
    return { ...first, items: [...new Map(items.map(work => [work.id, work])).values()] }
  }

  async function readLocal(find: typeof savedFiles, works: readonly WorksItem[], isNewest: () => boolean) {
    const ids = [...new Set(works.flatMap(({ files }) => files.map(({ id }) => id)))]
    const found = new Map<string, SavedArtifact>()
    for (let at = 0; at < ids.length && isNewest(); at += MOST_LOCAL_IDS)
      for (const file of await find(ids.slice(at, at + MOST_LOCAL_IDS)).catch(() => [])) found.set(file.id, file)
    return found
  }

  async function load(change: Partial<WorksListState> = {}, quietly = false): Promise<void> {
    const mine = ++newest
    const isNewest = () => mine === newest
    running = true
    set(quietly ? change : { ...change, loading: true, error: '' })
    try {
      // Ignored: the workspace reports a draft that can't be stored.
      await saveDraft().catch(() => {})
      const { items, total } = await readPages(isNewest)
      const works = items.map(withDraftCover)
      const saved = await readLocal(savedFiles, works, isNewest)
      if (!isNewest()) return
      const { offset, unsaved, refreshes } = store.read()
      // The program's own copies don't count as saved.
      const known = { saved, copies: new Map(), now: now() }
      const left = unsaved ? works.filter(work => !isWorkDownloaded(work, known)) : works
      const shown = unsaved
        ? { works: left.slice(offset, offset + WORKS_PER_PAGE), total: left.length }
        : { works: left, total }
      // The current page is empty by now: loads the last one.
      if (shown.works.length === 0 && offset > lastPageOf(shown.total))
        return await load({ offset: lastPageOf(shown.total) }, quietly)
      // Only of the shown works: every copy takes a place among the limited local URLs.
      const copies = await readLocal(ownCopies, shown.works, isNewest)
      if (!isNewest()) return
      running = false
      set({ ...shown, saved, copies, now: now(), refreshes: refreshes + 1, loading: false, error: '' })
    } catch (error) {
      if (!isNewest()) return
      running = false
      set({ loading: false, error: failure(error) })
    }
  }

  return {
    store,

    /** Loads the list and refreshes it regularly. Returns a function that stops it. */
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
    /** `page` starts at 1. */
    turnTo: (page: number) => load({ offset: (page - 1) * WORKS_PER_PAGE }),
    refresh: () => load(),
    /** A background refresh, after a change elsewhere. */
    refreshQuietly: () => load({}, true),

    /** Takes "重试" off a work that was retried: another press before the list is reloaded would pay for it again. */
    retried(id: string) {
      const works = store.read().works.map(work => (work.id === id ? { ...work, retryable: false } : work))
      return load({ works }, true)
    },

    /** Removes a deleted work. */
    remove(id: string) {
      const { works, total, offset } = store.read()
      const left = Math.max(0, total - 1)
      const shown = works.filter(work => work.id !== id)
      return load({ works: shown, total: left, offset: Math.min(offset, lastPageOf(left)) }, true)
    },
  }
}
