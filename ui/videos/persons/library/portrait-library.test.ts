/*
 * Tests the portrait library without its dialog, against a fake cloud and with fake timers.
 * `setUp` keeps the draft in memory, the saved draft and the rows of the cloud apart, so that a
 * test can lose an answer, fail a save or switch the project in between. The tests change the
 * cloud's rows directly, let time pass for the polling, and then look at the store, the rows and
 * the calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlainRecord } from '#common/checks.ts'
import type { PortraitCatalog, PortraitGroup, PortraitItem } from '#common/creation/persons.ts'
import type { PortraitPhoto } from '../rules.ts'
import { createPortraitLibrary } from './portrait-library.ts'
import { shownGroup } from './state.ts'

/**
 * Ids of 32 places: `hex(1)` is 31 zeros and a 1. The rows given by the tests start at 900, far
 * from the counter of `newId`, which starts at 1.
 */
const hex = (place: number) => String(place).padStart(32, '0')
const photo: PortraitPhoto = { id: 'local-photo', name: '店长.jpg', url: 'blob:photo', role: 'person' }
const agreed: PortraitGroup = { id: hex(900), name: '店长', status: 'active' }

/** A portrait library with a fake cloud, which can lose its answers. */
function setUp({ groups = [], items = [] }: { groups?: PortraitGroup[]; items?: PortraitItem[] } = {}) {
  // `lost` is the number of coming answers to lose, `made` lists the ids of rows that were really
  // created.
  const cloud = { groups: [...groups], items: [...items], lost: 0, made: [] as string[] }
  // Filled by `flush` alone, so it lacks whatever was patched into the draft but not saved.
  const disk: PlainRecord = {}
  const project = { id: 'project', draft: {} as PlainRecord }
  let ids = 0
  function answer<Row extends { id: string }>(rows: Row[], row: Row): Row {
    // The id must be stored before the request, or a retry after a crash would use another one.
    expect(JSON.stringify(disk)).toContain(row.id)
    // A known id returns the existing row, which is what makes repeating a request harmless.
    const known = rows.find(({ id }) => id === row.id)
    if (!known) {
      rows.push(row)
      cloud.made.push(row.id)
    }
    // Thrown after the row was stored: the request has arrived, and just the answer is missing.
    if (cloud.lost-- > 0) throw new Error('网络连接中断')
    return known ?? row
  }
  const api = {
    portraitCatalog: vi.fn(
      async (): Promise<PortraitCatalog> =>
        structuredClone({ groups: cloud.groups, items: cloud.items, authorization_available: true }),
    ),
    createPortraitGroup: vi.fn(async (id: string, name: string) =>
      answer<PortraitGroup>(cloud.groups, { id, name, status: 'awaiting_authorization' }),
    ),
    portraitGroup: vi.fn(async (id: string) => {
      // The answer is a copy, so a status changed by a test stays unknown to the library until it
      // asks again.
      const group = cloud.groups.find(each => each.id === id)
      if (!group) throw new Error('形象不存在')
      return { ...group }
    }),
    createPortrait: vi.fn(async (look: Omit<PortraitItem, 'status'>) =>
      answer<PortraitItem>(cloud.items, { ...look, status: 'processing' }),
    ),
    portrait: vi.fn(async (id: string) => cloud.items.find(item => item.id === id) as PortraitItem),
  }
  const heard = { onSelect: vi.fn(), onPreset: vi.fn(), onUpload: vi.fn(), close: vi.fn() }
  const flush = vi.fn(async () => void Object.assign(disk, structuredClone(project.draft)))
  const library = createPortraitLibrary({
    api,
    ...heard,
    media: async id => ({ asset: { id, kind: 'photo', name: id, created_at: 0 }, url: `media:${id}` }),
    project: () => project,
    patchDraft: patch => void Object.assign(project.draft, patch),
    flush,
    newId: () => hex(++ids),
    now: Date.now,
  })
  return { library, cloud, api, project, flush, ...heard }
}

/**
 * Lets pending promises finish without moving the clock, so no poll happens.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a photo is handed back once its person has agreed, without another press', async () => {
  const { library, cloud, api, onSelect, close } = setUp()
  library.take({ photo })
  library.open()
  await settled()
  await library.addPerson()
  expect(shownGroup(library.store.read())?.status).toBe('awaiting_authorization')

  for (const group of cloud.groups) group.status = 'active'
  // The first poll learns of the agreement, but its catalogue fails. The photo must wait for the
  // second poll, which shows that polling goes on although the person's own record is settled.
  api.portraitCatalog.mockRejectedValueOnce(new Error('网络连接中断'))
  await vi.advanceTimersByTimeAsync(3500)
  expect(cloud.items).toEqual([])
  await vi.advanceTimersByTimeAsync(3500)
  expect(cloud.items).toMatchObject([{ asset_id: photo.id, name: photo.name }])
  expect(onSelect).not.toHaveBeenCalled()
  for (const item of cloud.items) item.status = 'active'
  await vi.advanceTimersByTimeAsync(3500)
  // `hex(1)` went to the person, so the photo's request has `hex(2)`.
  expect(onSelect.mock.calls).toMatchObject([[{ id: photo.id, portrait_id: hex(2), portrait_status: 'active' }]])
  expect(close).toHaveBeenCalledOnce()
  expect(cloud.made).toHaveLength(2)
  // Selecting has ended the library, so no later poll may hand the photo over again.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onSelect).toHaveBeenCalledOnce()
})

test('a person whose answer was lost is asked for again, not made again', async () => {
  const first = setUp()
  first.library.open()
  await settled()
  first.cloud.lost = 1
  await first.library.addPerson()
  expect(first.library.store.read()).toMatchObject({ error: '网络连接中断', busy: false })
  expect(shownGroup(first.library.store.read())?.status).toBe('submitting')
  // The cloud has the person all the same: the code to scan is shown by itself.
  await vi.advanceTimersByTimeAsync(3500)
  expect(first.library.store.read().error).toBe('')
  expect(shownGroup(first.library.store.read())?.status).toBe('awaiting_authorization')

  first.library.close()
  first.library.open()
  await settled()
  // The new name has no effect: the request stored in the draft is repeated whole, with its old id
  // and name.
  first.library.setName('别的名字')
  await first.library.addPerson()
  expect(first.api.createPortraitGroup.mock.lastCall).toEqual([hex(1), '我的形象'])
  expect(first.cloud.made).toEqual([hex(1)])
})

test('a photo whose answer was lost is never added twice, also when another person was tried meanwhile', async () => {
  const other = { ...agreed, id: hex(901), name: '店员' }
  const { library, cloud, api } = setUp({ groups: [agreed, other] })
  library.take({ photo })
  library.open()
  await settled()
  // Both automatic requests below arrive but lose their answers: `hex(1)` for the first person,
  // `hex(2)` for the other.
  cloud.lost = 2
  library.show(agreed)
  await settled()
  library.show(other)
  await settled()
  expect(api.createPortrait).toHaveBeenCalledTimes(2)
  // After a failure the photo is only added again by the user.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(api.createPortrait).toHaveBeenCalledTimes(2)
  // The draft has room for one request and now holds that of the other person. `hex(1)` must
  // therefore come from the library's own list of sent requests, or a third row would appear.
  library.show(agreed)
  await settled()
  await library.addPhoto()
  expect(cloud.items.map(({ group_id }) => group_id)).toEqual([agreed.id, other.id])
})

test('nothing is sent when the draft could not be saved, or another project was opened meanwhile', async () => {
  const { library, api, flush, project } = setUp()
  library.open()
  await settled()
  flush.mockRejectedValueOnce(new Error('磁盘空间不足'))
  await library.addPerson()
  expect(library.store.read().error).toBe('磁盘空间不足')
  // The project changes during the save, so the request is dropped silently after `flush` instead
  // of being sent for the wrong project.
  flush.mockImplementationOnce(async () => {
    project.id = 'another'
  })
  await library.addPerson()
  expect(api.createPortraitGroup).not.toHaveBeenCalled()
})

test('an expired code is replaced by a new one, unless the person has agreed after all', async () => {
  const expired: PortraitGroup = { ...agreed, status: 'expired' }
  const { library, cloud, api } = setUp({ groups: [expired] })
  library.open()
  await settled()
  // `refreshCode` works on the person shown and does nothing without one.
  library.show(expired)
  await library.refreshCode()
  expect(api.createPortraitGroup.mock.calls).toEqual([[hex(1), agreed.name]])

  // The new code's person agrees before the next press, so that press must find the record active
  // and create nothing.
  for (const group of cloud.groups) group.status = 'active'
  await library.refreshCode()
  expect(api.createPortraitGroup).toHaveBeenCalledOnce()
  expect(shownGroup(library.store.read())).toMatchObject({ id: hex(1), status: 'active' })
})

test('one thing at a time: the dialog stays while it works, and late answers change nothing', async () => {
  const { library, api, close, onSelect } = setUp({ groups: [agreed] })
  // Holds the resolver of the hanging request, so that the test decides when the answer arrives.
  let give = (_: PortraitItem) => {}
  api.createPortrait.mockImplementationOnce(
    () =>
      new Promise(resolve => {
        give = resolve
      }),
  )
  library.take({ photo })
  library.open()
  await settled()
  // Showing an authorised person starts adding the photo by itself, and this operation now hangs.
  library.show(agreed)
  await settled()
  // Both this and `addPerson` must be ignored while the operation runs.
  library.leave()
  void library.addPerson()
  await settled()
  expect([close.mock.calls, api.createPortraitGroup.mock.calls]).toEqual([[], []])

  library.close()
  library.open()
  // An active look would normally be selected at once, but this answer belongs to the opening
  // before.
  give({ id: hex(1), group_id: agreed.id, asset_id: photo.id, name: photo.name, status: 'active' })
  await settled()
  expect(onSelect).not.toHaveBeenCalled()
  expect(library.store.read()).toMatchObject({ groupId: '', busy: false })
})
