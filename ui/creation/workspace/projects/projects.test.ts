/*
 * Drives the projects workspace through its operations and checks what the store, the cloud and
 * the stored drafts hold afterwards. `workspaceWith` takes the projects that the cloud has and the
 * `records` that the storage starts with. A case then makes calls fail through `fails`, limits the
 * storage through `full` or deletes from `cloud`, and acts again. A restart is played by handing
 * the `map` and `cloud` of one workspace to a second one. Where a call is deliberately not
 * awaited, the lines after it run while the workspace is still held, so their order is part of the
 * case.
 */
import { expect, test, vi } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { GIVEN_UP } from '#common/failure.ts'
import { draftText } from '../../model/projects/drafts.ts'
import { nameOf } from '../../model/projects/name.ts'
import { storageKeys, workflowBrowserKey } from '../../model/projects/storage.ts'
import { unfinishedProjects } from '../../model/projects/unfinished.ts'
import { artifact, idOf, projectOf } from '../../model/workflow/fixture.ts'
import { CloudFailure, user, workspaceWith } from '../fixture.ts'
import type { WorkspaceNeeds, WorkspaceOperations } from './projects.ts'

const [mine, other] = [idOf('a1'), idOf('a2')]
const draftKey = (id: string) => storageKeys.projectDraft(user, id)
const digital = projectOf({ id: mine })
const live = projectOf({ id: other, mode: 'live' })
/**
 * `mine` is the selected project, so a start that can read it makes it the active one. Cases that
 * spread this object replace single drafts and keep that selection.
 */
const drafted = {
  [draftKey(mine)]: draftText({ note: '我的文案', workflow: {} }),
  [draftKey(other)]: draftText({ keepSound: false }),
  [storageKeys.selectedProject(user)]: mine,
}

test('a cloud that is down at the start makes no new project; reading again brings the old one back', async () => {
  // This cloud doesn't have `other`, so a draft of it would be one without a project.
  const { [draftKey(other)]: _, ...records } = drafted
  const { workspace, operations, read, cloud, fails } = workspaceWith([digital], { records })
  fails.project = new CloudFailure(503)
  await workspace.open()
  expect(read()).toMatchObject({ active: null, loading: false, error: '云端连接中断，请核对原请求结果' })
  expect(cloud.size).toBe(1)
  // `load` itself doesn't reject here: it leaves its error in the store. `reload` turns that into
  // a rejection while the loader is incomplete, so that the caller learns of it.
  await expect(operations.reload()).rejects.toThrow('云端连接中断')

  delete fails.project
  await operations.reload()
  // Nothing was active, so `reload` went through `load` and not through `refresh`. The size of the
  // cloud, still 1, shows that neither attempt created a project.
  expect(read()).toMatchObject({ active: { id: mine, draft: { note: '我的文案' } }, error: '' })
  expect(cloud.size).toBe(1)
})

test('a start opens no other project in the place of the selected one, and forgets only what is gone', async () => {
  const { workspace, read, cloud, operations } = workspaceWith([live], { records: drafted })
  const api = vi.spyOn(cloud, 'get')
  // Fails one read only. The selected project is read first, so the failure hits `mine`; `other`
  // is read and listed, but isn't opened in its place.
  api.mockImplementationOnce(() => {
    throw new CloudFailure(500, '稍后再试')
  })
  await workspace.open()
  expect(read()).toMatchObject({ active: null, error: '稍后再试', projects: [{ id: other }] })

  await operations.reload()
  // The selected project was deleted, and no other fits the digital-human steps: a new one is created.
  expect(read()).toMatchObject({ active: { id: idOf('e1'), mode: 'digital' }, error: '' })
  // `openKnown` finds `other` among the known projects, so it comes back with its own draft
  // instead of a new live project being created.
  await operations.selectMode('live')
  expect(read()).toMatchObject({ active: { id: other, draft: { keepSound: false } }, mode: 'live' })
})

test('without the list of models projects open all the same', async () => {
  const { workspace, operations, read, fails } = workspaceWith([digital, live], { records: drafted })
  // The catalog is separate from the projects: its failure is told in `error`, but `mine` still
  // becomes active.
  fails.catalog = new CloudFailure(503)
  await workspace.open()
  expect(read()).toMatchObject({ active: { id: mine }, catalog: null, error: expect.stringContaining('云端') })
  // Typed between the failure and the reload. Reading again must keep this and not go back to the
  // draft that `open()` found.
  operations.patchDraft({ note: '新的' })
  delete fails.catalog
  await operations.reload()
  expect(read()).toMatchObject({ active: { id: mine, draft: { note: '新的' } }, catalog: { models: [] }, error: '' })
})

test('a draft of a newer version is kept aside before it is written over', async () => {
  // A draft that can't be read can't be merged either. Its text is therefore moved unchanged to
  // the `unreadDraft` key before the first write to the draft's own key, which would otherwise
  // destroy it.
  const newer = '{"schema":3,"draft":{"note":"新版"}}'
  const records = { ...drafted, [draftKey(mine)]: newer }
  // `forgetProject` ends with a clean-up that is handed this method, so it needs an answer here to
  // run through.
  const needs = { bridge: () => ({ removeProjectMedia: async () => ({ removed: 0 }) }) }
  const { workspace, operations, map } = workspaceWith([digital], { records, needs })
  await workspace.open()
  operations.patchDraft({ note: '旧版' })
  expect(map.get(storageKeys.unreadDraft(user, mine))).toBe(newer)
  expect(map.get(draftKey(mine))).toContain('旧版')
  // Forgetting has to remove the copy that was set aside, too. Of the keys that end in this id,
  // just the mark that the work is deleted may remain.
  await operations.forgetProject(mine, [])
  expect([...map.keys()].filter(key => key.includes(`:${mine}`))).toEqual([storageKeys.deletedWork(user, mine)])
})

test('a full storage costs no work: what is typed stays, is stored when there is room, and nothing else opens', async () => {
  const { workspace, operations, read, notices, map, full } = workspaceWith([digital, live], { records: drafted })
  await workspace.open()
  // From here on no write fits. The edits must live on in memory.
  full.room = 0
  operations.patchDraft({ note: '第一句' })
  operations.patchDraft({ note: '第一句，第二句' })
  expect(read().active?.draft.note).toBe('第一句，第二句')
  // Two writes failed, but there is one notice: trouble that goes on isn't told again with every
  // keystroke.
  expect(notices).toEqual([expect.stringContaining('本机存储空间不足')])
  // These three save first, and the save throws while the draft has no room. In `exclusively` that
  // comes before `work` is started, so `other` isn't even read and the unsaved text stays on the
  // screen.
  for (const work of [operations.flush, workspace.saveBeforeUpdate, () => operations.selectProject(other)])
    await expect(work()).rejects.toThrow('本机存储空间不足')
  // `exclusively` sets `loading` before it saves, and the save throws inside its `try`. Without
  // the `finally` the workspace would stay held after this failure.
  expect(read()).toMatchObject({ active: { id: mine }, loading: false })

  full.room = 10_000
  operations.patchDraft({ note: '第一句，第二句。' })
  // `null` takes the notice back once a write has succeeded.
  expect(notices.at(-1)).toBeNull()
  expect(map.get(draftKey(mine))).toContain('第一句，第二句。')
})

test('deleting a work makes room for the draft that had none', async () => {
  // 2 × 1000 = 2000 characters of text, as much as the whole `full.room` set below, so nothing
  // more fits while this draft is stored.
  const records = { ...drafted, [draftKey(other)]: draftText({ note: '很长'.repeat(1000) }) }
  const needs = { bridge: () => ({ removeProjectMedia: async () => ({ removed: 0 }) }) }
  const { workspace, operations, notices, map, full } = workspaceWith([digital, live], { records, needs })
  await workspace.open()
  full.room = 2000
  operations.patchDraft({ note: '没处放的一句' })
  // After dropping the project, `forgetProject` calls `keep()`, which tries the waiting draft
  // again. Nobody has to type once more for it to be stored.
  await operations.forgetProject(other, [])
  expect(notices).toEqual([expect.stringContaining('本机存储空间不足'), null])
  expect(map.get(draftKey(mine))).toContain('没处放的一句')
})

test('while a project is being opened nothing else opens, and what is typed meanwhile is kept', async () => {
  const { workspace, operations, read } = workspaceWith([digital, live], { records: drafted })
  await workspace.open()
  // Not awaited: `exclusively` sets `loading` before its first pause, so the calls on the next
  // lines already find the workspace held.
  const opening = operations.selectProject(other)
  // Each refuses in its own way: `selectProject` answers null, `selectMode` returns without a
  // value, and `saveBeforeUpdate` throws, because an update must not go ahead.
  const refused = [operations.selectProject(mine), operations.selectMode('creative'), workspace.saveBeforeUpdate()]
  // Goes to `mine`, which stays the active project until the answer for `other` is there.
  operations.patchDraft({ note: '还在写' })
  expect(
    (await Promise.allSettled(refused)).map(outcome => ('value' in outcome ? outcome.value : outcome.reason)),
  ).toEqual([null, undefined, new Error('请等待当前任务完成')])
  expect(await opening).toMatchObject({ id: other })
  // With a `projectId` the patch counts only while that project is active. `other` is open now, so
  // this one is dropped, and neither draft may show it.
  operations.patchDraft({ note: '给别的项目' }, mine)
  expect(read().active?.draft).toEqual({ keepSound: false })
  // `mine` returns with what was typed during the opening, not with the later patch that named it
  // from outside.
  expect(await operations.selectProject(mine)).toMatchObject({ draft: { note: '还在写' } })
})

test.each<[string, (operations: WorkspaceOperations) => Promise<unknown>]>([
  ['opening a project', operations => operations.selectProject(other)],
  ['creating one', operations => operations.selectMode('creative')],
  ['reading those that could not be read at the start', operations => operations.selectMode('live')],
])(
  '%s can be given up: the present project can be used at once, and a late answer opens nothing',
  async (what, open) => {
    // In this row `other` is unread after the start, so `openKnown` finds no live project and
    // loads again first. Giving up then ends `load`, which renews the scope of the store; the
    // other two rows end `exclusively`, which has a flag of its own.
    const isUnread = what.startsWith('reading')
    const { workspace, operations, read, cloud } = workspaceWith([digital, live], { records: drafted })
    const get = vi.spyOn(cloud, 'get')
    if (isUnread)
      get.mockImplementation(id => {
        // A 503 leaves open whether the project exists, so it counts as unread and not as deleted.
        if (id === other) throw new CloudFailure(503)
        return digital
      })
    await workspace.open()
    // The reads work again from here, so a late answer really arrives and has to be ignored.
    get.mockRestore()
    const late = open(operations)
    expect(read().loading).toBe(true)
    // Ends the wait, not the request: `Promise.race` rejects at once while the work behind it goes
    // on.
    operations.giveUpOpening()
    expect(read()).toMatchObject({ active: { id: mine }, loading: false })
    await expect(late).rejects.toMatchObject({ code: GIVEN_UP })
    operations.patchDraft({ note: '接着写' })
    // A timer runs after the promise callbacks that are already queued, which gives the late
    // answer its chance to do harm before the check.
    await new Promise(resolve => setTimeout(resolve))
    expect(read()).toMatchObject({ active: { id: mine, draft: { note: '接着写' } }, mode: 'digital', loading: false })
    // The same operation works afterwards, so giving up has left no lock behind.
    await open(operations)
    expect(read().active?.id).not.toBe(mine)
  },
)

test('what arrives after the user has left changes nothing', async () => {
  const { workspace, operations, read, map } = workspaceWith([digital, live], { records: drafted })
  await workspace.open()
  // `confirm` remembers the project that was open when it was called and compares it after each
  // wait. The switch on the next line therefore makes it fail rather than confirm a source for the
  // wrong project.
  const confirming = operations.confirm(idOf('b'))
  await operations.selectProject(other)
  await expect(confirming).rejects.toThrow('账号或项目已经切换')
  const opening = operations.selectProject(mine)
  // Closing ends the scope that `selectProject` took at its start: `still()` turns false, and it
  // resolves to null without opening what it has read.
  workspace.close()
  expect(await opening).toBeNull()
  // A closed workspace takes no edits, neither in the store nor in the storage.
  operations.patchDraft({ keepSound: true })
  expect(read().active?.draft).toEqual({ keepSound: false })
  expect(map.get(draftKey(other))).toBe(drafted[draftKey(other)])
})

test('a finished digital-human project stays with its date, a failed copy of its media leaves it open', async () => {
  // `complete` archives the media before it creates the next project, so this failure comes while
  // nothing has changed yet.
  const archiveProjectMedia = vi.fn(async (): Promise<{ url: string }> => Promise.reject(new Error('离线')))
  const workflow = { avatarMode: 'image', avatarId: idOf('f') }
  const records = { ...drafted, [draftKey(mine)]: draftText({ digitalProject: { lastStep: '/cover' }, workflow }) }
  const needs = { bridge: () => ({ archiveProjectMedia }) }
  const { workspace, operations, read } = workspaceWith([digital], { records, needs })
  await workspace.open()
  // The message counts the failed copies: the avatar is the one medium here.
  await expect(operations.complete()).rejects.toThrow('1份工程媒体未能保存在本机')
  expect(read()).toMatchObject({ active: { id: mine }, loading: false })

  archiveProjectMedia.mockImplementation(async () => ({ url: '' }))
  await operations.complete()
  expect(read().active).toMatchObject({ name: '图片数字人', draft: { workflow: { avatarMode: 'image' } } })
  // The finished project is second because the new one is listed first. `lastStep` survives since
  // `complete` spreads the stored `digitalProject` before it sets `avatarMode` and `completedAt`.
  // Months count from 0 in `Date`.
  expect(read().projects[1]?.draft.digitalProject).toEqual({
    avatarMode: 'image',
    lastStep: '/cover',
    completedAt: new Date(2026, 9, 4, 9, 5).getTime(),
  })
})

test('whoever arrives at the voice step is taken to a digital-human project, not who leaves from there', async () => {
  const { workspace, operations, read, place, fails } = workspaceWith([digital, live], { records: drafted })
  place.route = '/voice'
  const opening = workspace.open()
  // The workspace is still loading, so this call just notes the arrival and returns with `due`
  // still set. The call after the opening settles it: `mine` is a digital-human project already,
  // and `due` is cleared.
  await workspace.followRoute('/voice')
  await opening
  await workspace.followRoute('/voice')
  await operations.selectMode('live')
  // The same path is no new arrival, so `due` stays false and the live project isn't replaced
  // while its screen is on the way.
  await workspace.followRoute('/voice')
  expect(read().mode).toBe('live')
  // Another path in between makes the next `/voice` an arrival again.
  await workspace.followRoute('/live')
  fails.project = new CloudFailure(503)
  // `due` is cleared before the attempt, so a failure isn't repeated on every render. The error
  // goes into the store, and the live project stays.
  await workspace.followRoute('/voice')
  expect(read()).toMatchObject({ mode: 'live', error: expect.stringContaining('云端') })
  delete fails.project
  // `reload` resets the arrival. Without that the next call would see the same route with `due`
  // false and do nothing.
  await operations.reload()
  await workspace.followRoute('/voice')
  expect(read().active?.id).toBe(mine)
})

// The two numbers are the unfinished projects that are found and the single reads. With a working
// list just the selected project is read by itself. Without it the reads stop at 200, the selected
// one included, so 60 of the 260 stay out.
test.each<[string, Partial<WorkspaceNeeds['api']>, number, number]>([
  ['come with one request', {}, 260, 1],
  ['are read one by one where the list is short of them', { projects: async () => [] }, 200, 200],
  ['are read one by one where the list fails', { projects: () => Promise.reject(new CloudFailure(0)) }, 200, 200],
])('many projects %s, and each is there with its own draft', async (_, api, found, single) => {
  const all = Array.from({ length: 260 }, (_, index) => projectOf({ id: idOf(`a${index + 100}`) }))
  const records = Object.fromEntries(all.map(({ id }) => [draftKey(id), draftText({ workflow: { copy: id } })]))
  // Index 130 is `a230`, far from the start of the list. A reader that simply went through the
  // list in order would fail the check that the first read is this one.
  const selected = all[130]?.id ?? ''
  const { workspace, read, cloud } = workspaceWith(all, {
    records: { ...records, [storageKeys.selectedProject(user)]: selected },
    api,
  })
  const reads = vi.spyOn(cloud, 'get')
  await workspace.open()
  expect([read().active?.id, reads.mock.calls.length, reads.mock.calls[0]]).toEqual([selected, single, [selected]])
  expect(unfinishedProjects(read().projects, 'digital')).toHaveLength(found)
})

test('a step that has no project gets one, unless the reason is that none could be read', async () => {
  const needs = { bridge: () => ({ removeProjectMedia: async () => ({ removed: 0 }) }) }
  const { workspace, operations, read, cloud, fails } = workspaceWith([live], { records: drafted, needs })
  fails.project = new CloudFailure(503)
  await workspace.open()
  // Nothing is open, but the store holds an error: the wanted project may be among the unread
  // ones, so none is created and the cloud stays at 1.
  await workspace.followRoute('/effects')
  expect([read().active, cloud.size]).toEqual([null, 1])
  delete fails.project
  await operations.reload()
  await operations.selectMode('live')
  // `/effects` needs a project but takes one of any mode: it is no copy or voice step, so `due` is
  // false and the live project stays.
  await workspace.followRoute('/effects')
  expect(read().active?.id).toBe(other)
  await operations.forgetProject(other, [])
  // The path hasn't changed, but with no active project `due` isn't asked. The absence of an error
  // is enough to go on to `selectMode('digital')`.
  await workspace.followRoute('/effects')
  expect(read()).toMatchObject({ active: { mode: 'digital' }, mode: 'digital', error: '' })
})

test('a project that is begun while others could not be read leaves the offer to read them again', async () => {
  const { workspace, operations, read, fails } = workspaceWith([digital, live], { records: drafted })
  fails.project = new CloudFailure(503)
  await workspace.open()
  // No live project is known and the loader is incomplete, so `openKnown` reads again first. That
  // fails too, and only then is a new project begun.
  await operations.selectMode('live')
  const begun = read().active?.id
  // `exclusively` clears the error after a success, except while the loader is incomplete.
  // Otherwise the way to read `other` again would vanish with it.
  expect([begun === other, read().error]).toEqual([false, expect.stringContaining('云端')])
  delete fails.project
  await operations.reload()
  // A project is open, but `reload` still takes `load` because the loader is incomplete. The begun
  // project stays active, and `other` merely joins the list.
  expect(read()).toMatchObject({ active: { id: begun }, error: '' })
  expect(read().projects.map(({ id }) => id)).toContain(other)
})

test.each([
  ['/poster/remake/setup', '/poster/remake/adjust'],
  ['/ai-customer', '/my-context'],
  ['/ip-companion/calendar', '/wechat-growth/write'],
])('a project that is read late takes away nothing that is typed on %s or %s: it opens later', async (first, next) => {
  const { workspace, read, place } = workspaceWith([digital, live], { records: drafted })
  // On this route the start reads the projects but postpones the opening, since a change of
  // project remounts the screen and discards what is typed there.
  place.route = first
  await workspace.open()
  workspace.openWaiting(next)
  // The second route also holds text that must not be lost, so the wait goes on. `reloads` at 0
  // shows that the screens weren't remounted.
  expect(read()).toMatchObject({ active: null, loading: false, reloads: 0 })
  // The project is active as soon as this returns, without a wait: it was read earlier, and the
  // new screen must be rendered with it.
  workspace.openWaiting('/effects')
  expect(read().active?.id).toBe(mine)
})

test('after a restart a mode opens the project that was last worked on', async () => {
  const first = workspaceWith([digital, live], { records: drafted })
  await first.workspace.open()
  await first.operations.newDigitalProject('video')
  // Makes `other` the selected project, so the restart opens that one, and the choice between the
  // two digital-human projects is left to `selectMode`.
  await first.operations.selectMode('live')

  const { workspace, operations, read } = workspaceWith([...first.cloud.values()], {
    records: Object.fromEntries(first.map),
  })
  await workspace.open()
  await operations.selectMode('digital')
  // `mine` is of the same mode, but the one created in the first run was worked on later. That
  // order has to survive in the storage.
  expect(read().active?.id).toBe(idOf('e1'))
})

test('a kind of digital human opens a project that is of that kind now, and none that is gone', async () => {
  const { workspace, operations, read, cloud } = workspaceWith([digital], { records: drafted })
  await workspace.open()
  // Turns `mine` into the image kind in its draft alone. The kind is taken from the draft as it is
  // now, so `mine` doesn't fit `video` any more and a new project is created.
  operations.patchDraft({ workflow: { avatarMode: 'image' } })
  await operations.selectDigitalType('video')
  expect(read().active).toMatchObject({ id: idOf('e1'), name: '免训练数字人 10/04 09:05' })
  // The list still has `mine`, and it fits `image`. That it is gone shows only when it is opened;
  // it then leaves the list, and a new project takes its place.
  cloud.delete(mine)
  await operations.selectDigitalType('image')
  expect(read().projects.map(({ id }) => id)).toEqual([idOf('e2'), idOf('e1')])
})

test('the other kind of digital human goes on with the same text and its dubbing, never with another text', async () => {
  // The right kind with a different text: `other` must not be chosen when the user goes from
  // today's text to the image kind.
  const lastWeek = { avatarMode: 'image', copy: '上周的文案', artifacts: { audio: artifact('audio', idOf('c1')) } }
  const records = { ...drafted, [draftKey(other)]: draftText({ workflow: lastWeek }) }
  const { workspace, operations, read } = workspaceWith([digital, projectOf({ id: other })], { records })
  await workspace.open()
  const spoken = {
    copy: '今天的文案',
    voiceId: idOf('f'),
    speed: 1.2,
    artifacts: { audio: artifact('audio', idOf('c2')) },
  }
  // The avatar film, like the title and `avatarId` below, belongs to the present kind. These are
  // what the new project must not inherit.
  const film = { ...spoken.artifacts, avatar: artifact('avatar', idOf('b')) }
  operations.patchDraft({ workflow: { ...spoken, title: '标题', avatarId: idOf('f1'), artifacts: film } })

  await operations.selectDigitalType('image')
  expect(read().active).toMatchObject({ id: idOf('e1'), name: expect.stringContaining('图片数字人') })
  // `toEqual` allows no extra fields: text, voice, speed and dubbing are carried over, and the
  // film, its title and its avatar are not.
  expect(read().active?.draft.workflow).toEqual({ ...spoken, avatarMode: 'image' })
  // `mine` still says the same, so it is reopened. Going to and fro between the kinds creates no
  // further projects.
  await operations.selectDigitalType('video')
  expect(read().active?.id).toBe(mine)
  await operations.selectDigitalType('image')
  expect(read().active?.id).toBe(idOf('e1'))

  // A dubbing that was paid for meanwhile is taken over, too.
  const anew = { artifacts: { audio: artifact('audio', idOf('c3')) } }
  // The text is unchanged, but the dubbing is now `c3` while `mine` has `c2`. `saysTheSame`
  // therefore rejects `mine`, and a new project gets the newer dubbing.
  operations.patchDraft({ workflow: { ...spoken, ...anew, avatarMode: 'image' } })
  await operations.selectDigitalType('video')
  expect(read().active).toMatchObject({ id: idOf('e2'), draft: { workflow: anew } })
})

test('an answer that a newer one has overtaken does not bring the old source back', async () => {
  const project = vi.fn(async () => digital)
  const { workspace, operations, read } = workspaceWith([digital], { records: drafted, api: { project } })
  await workspace.open()
  let answer = (_: CreationProject) => {}
  // Serves the next read alone, which is that of `refresh`. The read within `confirm` gets the
  // usual answer at once.
  project.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  // `refresh` doesn't go through the queue of edits, so a confirmation can overtake it.
  const slow = operations.refresh()
  await operations.confirm(idOf('b'))
  // The late answer is the project as it was before the confirmation. Taking it over would undo
  // the new source on the screen.
  answer(digital)
  await slow
  expect(read().active).toMatchObject({ source: { id: idOf('b') }, source_revision: 3 })
})

test('each step with a film notes which one is the newest, but none that the user has yet to see', async () => {
  const output = (id: string, created_at: number) => ({
    role: 'source',
    source_revision: 1,
    job_id: idOf(`b${created_at}`),
    asset: { id, kind: 'video', name: '原片', created_at },
  })
  const [first, second] = [idOf('f1'), idOf('f2')]
  const outputs = [output(second, 2), output(first, 1)]
  // `b2` is the job of `second`, the newer film. While the draft still waits for that job, the
  // user hasn't seen its film.
  const { workspace, operations, map } = workspaceWith([projectOf({ id: mine, mode: 'creative', outputs })], {
    records: { [draftKey(mine)]: draftText({ videoIntent: { key: 'k'.repeat(16), body: {}, jobId: idOf('b2') } }) },
  })
  await workspace.open()
  // No selected project is stored here, so `mine` is opened explicitly.
  await operations.selectProject(mine)
  await operations.confirm(first)
  // `second` is newer (2 against 1) but is still awaited, so `first` is noted as the newest.
  expect(map.get(draftKey(mine))).toContain(`"newestOriginal":"${first}"`)
  // The order is settled, so `complete` may now note `second`. It does so before it opens the next
  // project, as the patch would otherwise land in that one's draft.
  operations.patchDraft({ videoIntent: undefined })
  await operations.complete()
  expect(map.get(draftKey(mine))).toContain(`"newestOriginal":"${second}"`)
})

test('a new name that is on its way when the source is confirmed doesn’t cost one of them', async () => {
  const { workspace, operations, cloud } = workspaceWith([digital], { records: drafted })
  await workspace.open()
  // Both edits name the version that they have read. If they ran side by side, the second would
  // name an outdated one and be refused; the queue has it read after the first has ended.
  await Promise.all([operations.rename('周末的门店'), operations.confirm(idOf('b'))])
  expect(cloud.get(mine)).toMatchObject({ name: '周末的门店', source: { id: idOf('b') } })
})

test('a new name that didn’t get to the cloud is sent with the project’s next opening, and then forgotten', async () => {
  const first = workspaceWith([digital], { records: drafted })
  await first.workspace.open()
  first.fails.project = new CloudFailure(503)
  // `rename` puts the trimmed name into the draft before it sends anything, so the failure loses
  // nothing and `nameOf` already shows it.
  await expect(first.operations.rename(' 周五 ')).rejects.toThrow('云端连接中断')
  const open = first.read().active
  expect(open && nameOf(open)).toBe('周五')
  first.workspace.close()

  // The project has moved on in the cloud. The waiting name is sent all the same, because
  // `readNamed` fetches the current version before it renames.
  const changed = { ...digital, version: 9 }
  const { workspace, operations, cloud, read, map } = workspaceWith([changed], {
    records: Object.fromEntries(first.map),
  })
  await workspace.open()
  // `open()` doesn't wait for the name: `onOpen` sends it in the background, so the check has to
  // poll.
  await vi.waitFor(() => expect(read().active?.name).toBe('周五'))
  // The name must leave the draft once the cloud has it. If it stayed, it would be sent again and
  // overwrite a name given elsewhere.
  expect([cloud.get(mine)?.name, map.get(draftKey(mine))]).toEqual(['周五', expect.not.stringContaining('周五')])

  // A later name from another computer stays.
  cloud.set(mine, { ...changed, name: '周日', version: 20 })
  // The draft holds no waiting name now, so the read is taken as it is.
  await operations.refresh()
  expect(read().active).toMatchObject({
    name: '周日',
    draft: expect.not.objectContaining({ newName: expect.anything() }),
  })
})

test('what is typed while a name is on its way stays, and a source is confirmed under the latest name', async () => {
  const { workspace, operations, cloud, read } = workspaceWith([digital], { records: drafted })
  await workspace.open()
  const rename = operations.rename('周末')
  const open = () => read().active ?? digital
  // Waits until the first name is in the cloud but its answer may not have been taken over yet,
  // the moment at which a second name is easily lost.
  await vi.waitFor(() => expect(cloud.get(mine)?.name).toBe('周末'))
  // The answer to the first rename may clear just the name that it carries. This one differs, so
  // it stays waiting in the draft.
  operations.patchDraft({ newName: '周末的门店' })
  await rename
  expect(nameOf(open())).toBe('周末的门店')
  // The waiting name differs from the one in the cloud, so `readNamed` renames first, and the
  // source is confirmed on the version that results.
  await operations.confirm(idOf('b'))
  expect([cloud.get(mine), open()]).toMatchObject([
    { name: '周末的门店', source: { id: idOf('b') } },
    { name: '周末的门店' },
  ])
})

test('a name that the cloud refuses doesn’t keep the source from being confirmed; one whose fate is unclear does', async () => {
  const rename = vi.fn().mockRejectedValue(new CloudFailure(422, '请填写项目名称'))
  const { workspace, operations, cloud } = workspaceWith([digital], { records: drafted, api: { rename } })
  await workspace.open()
  // Set through the draft, so that nothing is sent before `confirm` does it.
  operations.patchDraft({ newName: '长'.repeat(201) })
  // 422 lies between 400 and 499 and isn't 409: the name is refused for good, and `confirm` goes
  // on with the project under its old name.
  await operations.confirm(idOf('b'))
  expect(cloud.get(mine)).toMatchObject({ name: digital.name, source: { id: idOf('b') } })
  // 0 is below 400, 503 is above 499, and 409 is excepted by name. In these cases the error is
  // passed on before the source is confirmed.
  for (const status of [0, 409, 503]) {
    rename.mockRejectedValueOnce(new CloudFailure(status))
    await expect(operations.confirm(idOf('c'))).rejects.toThrow('云端连接中断')
  }
})

test('the work of the time before projects moves into the first one, once', async () => {
  // Work from the storage key that was used before projects: its film becomes the source of the
  // new project, and the rest becomes its draft.
  const old = { copy: '旧稿', artifacts: { avatar: { ...artifact('avatar', idOf('b')), dataUrl: 'https://signed' } } }
  const { workspace, read, map } = workspaceWith([], { records: { [workflowBrowserKey(user)]: JSON.stringify(old) } })
  await workspace.open()
  expect(read().active).toMatchObject({ source: { id: idOf('b') }, draft: { workflow: { copy: '旧稿' } } })
  // The film is known by its id. Its `dataUrl` isn't stored with the draft.
  expect(map.get(draftKey(idOf('e1')))).not.toContain('signed')

  // The storage of the first run with an empty cloud makes another first project necessary. It
  // starts empty, so the old work isn't moved a second time.
  const later = workspaceWith([], { records: Object.fromEntries(map), needs: { newId: () => other } })
  await later.workspace.open()
  expect(later.read().active).toMatchObject({ id: other, source: null, draft: {} })
})

const [filmed, elsewhere] = [digital.source?.id, idOf('c')]

// `snapshot` overrides fields of the job, and `recovered` is what the draft must gain. `{}` stands
// for a recovery that was handed no source, `undefined` for none at all, as with the job of
// another project.
test.each<[string, snapshot: object, draft: object, recovered: object | undefined]>([
  ['with the source of the project', { reference_id: filmed }, {}, { source: filmed }],
  ['with a source that only the cloud knows', { reference_id: elsewhere }, {}, { source: elsewhere }],
  ['without asking for a source that its draft has', { reference_id: elsewhere }, { heartfelt: { text: '走心' } }, {}],
  ['whatever was tried since', { reference_id: filmed, source_revision: 1 }, {}, { source: filmed }],
  ['unless the job is of another project', { reference_id: filmed, project_id: idOf('d9') }, {}, undefined],
])('a heartfelt work goes on with its job %s', async (_name, snapshot, draft, recovered) => {
  const job: GenerationJob = {
    id: idOf('b'),
    kind: 'effects',
    status: 'running',
    snapshot: { project_id: other, source_revision: 2, heartfelt_options: {}, ...snapshot },
  }
  const cover: GenerationJob = { id: idOf('b1'), kind: 'cover', status: 'succeeded', snapshot: { project_id: other } }
  // Also a film of this project, but its snapshot says nothing of a heartfelt work, so it must not
  // be taken for the job that is looked for.
  const earlier: GenerationJob = { ...job, id: idOf('b2'), snapshot: {} }
  const outputs = [earlier, job, cover].map(({ id, kind }, at) => {
    const role = kind === 'cover' ? kind : 'video'
    return { role, source_revision: 2, job_id: id, asset: { id: idOf(`f${at}`), kind: role, name: '', created_at: at } }
  })
  // Makes a fresh workspace on each call, so that the three ways into the job below don't see each
  // other's drafts.
  const heartfelt = () =>
    workspaceWith([digital, projectOf({ id: other, mode: 'heartfelt', outputs })], {
      records: { ...drafted, [draftKey(other)]: draftText({ ...draft }) },
      api: {
        job: async id => [cover, earlier].find(each => each.id === id) ?? job,
        media: async id => ({ asset: { id, kind: 'video', name: '', created_at: 1 }, url: '' }),
      },
      needs: {
        // Writes down just the id of the source that it is handed, which makes the choice of the
        // source visible in the stored draft.
        recoverHeartfeltIntent: (project, _, source) => ({
          ...project,
          draft: { ...project.draft, recovered: { source: source?.id } },
        }),
      },
    })
  // Three ways to the same job: by its own id, by the cover that belongs to it, and as the job
  // that replaces a failed one. The last works without the project being opened first.
  const [reopened, covered, retried] = [heartfelt(), heartfelt(), heartfelt()]
  await Promise.all([reopened, covered, retried].map(({ workspace }) => workspace.open()))
  await reopened.operations.selectProject(other, job.id)
  await covered.operations.selectProject(other, cover.id)
  await retried.operations.trackRetriedJob(other, job, idOf('b0'))
  for (const { map } of [reopened, covered, retried])
    expect(map.get(draftKey(other))).toBe(draftText({ ...draft, recovered }))
  // Ends the polls: other files' fake clocks would speed them up.
  job.status = 'succeeded'
})

test('what is being followed keeps its project open', async () => {
  const { workspace, operations, read } = workspaceWith([digital, live], { records: drafted })
  await workspace.open()
  operations.setFollowing('heartfelt order', true)
  operations.setFollowing('heartfelt text', true)
  // The followers are kept as a set: the end of one leaves `following` true while the order is
  // still there.
  operations.setFollowing('heartfelt text', false)
  await operations.selectMode('live')
  expect(await operations.selectProject(other)).toBeNull()
  await expect(workspace.saveBeforeUpdate()).rejects.toThrow('请等待当前任务完成')
  // Following holds the project but not the screen, so `busy` stays false.
  expect(read()).toMatchObject({ active: { id: mine }, busy: false })
  operations.setFollowing('heartfelt order', false)
  await operations.selectMode('live')
  expect(read().mode).toBe('live')
})

test.each<[string, CreationProject['mode'], draft: object, kept: object]>([
  [
    'text and voice of a digital human, without its results',
    'digital',
    { workflow: { copy: '今天的面包', voiceId: idOf('f'), artifacts: { audio: artifact('audio', idOf('c')) } } },
    { workflow: { copy: '今天的面包', voiceId: idOf('f'), avatarMode: 'video' } },
  ],
  [
    'a paid text that was set aside',
    'digital',
    { workflow: { copyHistory: [{ id: 't', title: '面包', content: '昨天的面包' }] } },
    { workflow: { copyHistory: [{ content: '昨天的面包' }] } },
  ],
  [
    'the text of a heartfelt video, without its orders',
    'heartfelt',
    { heartfelt: { text: '谢谢你', intent: { key: 'k' }, output: { jobId: 'j' } }, videoIntent: { key: 'k' } },
    { heartfelt: { text: '谢谢你' } },
  ],
  [
    'what was filled in, without a plan that may never end',
    'store_visit',
    { form: { intent: '小店' }, commerceStep: 2, commerceDirector: { key: 'k', status: 'unknown' } },
    { form: { intent: '小店' }, commerceStep: 2 },
  ],
])('a project that was deleted elsewhere leaves %s', async (_, mode, draft, kept) => {
  // The draft names its mode, because after a restart the deleted project is in no list, and the
  // draft is all that can tell which kind of project to create.
  const stored = { ...draft, workflow: { ...('workflow' in draft && (draft.workflow as object)), creationMode: mode } }
  const records = { ...drafted, [draftKey(mine)]: draftText(stored) }
  const open = workspaceWith([projectOf({ id: mine, mode }), live], { records })
  await open.workspace.open()
  open.cloud.delete(mine)
  // Stands for a running generation: `replaceDeleted` waits for its end, so the project isn't
  // taken away from under it.
  open.operations.setBusy(true)
  // One replacement is wanted from three calls. The second for `mine` finds the lock taken or
  // another project open, and `other` isn't the open one.
  const replacing = Promise.all([mine, mine, other].map(open.workspace.replaceDeleted))
  expect(open.read().active?.id).toBe(mine)
  open.operations.setBusy(false)
  await replacing

  // The project was deleted before the start, so the texts are found in the stored draft alone.
  const restarted = workspaceWith([live], { records })
  await restarted.workspace.open()
  // Here the user had left the project before it was deleted, and comes back by its mode;
  // `openKnown` still knows it and runs into the deletion.
  const left = workspaceWith([projectOf({ id: mine, mode }), live], { records })
  await left.workspace.open()
  await left.operations.selectMode('live')
  left.cloud.delete(mine)
  await left.operations.selectMode(mode)
  // The same, but the user asks for the project by its id and gets the new one as the answer.
  const reopened = workspaceWith([projectOf({ id: mine, mode }), live], { records })
  await reopened.workspace.open()
  await reopened.operations.selectMode('live')
  reopened.cloud.delete(mine)
  expect(await reopened.operations.selectProject(mine)).toMatchObject({ id: idOf('e1') })
  // The four ways must end alike: one new project with the texts in front, the deleted one gone,
  // and the user told once.
  for (const { read, notices } of [open, restarted, left, reopened]) {
    expect(read()).toMatchObject({ active: { id: idOf('e1'), mode }, projects: [{ id: idOf('e1') }, { id: other }] })
    expect(read().active?.draft).toMatchObject(kept)
    // Keys of orders and the finished dubbing stay behind: they belong to work that was ordered
    // for the deleted project.
    expect(JSON.stringify(read().active?.draft)).not.toMatch(/"key"|"audio"/)
    expect(notices).toEqual(['moved'])
  }
})

test('what was written in a deleted project moves once, although the new one isn’t opened yet', async () => {
  const stored = { workflow: { creationMode: 'digital', copy: '今天的面包' } }
  const first = workspaceWith([live], { records: { ...drafted, [draftKey(mine)]: draftText(stored) } })
  // On this route the opening is postponed, so the new project exists with its texts before it has
  // been active.
  first.place.route = '/poster/goods'
  await first.workspace.open()
  // The second run starts from what the first has stored. Its empty notices show that the move was
  // completed there and isn't made again.
  const second = workspaceWith([...first.cloud.values()], { records: Object.fromEntries(first.map) })
  await second.workspace.open()
  expect([first.notices, second.notices]).toEqual([['moved'], []])
  expect(second.read().active?.draft).toMatchObject({ workflow: { copy: '今天的面包' } })
})

test('what was written in a deleted project isn’t lost while no new one can be made', async () => {
  const records = { ...drafted, [draftKey(mine)]: draftText({ workflow: { copy: '今天的面包' } }) }
  const { workspace, operations, read, cloud, fails } = workspaceWith([digital, live], { records })
  await workspace.open()
  await operations.selectMode('live')
  cloud.delete(mine)
  // 404 is the telling case: it comes from creating the new project and must not be read as news
  // about the old one, which would drop its texts.
  for (const status of [503, 404]) {
    fails.create = new CloudFailure(status)
    // `replace` creates before it drops, so a failure leaves the deleted project known.
    // `openKnown` then passes the error on instead of looking for another project.
    await expect(operations.selectMode('digital')).rejects.toBe(fails.create)
  }
  delete fails.create
  await operations.selectMode('digital')
  expect(read().active?.draft).toMatchObject({ workflow: { copy: '今天的面包' } })
})

/**
 * `text` is what the dubbing says. Compared with the draft's `copy`, it shows whether anything was
 * written after the film was made.
 */
const spoken = { audio: artifact('audio', idOf('c'), { text: '今天的面包' }), avatar: artifact('avatar', idOf('f')) }
const visited = { workflow: { creationMode: 'store_visit' }, form: { intent: '小店' } }
/**
 * `script` is the present text and `remixConfirmed.text` the one that the film was made with.
 * `waiting` adds texts that have arrived but aren't in the script yet.
 */
const remixed = (script: string, waiting = {}) => ({
  workflow: { creationMode: 'live' },
  intelligentRemix: { script, jobId: idOf('b'), ...waiting },
  remixConfirmed: { assetId: idOf('f'), text: '今天的面包' },
})
// An empty list of notices means that nothing was moved. A draft whose words are already in the
// deleted film brings no project back; words that the film doesn't have are worth a new one.
test.each<[string, draft: object, notices: string[]]>([
  ['stays deleted', { workflow: { creationMode: 'digital', copy: '今天的面包', artifacts: spoken } }, []],
  [
    'leaves what was written since',
    { workflow: { creationMode: 'digital', copy: '明天的', artifacts: spoken } },
    ['moved'],
  ],
  ['stays deleted in the other modes', { ...visited, selectedOutputId: idOf('f') }, []],
  ['stays deleted while its order waits', { ...visited, videoIntent: { key: 'k', jobId: idOf('f') } }, []],
  ['stays deleted when it is a remix', remixed('今天的面包'), []],
  ['leaves the script that was written after the remix', remixed('明天的面包'), ['moved']],
  ['leaves a suggested script', remixed('今天的面包', { aiSuggestion: '明天的面包' }), ['moved']],
  ['leaves a transcript', remixed('今天的面包', { transcriptText: '明天的面包' }), ['moved']],
])('a film that was deleted elsewhere %s', async (_, stored, said) => {
  const records = { ...drafted, [draftKey(mine)]: draftText({ ...stored }) }
  // The cloud lacks `mine` from the beginning, so the decision falls during the start.
  const { workspace, notices } = workspaceWith([live], { records })
  await workspace.open()
  expect(notices).toEqual(said)
})
