import type { PlainRecord } from '#common/checks.ts'
import type { MediaLink } from '#common/creation/media.ts'
import type {
  PortraitCatalog,
  PortraitGroup,
  PortraitItem,
  PortraitLookRequest,
  PortraitPreset,
} from '#common/creation/persons.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'
import {
  choosePortraitGroupRequest,
  type PhotoMedia,
  type PortraitPhoto,
  readGroup,
  refreshPortraitAuthorization,
  stampPortraitReceipt,
} from '../rules.ts'
import {
  freshLibrary,
  type GivenPhotos,
  type LibraryState,
  photoInQuestion,
  photoOf,
  shownGroup,
  storedGroupRequest,
  storedLookRequest,
} from './state.ts'

export type PortraitLibraryNeeds = {
  api: {
    portraitCatalog(): Promise<PortraitCatalog>
    createPortraitGroup(id: string, name: string): Promise<PortraitGroup>
    portraitGroup(id: string): Promise<PortraitGroup>
    createPortrait(request: PortraitLookRequest): Promise<PortraitItem>
    portrait(id: string): Promise<PortraitItem>
  }
  media(assetId: string): Promise<MediaLink>
  /** The open project with its draft as it is now. */
  project(): Pick<CreationProject, 'id' | 'draft'> | null
  patchDraft(patch: PlainRecord, projectId: string): void
  /** Resolves once the draft would survive a kill of the program. */
  flush(): Promise<unknown>
  newId(): string
  now(): number
  onSelect(photo: PortraitPhoto): void
  onPreset(preset: PortraitPreset): void
  onUpload(): void
  close(): void
}

const POLL_MS = 3500

/** Whether the record of a person is about to change: the request may have arrived, or the code was not scanned yet. */
const isAwaited = ({ status }: PortraitGroup) => status === 'submitting' || status === 'awaiting_authorization'

export const FIRST_READ_FAILED = '人物库读取失败'

/** Whether the opening and the project for which an operation began are still the present ones. */
type Still = () => boolean

/**
 * The people who may appear in the user's videos, and the authorisation of new ones. Call `open` and `close` with the
 * dialog.
 */
export function createPortraitLibrary(needs: PortraitLibraryNeeds) {
  const { api, project, newId, now } = needs
  const store = createStore<LibraryState>({ ...freshLibrary, name: '我的形象' })
  const photoMedia = createPhotoMedia(needs)
  /** The requests for photos that were sent here: after a lost answer the same request is repeated. */
  const asked = new Map<string, PortraitLookRequest>()

  let generation = 0
  let isOpen = false
  let operation: object | null = null
  /** The person whose authorisation is awaited: answers about others are outdated. */
  let awaitedId = ''
  /** The person and the photo that were joined automatically, which happens only once. */
  let joined = ''
  let reads = 0
  let shownRead = 0

  const state = store.read
  function change(patch: Partial<LibraryState>) {
    store.set(patch)
    continueByItself()
    keepPolling()
  }

  function scope(): Still {
    const begun = generation
    const projectId = project()?.id
    return () => begun === generation && project()?.id === projectId
  }

  /** Runs one operation at a time; further ones are ignored meanwhile. */
  async function run(work: (still: Still) => Promise<void>): Promise<void> {
    if (operation || !isOpen) return
    const mine = {}
    const still = scope()
    operation = mine
    change({ busy: true, error: '' })
    try {
      await work(still)
    } catch (error) {
      if (still()) change({ error: cleanBridgeError(error, '操作未完成，请查询原记录') })
    }
    if (operation !== mine) return
    operation = null
    change({ busy: false })
  }

  async function readCatalog(still: Still): Promise<void> {
    const turn = ++reads
    const catalog = await api.portraitCatalog()
    if (!still()) return
    const groups = catalog.groups.map(group => stampPortraitReceipt(group, now()))
    const media = await photoMedia(catalog.items)
    // Race: an older answer may arrive later.
    if (!still() || turn < shownRead) return
    shownRead = turn
    const { current } = state()
    change({
      catalog: { ...catalog, groups },
      media,
      current: groups.find(({ id }) => id === current?.id) ?? current,
    })
  }

  /** Stores a request in the draft before it is sent; false when it must not be sent any more. */
  async function keep(patch: PlainRecord, still: Still): Promise<boolean> {
    const projectId = project()?.id
    if (!projectId) throw new Error('请登录并选择创作项目')
    needs.patchDraft(patch, projectId)
    await needs.flush()
    return still()
  }

  async function askForPerson(still: Still, name: string, force = false): Promise<void> {
    const stored = storedGroupRequest(project()?.draft ?? {})
    const request = choosePortraitGroupRequest(stored, state().catalog?.groups ?? [], name, newId, force)
    if (!(await keep({ commercePortraitRequest: request }, still))) return
    awaitedId = request.id
    change({ scannedId: '', groupId: request.id, current: { ...request, status: 'submitting' } })
    const group = await api.createPortraitGroup(request.id, request.name)
    if (!still()) return
    change({ current: stampPortraitReceipt(group, now()), groupId: group.id })
    await readCatalog(still)
  }

  function requestFor(photo: PortraitPhoto, groupId: string): PortraitLookRequest {
    const stored = storedLookRequest(project()?.draft ?? {})
    if (stored?.asset_id === photo.id && stored.group_id === groupId) return stored
    const earlier = asked.get(`${groupId}:${photo.id}`)
    return earlier ?? { id: newId(), group_id: groupId, asset_id: photo.id, name: photo.name }
  }

  async function addPhoto(still: Still): Promise<void> {
    const photo = photoInQuestion(state())
    const { groupId } = state()
    if (!photo || !groupId) return
    const request = requestFor(photo, groupId)
    asked.set(`${groupId}:${photo.id}`, request)
    if (!(await keep({ commercePortraitUpload: request }, still))) return
    const { id, status } = await api.createPortrait(request)
    if (!still()) return
    await readCatalog(still)
    if (still() && status === 'active') select({ ...photo, portrait_id: id, portrait_status: status })
  }

  /** Ends the dialog first, so that a pending operation doesn't hand over a second photo. */
  function select(photo: PortraitPhoto) {
    end()
    needs.onSelect(photo)
    needs.close()
  }

  /**
   * Adds the photo automatically once its person has given the authorisation. After a failure the user has to press.
   */
  function continueByItself() {
    const photo = photoInQuestion(state())
    const group = shownGroup(state())
    const { catalog, busy } = state()
    if (!isOpen || !photo || !catalog || busy || group?.status !== 'active') return
    const look = catalog.items.find(item => item.group_id === group.id && item.asset_id === photo.id)
    if (look?.status === 'active') {
      const known = photoOf(state(), look)
      if (known) select(known)
    }
    const pair = `${group.id}:${photo.id}`
    if (look || pair === joined) return
    joined = pair
    void run(addPhoto)
  }

  let polling: { timer: ReturnType<typeof setInterval>; watched: unknown[] } | undefined
  let ticking = false

  async function tick(): Promise<void> {
    if (ticking || operation) return
    ticking = true
    const still = scope()
    const { current, catalog } = state()
    try {
      if (current && isAwaited(current)) {
        const group = await api.portraitGroup(current.id).catch(() => undefined)
        if (still() && group && group.id === awaitedId) {
          // The record settles a request whose answer was lost.
          const settled = current.status === 'submitting' && { error: '' }
          change({ ...settled, current: stampPortraitReceipt(group, now()) })
        }
      }
      for (const { id, status } of catalog?.items ?? []) if (status === 'processing' && still()) await api.portrait(id)
      if (still()) await readCatalog(still)
    } catch {
      // The next tick tries again.
    }
    ticking = false
  }

  function keepPolling() {
    const { catalog, current, busy } = state()
    const shown = shownGroup(state())
    const watched = [isOpen, catalog, current?.id, current?.status, shown?.id, busy]
    if (polling && watched.every((value, place) => value === polling?.watched[place])) return
    clearInterval(polling?.timer)
    polling = undefined
    // An authorised person is shown as waiting until the catalogue was reloaded, and that may fail once.
    const waits =
      [current, shown].some(group => group && isAwaited(group)) ||
      catalog?.items.some(({ status }) => status === 'processing')
    if (isOpen && waits) polling = { timer: setInterval(tick, POLL_MS), watched }
  }

  function show(group: PortraitGroup | null) {
    awaitedId = group?.id ?? ''
    change({ groupId: awaitedId, current: group })
  }

  const checkAuthorization = () =>
    run(async still => {
      const group = shownGroup(state())
      const answer = group && (await readGroup(group, api.portraitGroup))
      if (!answer || !still() || answer.id !== awaitedId) return
      change({ current: stampPortraitReceipt(answer, now()) })
      await readCatalog(still)
    })

  function end() {
    generation++
    isOpen = false
    operation = null
    change({ busy: false })
  }

  return {
    store,

    /** Called when the dialog opens, or when another project was opened below it. */
    open() {
      generation++
      isOpen = true
      operation = null
      awaitedId = ''
      joined = ''
      change(freshLibrary)
      const still = scope()
      readCatalog(still).catch(error => {
        if (still()) change({ error: cleanBridgeError(error, FIRST_READ_FAILED) })
      })
    },
    close: end,
    /** Closes the dialog, unless an operation is running. */
    leave: () => void (state().busy || needs.close()),

    take: (given: GivenPhotos) => change({ photo: given.photo, photos: given.photos }),
    setName: (name: string) => change({ name }),
    choosePhoto: (photoId: string) => change({ photoId }),
    showPreset: (presetKey: string) => change({ presetKey }),
    /** The photos of one person; null goes back to the library. */
    show,

    reread: () => run(readCatalog),
    addPerson: () => run(still => askForPerson(still, state().name)),
    addPhoto: () => run(addPhoto),
    /** Refreshes the record of one photo. */
    lookUp: (item: PortraitItem) =>
      run(async still => {
        await api.portrait(item.id)
        if (still()) await readCatalog(still)
      }),

    /** The user says that the code was scanned. */
    scanned() {
      change({ scannedId: shownGroup(state())?.id ?? '' })
      return checkAuthorization()
    },
    checkAuthorization,
    showCodeAgain: () => change({ scannedId: '' }),
    refreshCode: () =>
      run(async still => {
        const group = shownGroup(state())
        if (!group) return
        const anew = async () => void (still() && (await askForPerson(still, group.name, true)))
        const answer = await refreshPortraitAuthorization(group, api.portraitGroup, anew)
        if (!answer || !still()) return
        change({ current: stampPortraitReceipt(answer, now()) })
        await readCatalog(still)
      }),

    choosePreset(preset: PortraitPreset) {
      needs.onPreset(preset)
      needs.close()
    },
    chooseLook(item: PortraitItem) {
      const photo = photoOf(state(), item)
      if (photo && item.status === 'active') select(photo)
    },
    upload() {
      needs.close()
      needs.onUpload()
    },
  }
}

export type PortraitLibrary = ReturnType<typeof createPortraitLibrary>

/** How long a URL is reused; it expires after five minutes. */
const FRESH_MS = 120_000

/**
 * Loads the URLs of the photos; one that can't be loaded is left out. Fresh URLs are reused, so that pictures
 * don't flicker.
 */
function createPhotoMedia({ media, now }: { media(assetId: string): Promise<MediaLink>; now(): number }) {
  const known = new Map<string, { at: number; link: MediaLink }>()

  async function linkOf(assetId: string): Promise<MediaLink> {
    const found = known.get(assetId)
    if (found && now() - found.at < FRESH_MS) return found.link
    const link = await media(assetId)
    known.set(assetId, { at: now(), link })
    return link
  }

  return async (items: readonly PortraitItem[]): Promise<PhotoMedia> => {
    const found = await Promise.all(
      items.map(async ({ asset_id }): Promise<[string, PortraitPhoto][]> => {
        const link = await linkOf(asset_id).catch(() => undefined)
        return link ? [[asset_id, { ...link.asset, url: link.url }]] : []
      }),
    )
    return new Map(found.flat())
  }
}
