/*
 * Tests how pressing a video mode's entry opens a project and then its screen. Most cases call
 * `selectModeEntry` with a hand-made place whose functions are mocks, and look at what reached
 * `selectMode`, `go` or the toasts. The first case uses a real workspace instead, because it
 * depends on the `opening` state that `whileOpening` keeps. The remembered product mode and the
 * toasts are shared by the whole module, so cases reset them where they matter.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { workspaceWith } from '#ui/creation/workspace/fixture.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { type EntryMode, navigationState, videoModeEntries } from './navigation.ts'
import { type ModeEntryPlace, selectModeEntry } from './select-mode-entry.ts'

const entryOf = (mode: EntryMode) => {
  const entry = videoModeEntries.find(each => each.mode === mode)
  if (!entry) throw new Error(mode)
  return entry
}
/**
 * The id equals the mode, so a list made with this should hold one project per mode.
 */
const project = (mode: CreationMode, draft = {}): CreationProject => ({
  id: mode,
  mode,
  name: mode,
  version: 1,
  source: null,
  source_revision: 0,
  outputs: [],
  draft,
})

/**
 * By default nothing stands in the way: no work is running, the user may leave and is signed in.
 * Fields of `workspace` are merged one by one, while the others are replaced as a whole.
 */
function placeWith({
  workspace,
  ...more
}: { workspace?: Partial<ModeEntryPlace['workspace']> } & Omit<Partial<ModeEntryPlace>, 'workspace'> = {}) {
  return {
    workspace: {
      active: null,
      projects: [],
      loading: false,
      opening: null,
      // Runs the work at once and says that the user is still there, without recording an
      // `opening`.
      whileOpening: <Answer>(_: CreationMode, open: (isThere: () => boolean) => Promise<Answer>) => open(() => true),
      selectMode: vi.fn(async () => {}),
      ...workspace,
    },
    shellBusy: false,
    isSignedIn: async () => true,
    mayLeave: vi.fn(async () => true),
    go: vi.fn(async () => {}),
    trackFeature: vi.fn(),
    ...more,
  }
}

beforeEach(() => {
  // One case below sets this to `product_showcase`, which would otherwise leak into later ones.
  navigationState.rememberedProductMode = 'product_oral'
})

it('opens the mode, then its screen, unless the user has gone to another one or a project is being opened', async () => {
  const { workspace, place, read } = workspaceWith([])
  await workspace.open()
  let opened = () => {}
  // Each call stays pending until `opened` is called, which gives the test time to act during the
  // opening.
  const selectMode = vi.fn(() => new Promise<void>(resolve => (opened = resolve)))
  const press = (mode: EntryMode, go: ModeEntryPlace['go']) =>
    selectModeEntry(entryOf(mode), placeWith({ workspace: { ...read(), ...workspace.operations, selectMode }, go }))
  const go = vi.fn(async () => {})
  // The order matters: the fixture's route stays as the last round left it, and both rounds must
  // begin on `/`. The first round stays there and so reaches the screen; the second moves to
  // `/my-videos` and doesn't.
  for (const route of ['/', '/my-videos']) {
    const first = press('creative', go)
    // Has to poll, since `mayLeave` is awaited before the opening is recorded.
    await expect.poll(() => read().opening).toEqual({ mode: 'creative', from: 'digital', route: '/' })
    // Returns at once because a project is being opened, so `live` is missing from the calls
    // below.
    await press('live', go)
    place.route = route
    opened()
    await first
    expect(read().opening).toBeNull()
  }
  expect(selectMode.mock.calls).toEqual([
    ['creative', false],
    ['creative', false],
  ])
  expect(go.mock.calls).toEqual([['/creative']])
})

it.each<[string, EntryMode, CreationMode, boolean]>([
  ['starts anew beside a video that was begun', 'creative', 'creative', true],
  ['reopens a project without one', 'live', 'live', false],
  ['always reopens the digital human', 'digital', 'digital', false],
  ['returns to the way of making product videos used last', 'product_oral', 'product_showcase', true],
])('%s', async (_, entry, mode, fresh) => {
  navigationState.rememberedProductMode = 'product_showcase'
  // Only the presence of `videoIntent` counts, not its content.
  const begun = { videoIntent: { key: 'k' } }
  const projects = [
    project('creative', begun),
    project('live'),
    project('digital', begun),
    project('product_showcase', begun),
  ]
  const place = placeWith({ workspace: { projects } })
  await selectModeEntry(entryOf(entry), place)
  expect(place.workspace.selectMode).toHaveBeenCalledWith(mode, fresh)
})

it.each([
  ['was ordered just now', {}, { videoIntent: { key: 'k' } }, true],
  ['has come', { videoIntent: { key: 'k' } }, {}, false],
])('knows that the video of the open project %s', async (_, listed, now, fresh) => {
  // The list gets `listed` and the open project gets `now`. The open one is looked up first, so
  // its draft decides even when the list says otherwise.
  const [projects, active] = [[project('store_visit', listed)], project('store_visit', now)]
  const place = placeWith({ workspace: { active, projects } })
  await selectModeEntry(entryOf('store_visit'), place)
  expect(place.workspace.selectMode).toHaveBeenCalledWith('store_visit', fresh)
})

it('changes no project when the user wants to stay with unsaved work', async () => {
  const place = placeWith({ mayLeave: async () => false })
  await selectModeEntry(entryOf('live'), place)
  expect(place.workspace.selectMode).not.toHaveBeenCalled()
})

it.each([
  ['项目已删除', '项目已删除'],
  ['', '项目加载失败'],
])('says why a mode could not be opened (%j)', async (message, shown) => {
  const place = placeWith({ workspace: { selectMode: () => Promise.reject(new Error(message)) } })
  await selectModeEntry(entryOf('live'), place)
  // Takes the last toast, as those of earlier cases may still be there.
  expect(toastStore.read().at(-1)).toMatchObject({ kind: 'error', text: shown })
  expect(place.go).not.toHaveBeenCalled()
})

it('tells the next account nothing of a mode that the former one could not open', async () => {
  // The cases above leave error toasts behind, and this one expects an empty store.
  dismissAllToasts()
  const selectMode = () => Promise.reject(new Error('登录账号已变化'))
  await selectModeEntry(entryOf('live'), placeWith({ workspace: { selectMode }, isSignedIn: async () => false }))
  expect(toastStore.read()).toEqual([])
})
