/*
 * Checks how projects are kept on this computer and opened again: drafts, the list of known
 * projects, cleanup after a deletion, the saving of media and the choice of the first screen. The
 * storage tests run on an in-memory store from `storageWith` and often look at its map directly,
 * so they also pin which raw records remain. Several replace `setItem` to imitate a full storage,
 * which makes the order of removing and writing visible.
 */
import { expect, test, vi } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import { artifact, fullState, idOf, projectOf } from '../workflow/fixture.ts'
import { drainProjectCleanup, forgetLocalProject, parseDeleteReceipt, readCleanupLedger } from './cleanup.ts'
import { archiveWorkflowMedia, digitalProjectName, workflowMediaItems } from './digital.ts'
import { draftText, knownProjects, parseStoredDraft, readProjectDraft, seedProjectDraft } from './drafts.ts'
import { projectToOpen, reopenRouteFor } from './routes.ts'
import { type KeyValueStore, roomyStorage, storageKeys, workflowBrowserKey } from './storage.ts'

/**
 * The map is returned along with the store so that a test can inspect the records without going
 * through the code under test. `key` follows the order of insertion, and `length` is a getter
 * because a plain property would keep the size from the start.
 */
function storageWith(records: Record<string, string> = {}) {
  const map = new Map(Object.entries(records))
  const storage: KeyValueStore = {
    getItem: key => map.get(key) ?? null,
    setItem: (key, value) => void map.set(key, value),
    removeItem: key => void map.delete(key),
    key: index => [...map.keys()][index] ?? null,
    get length() {
      return map.size
    },
  }
  return { storage, map }
}

const user = idOf('1')
const [mine, other] = [idOf('a1'), idOf('a2')]
const draftKey = (project: string) => storageKeys.projectDraft(user, project)

test("drafts keep no addresses, and one that can't be read is told from one that isn't there", () => {
  const text = draftText({ form: { refs: [{ id: 'x', url: 'blob:1' }] }, workflow: { dataUrl: 'data:' } })
  expect(parseStoredDraft(text)).toEqual({ state: 'read', draft: { form: { refs: [{ id: 'x' }] }, workflow: {} } })
  expect(parseStoredDraft(null)).toEqual({ state: 'none' })
  // Broken JSON, another schema number, a draft that isn't an object and the text `null` all count
  // as unread, whereas a missing record is `none`. The difference decides whether a new draft may
  // be written.
  for (const unread of ['{', '{"schema":3,"draft":{}}', '{"schema":1,"draft":7}', 'null'])
    expect(parseStoredDraft(unread)).toEqual({ state: 'unread' })

  const { storage, map } = storageWith({ [draftKey(mine)]: '{' })
  // Seeding over an unreadable record throws and leaves its text as it was, so that the user's
  // work isn't replaced by an empty draft.
  expect(() => seedProjectDraft(storage, user, mine, {})).toThrow('原工程草稿无法读取，请保留原记录后重试')
  expect(map.get(draftKey(mine))).toBe('{')
  seedProjectDraft(storage, user, other, { a: 1 })
  // Seeding fills only an empty place: the second call changes nothing and `a` stays 1.
  seedProjectDraft(storage, user, other, { a: 2 })
  expect(readProjectDraft(storage, user, other)).toEqual({ a: 1 })
})

test('a full storage gives up its cached catalogues for a draft, and nothing else', () => {
  const { storage, map } = storageWith({ [storageKeys.coverCatalog(user)]: 'cached', [draftKey(other)]: 'draft' })
  const write = storage.setItem
  storage.setItem = (key, value) => {
    // The store holds two records, and overwriting an existing one still works. The new draft
    // therefore fits only after the cached catalogue has gone.
    if (map.size >= 2 && !map.has(key)) throw new Error('full')
    write(key, value)
  }
  roomyStorage(storage).setItem(draftKey(mine), 'new')
  expect([...map.keys()]).toEqual([draftKey(other), draftKey(mine)])
  // Now both records are drafts, so there is nothing to give up and the original error comes
  // through.
  expect(() => roomyStorage(storage).setItem('more', 'x')).toThrow('full')
})

test('a start knows the selected project first and none that was deleted', () => {
  const { storage } = storageWith({
    [draftKey(mine)]: '{}',
    [draftKey(other)]: '{}',
    [draftKey('legacy')]: '{}',
    [storageKeys.projectDraft(idOf('2'), idOf('a3'))]: '{}',
    [storageKeys.deletedWork(user, mine)]: '1',
    [storageKeys.selectedProject(user)]: idOf('a4'),
  })
  // The selected `a4` leads although it has no draft here. The project marked as deleted, the key
  // `legacy` and the draft of another user are left out.
  expect(knownProjects(storage, user)).toEqual([idOf('a4'), other])
})

test('forgetting a project notes what only it used, and the note survives a failed removal', async () => {
  const shared = idOf('b1')
  // Starting at 65,536 gives five hex digits for every index, so the padding yields 2500 different
  // ids of 32 characters that are already in order.
  const own = Array.from({ length: 2500 }, (_, index) => (index + 65_536).toString(16).padStart(32, 'c'))
  const { storage, map } = storageWith({
    [draftKey(mine)]: JSON.stringify({ schema: 2, draft: { ids: [shared, mine, ...own] } }),
    [draftKey(other)]: JSON.stringify({ schema: 2, draft: { deep: [{ id: shared }] } }),
    [workflowBrowserKey(user)]: JSON.stringify({ projectId: mine }),
    [storageKeys.selectedProject(user)]: mine,
    [storageKeys.cleanup(user)]: JSON.stringify({ 'not-an-id': [] }),
  })
  forgetLocalProject(storage, user, mine, [shared])
  // The draft, the selection and the browser record that pointed to the project are gone; the
  // deletion mark and the cleanup note have been added or kept.
  expect([...map.keys()].sort()).toEqual(
    [draftKey(other), storageKeys.cleanup(user), storageKeys.deletedWork(user, mine)].sort(),
  )
  // `shared` isn't noted because the other draft holds it, even deep in a list, and neither is the
  // project's own id. An entry under an odd key stays as it was.
  expect(readCleanupLedger(storage, user)).toEqual({ 'not-an-id': [], [mine]: own })
  expect(() => forgetLocalProject(storage, user, 'x', [])).toThrow('工程清理参数无效')

  const blocked = async ({ ids }: { ids: string[] }) => {
    // Index 1500 lies in the second batch of 1000, so the drain fails after the first batch has
    // already succeeded.
    if (ids.includes(own[1500] ?? '')) throw new Error('被占用')
  }
  await expect(drainProjectCleanup(storage, user, blocked)).rejects.toThrow('被占用')
  expect(readCleanupLedger(storage, user)).toHaveProperty(mine)
  const remove = vi.fn(async (_: { ids: string[] }) => {})
  await drainProjectCleanup(storage, user, remove)
  // The retry hands over all 2500 ids again, including the first batch, so removing an id a second
  // time has to be harmless.
  expect(remove.mock.calls.map(([{ ids }]) => ids.length)).toEqual([1000, 1000, 500])
  expect(readCleanupLedger(storage, user)).toEqual({ 'not-an-id': [] })
  // Without a remover the drain rejects instead of dropping the ledger, which keeps the notes for
  // a client that can do the work.
  await expect(drainProjectCleanup(storage, user)).rejects.toThrow('请更新桌面客户端后完成本机工程清理')
  expect(() => parseDeleteReceipt({ deleted: true, project_id: other, asset_ids: [] }, mine)).toThrow()
})

test('deleting a work makes room in a storage that is full', () => {
  const { storage, map } = storageWith({ [draftKey(mine)]: draftText({ id: idOf('c') }), [draftKey(other)]: '{}' })
  const write = storage.setItem
  storage.setItem = (key, value) => {
    // Writing fails for as long as the draft exists. The ids must be read from the draft first,
    // then the draft removed, and only then the note written; any other order loses the ids or
    // throws.
    if (map.has(draftKey(mine))) throw new Error('full')
    write(key, value)
  }
  forgetLocalProject(storage, user, mine, [])
  expect(readCleanupLedger(storage, user)).toEqual({ [mine]: [idOf('c')] })
  expect(map.has(draftKey(mine))).toBe(false)
})

test('the media of a project are kept once each, and what fails is counted', async () => {
  const expired = { ...artifact('avatar', idOf('e2')), expiresAt: 0 }
  const made = { cover: artifact('cover', idOf('e1')), audio: artifact('audio', 'sample'), avatar: expired }
  const state = fullState({ artifacts: made })
  // The outfit has the same id as the avatar in the state, so the list must name that id once. The
  // expired avatar and the audio with the id `sample` must not appear.
  const outfit = artifact('outfit', state.avatarId)
  const items = workflowMediaItems({ ...state, artifacts: { ...state.artifacts, outfit } })
  expect(items).toEqual([
    { assetId: idOf('e1'), kind: 'image' },
    { assetId: state.avatarId, kind: 'image' },
    { assetId: state.voicePreview?.id, kind: 'audio' },
  ])
  const archive = async ({ kind }: { kind: string }) => (kind === 'image' ? Promise.reject(new Error('x')) : undefined)
  // Both images are refused, the cover and the avatar, while the audio succeeds: one failure
  // doesn't stop the others, and the message counts two.
  await expect(archiveWorkflowMedia(state, user, archive)).rejects.toThrow('2份工程媒体未能保存在本机')
  await expect(archiveWorkflowMedia(state, user)).rejects.toThrow('请更新桌面客户端后保存工程媒体')
})

const filmed = { source: { id: idOf('e4'), kind: 'video', name: '口播', created_at: 1 } }

// A stored step counts only if it is a known one, so `/admin` falls back to `/copy`. Filmed
// footage without copy goes to `/effects`, even when the copy is just white space, unless the step
// is already a packaging one such as `/publish`. The mode `constructor` would find an inherited
// property in a plain lookup, which is why the route is checked with `Object.hasOwn`.
test.each<[route: string | undefined, project: Partial<CreationProject>]>([
  ['/cover', { draft: { digitalProject: { lastStep: '/cover' } } }],
  ['/copy', { draft: { digitalProject: { lastStep: '/admin' } } }],
  ['/effects', filmed],
  ['/effects', { ...filmed, draft: { digitalProject: { lastStep: '/copy' }, workflow: { copy: ' \n' } } }],
  ['/publish', { ...filmed, draft: { digitalProject: { lastStep: '/publish' } } }],
  ['/avatar', { ...filmed, draft: { digitalProject: { lastStep: '/avatar' }, workflow: { copy: '面包' } } }],
  ['/copy', { source: { ...filmed.source, available: false } }],
  ['/commerce-director', { mode: 'store_visit', draft: { commerceDirector: {}, commerceStep: 2 } }],
  ['/store-visit', { mode: 'store_visit', draft: { commerceStep: 2 } }],
  ['/heartfelt-make', { mode: 'heartfelt', draft: { heartfelt: { confirmedText: '好' } } }],
  [undefined, { mode: 'constructor' as 'live' }],
])('a work opens again on %s', (route, more) => {
  expect(reopenRouteFor(projectOf().id, [projectOf(more)])).toBe(route)
})

test("a work whose project isn't known opens by its mode", () => {
  expect(reopenRouteFor(mine, [], { id: mine, mode: 'omni' })).toBe('/replica')
  // The work is used only if its id is the one asked for; otherwise there is no mode and so no
  // route.
  expect(reopenRouteFor(mine, [], { id: other, mode: 'omni' })).toBeUndefined()
})

test('a start opens what its screen needs', () => {
  const [digital, live] = [projectOf(), projectOf({ id: idOf('e'), mode: 'live' })]
  const open = (route: string, selected: string) => projectToOpen(route, [digital, live], selected)
  expect(open('/my-videos', live.id)).toBe(live)
  // `/voice` makes sense only in a digital project, so the selected live one is passed over for
  // the first digital one.
  expect(open('/voice', live.id)).toBe(digital)
  expect(open('/', 'gone')).toBe(digital)
  expect(open('/heartfelt', live.id)).toEqual({ create: 'heartfelt' })
  // Months count from 0 in `Date`, so 9 is October; hours and minutes are padded to two digits.
  expect(digitalProjectName('image', new Date(2026, 9, 4, 0, 5))).toBe('图片数字人 10/04 00:05')
})
