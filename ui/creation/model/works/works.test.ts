/*
 * Checks how works are requested, parsed, shown, named, downloaded and published, mostly on small
 * works built from short labels. `file`, `work` and `availability` make plain inputs, while `told`
 * sends a work through `localCoverOverride` with a draft in a fake storage, so its tests cover
 * both reading the draft and assigning files to films. The order of labels matters there, because
 * `told` derives the creation times from it. The publishing test takes one exporter through calls
 * that share mocks and the set of downloaded videos, so its steps depend on their order.
 */
import { expect, test, vi } from 'vitest'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { parseWorksPage } from '#common/cloud/answers/works.ts'
import type { WorksFile, WorksFileKind, WorksItem } from '#common/creation/works.ts'
import { cleanBridgeError, FILE_ACCESS_DENIED } from '#common/failure.ts'
import { storageKeys } from '../projects/storage.ts'
import { artifact, idOf } from '../workflow/fixture.ts'
import type { ArtifactKind } from '../workflow/state.ts'
import { exportComplete, exportErrorMessage, exportResult } from './export.ts'
import { localCoverOverride, parseThumbnailCandidates } from './thumbnails.ts'
import {
  allFilesExpired,
  downloadChoices,
  downloadFileName,
  downloadKindsOf,
  firstPreviewableFile,
  preferredFiles,
  workDownloadState,
  worksPageUrl,
} from './works.ts'

const file = (kind: WorksFileKind, id: string, more: Partial<WorksFile> = {}): WorksFile => ({
  id: idOf(id),
  kind,
  available: true,
  created_at: 1,
  expires_at: null,
  duration: 0,
  ...more,
})
const work = (files: WorksFile[], more: Partial<WorksItem> = {}): WorksItem => ({
  id: idOf('d0'),
  title: '茶',
  created_at: 1,
  updated_at: 2,
  files,
  ...more,
})
/**
 * Both have the same `created_at`, so which one counts as the newest rests on their order in the
 * array: c2.
 */
const covers = [file('cover', 'c1'), file('cover', 'c2')]
/** With these files saved on this machine. */
const availability = (...ids: string[]) => ({
  now: 0,
  copies: new Map(),
  saved: new Map(ids.map(idOf).map(id => [id, { id, path: `/${id}`, url: `file:///${id}` }])),
})

test('every search can be sent, a cut through a character included', () => {
  // The offset is floored from 37.9 to 37, and the outer spaces go while the inner one is kept as
  // %20.
  expect(worksPageUrl(37.9, ' 热 茶 ', 'completed', 50)).toBe(
    '/v1/works?limit=50&offset=37&status=completed&keyword=%E7%83%AD%20%E8%8C%B6',
  )
  // 79 characters and an emoji make 81 UTF-16 units, so the cut at 80 leaves half of the emoji,
  // which has to be dropped before encoding. There is no `expect`: the test fails if encoding or
  // `validateRequest` throws. The offset of -1 has to become 0.
  for (const keyword of ['', `${'茶'.repeat(79)}😀`, '&status=x', '红\t茶'])
    validateRequest({ method: 'GET', path: worksPageUrl(-1, keyword) })
})

test('one bad record refuses the page', () => {
  const page = (...items: object[]) => ({ items, total: 1, server_time: 1 })
  expect(parseWorksPage(page(work(covers)))).toEqual(page(work(covers)))
  // One record has a kind that works don't list, the other a null where the field may only be left
  // out.
  const bad = [work([{ ...file('video', 'e'), kind: 'audio' as 'video' }]), { ...work([]), cover_asset_id: null }]
  for (const item of bad) expect(() => parseWorksPage(page(item))).toThrow('作品列表响应异常，请刷新重试')
})

test('one file stands for each kind: the chosen cover, else the newest', () => {
  const ids = (files: WorksFile[]) => files.map(({ id }) => id)
  expect(ids(preferredFiles(work(covers)))).toEqual([idOf('c2')])
  const chosen = work([file('avatar', 'a1'), ...covers], { cover_asset_id: idOf('c1') })
  expect(ids(preferredFiles(chosen))).toEqual([idOf('a1'), idOf('c1')])
  // With the avatar gone there is no film, so `partOf` keeps all files and the chosen cover is
  // what opens.
  expect(firstPreviewableFile({ ...chosen, files: covers }, availability())?.id).toBe(idOf('c1'))
  // The files that count are a1 and c1. Having c2 on this machine doesn't help, since it isn't the
  // chosen cover, hence the last "none".
  const saved = [[], ['c1'], ['c1', 'a1'], ['c2']].map(list => workDownloadState(chosen, availability(...list)))
  expect(saved).toEqual(['none', 'partial', 'downloaded', 'none'])
  // Without an image the dialog offers three fixed kinds, even a video that this work lacks; with
  // one, it offers just the kinds that are there.
  expect(downloadKindsOf(chosen)).toEqual(['avatar', 'video', 'cover'])
  expect(downloadKindsOf(work([file('image', 'e'), ...covers]))).toEqual(['cover', 'image'])
  // Expires at 0, which is also the time in `availability`, so the very moment of expiry already
  // counts as expired. A work without files isn't an expired one.
  const old = file('video', 'e', { expires_at: 0 })
  expect([work([old]), work([old, ...covers]), work([])].map(item => allFilesExpired(item, availability()))).toEqual([
    ...[true, false, false],
  ])
})

test.each([
  ['我的-作品_剪辑成片_20261014_090503.mp4', ' 我的/作品? '],
  ['Morvia作品_剪辑成片_20261014_090503.mp4', '..-'],
  [`${'茶'.repeat(59)}😀_剪辑成片_20261014_090503.mp4`, `${'茶'.repeat(59)}😀茶`],
])('a video is saved as %s', (name, title) => {
  // Month 9 is October. The date is built and read back in local time, so the expected name
  // doesn't depend on the machine's time zone.
  const createdAt = new Date(2026, 9, 14, 9, 5, 3).toISOString()
  expect(downloadFileName({ kind: 'video', createdAt }, title)).toBe(name)
  // An unreadable date falls back to the `now` that is passed in.
  expect(downloadFileName({ kind: 'video', createdAt: '?' }, title, new Date(2026, 9, 14, 9, 5, 3))).toBe(name)
})

/**
 * A work of these files, each a second after the one before, with what this draft tells. `newest`: the newest original at
 * the user's last step.
 */
function told(ids: string, workflow?: unknown, mode?: WorksItem['mode'], newest?: string) {
  // The first letter of a label picks the kind, so "a1 e1 c1" is an original, a video and a cover,
  // created at 0, 1 and 2.
  const kinds = { a: 'avatar', e: 'video', c: 'cover' } as const
  const files = ids.split(' ').map((id, at) => file(kinds[id[0] as 'a'], id, { created_at: at }))
  const text = JSON.stringify({ schema: 2, draft: { workflow, newestOriginal: newest && idOf(newest) } })
  // Answers for this one user and work only; a lookup under another key finds no draft.
  const getItem = (key: string) => (key === storageKeys.projectDraft('u', idOf('d0')) ? text : null)
  return localCoverOverride(work(files, { mode }), 'u', { getItem })
}
const named = (files: readonly WorksFile[]) => files.map(({ id }) => id.slice(0, 2)).join(' ')
/** The files that stand for such a work. */
const standing = (...of: Parameters<typeof told>) => named(preferredFiles(told(...of)))
/**
 * `project_id` is the id that `work` gives, without which `coverAmong` would turn the cover down.
 * `reference_id` names the film that a cover was made from.
 */
const made = (kind: ArtifactKind, id: string, from?: string) => ({
  [kind]: artifact(kind, idOf(id), { project_id: idOf('d0'), ...(from && { reference_id: idOf(from) }) }),
})

test("a work shows the draft's cover only when it is its own and of its present film", () => {
  const source = made('source', 'a1')
  const shown = (artifacts: object) => standing('a1 c1 c2', { artifacts })
  expect(shown({ ...source, ...made('cover', 'c1', 'a1') })).toBe('a1 c1')
  // The draft's c9 isn't among the work's files, so the newest cover, c2, is taken instead.
  expect(shown({ ...source, ...made('cover', 'c9', 'a1') })).toBe('a1 c2')
  expect(shown({ ...source, cover: artifact('cover', idOf('c1'), { project_id: 'x' }) })).toBe('a1 c2')
  // The draft still holds c1, but that was made from a1, and the user has gone on with a2, which
  // has no cover yet.
  expect(standing('a1 c1 a2', { artifacts: { ...made('source', 'a2'), ...made('cover', 'c1', 'a1') } })).toBe('a2')
})

test('of several versions the one that the user has gone on with stands for a work, with all that was made from it', () => {
  const first = { ...made('source', 'a1'), ...made('video', 'e1', 'a1'), ...made('cover', 'c1', 'a1') }
  // The source is left out because results under `otherVideos` get theirs from the key.
  const { source: _, ...packaging } = first
  const second = made('source', 'a2')
  // Finished as it is, though another version is newer; then one that is only tried.
  expect(standing('a1 a2', { artifacts: made('source', 'a1') })).toBe('a1')
  expect(standing('a1 e1 c1 a2', { artifacts: first })).toBe('a1 e1 c1')
  // By time alone e1 and c1 would belong to a2, which comes right before them; the draft ties them
  // to a1.
  expect(standing('a1 a2 e1 c1', { artifacts: first })).toBe('a1 e1 c1')
  // Both forms of the key have to lead back to a1.
  for (const key of [idOf('a1'), `${idOf('a1')}:silent`]) {
    const left = (artifacts: object) => ({ artifacts: second, otherVideos: { [key]: { artifacts } } })
    expect(standing('a1 a2 e1 c1', left(packaging))).toBe('a2')
    // Only the key tells what it was made from.
    expect(standing('a1 a2 e1', left(made('video', 'e1')))).toBe('a2')
  }
  // Finished while another project was open.
  expect(standing('a1 a2 e1', { artifacts: made('source', 'a1') })).toBe('a1 e1')
  // Not taken further yet: the newest.
  expect(standing('a1 a2', {})).toBe('a2')
})

test.each<[string, files: string, newest: string, stands: string, all: string]>([
  ['takes the place of one that was only gone on with', 'a1 a2 a3', 'a1', 'a3', 'a3'],
  ['takes it with what was made from it elsewhere', 'a1 a2 e2 c2', 'a1', 'a2 e2 c2', 'a2 e2 c2'],
  ['is saved beside one that is packaged', 'a1 e1 c1 a2', 'a1', 'a1 e1 c1', 'a1 e1 c1 a2'],
  ['is saved beside one that has a cover', 'a1 c1 a2', 'a1', 'a1 c1', 'a1 c1 a2'],
  ['is passed over after a further step', 'a1 e1 a2 c1', 'a2', 'a1 e1 c1', 'a1 e1 c1'],
])("a version that was made after the user's last step %s", (_, files, newest, stands, all) => {
  // The draft names e1 and c1 in each case, also where the work has no such files; those entries
  // then have no effect.
  const made1 = { ...made('video', 'e1', 'a1'), ...made('cover', 'c1', 'a1') }
  const present = { artifacts: { ...made('source', 'a1'), ...made1 } }
  // In the first case nothing was made from a1, so a3, the last original after the noted one,
  // replaces it. In the third, e1 was made from a1, so a2 only joins the download.
  const item = told(files, present, 'creative', newest)
  expect([named(preferredFiles(item)), named(downloadChoices(item, availability())[0]?.files ?? [])]).toEqual([
    stands,
    all,
  ])
  const ids = all.split(' ')
  // All files but the last are saved first, then all. With a single file the first list is empty,
  // which gives "none" instead of "partial".
  const states = [ids.slice(0, -1), ids].map(saved => workDownloadState(item, availability(...saved)))
  expect(states).toEqual([ids.length > 1 ? 'partial' : 'none', 'downloaded'])
  // In these modes the originals are clips.
  expect(standing('a1 e1 a2', present, 'live', 'a1')).toBe('a1 e1')
})

test('covers of one film are never taken for those of another', () => {
  // Each heartfelt film has its own, though both were made from one clip; with the draft, and on another computer.
  const heartfelt = { ...made('source', 'a1'), ...made('video', 'e2', 'a1'), ...made('cover', 'c1', 'e1') }
  // Without a draft c1 goes to e1 because it follows it; with one, `madeFrom` says so. Either way
  // e2 must not get it, while the clip a1 is shown with both films.
  for (const draft of [{ artifacts: heartfelt }, undefined]) {
    expect(standing('a1 e1 c1 e2', draft, 'heartfelt')).toBe('a1 e2')
    expect(standing('a1 e1 c1 e2 c2', draft, 'heartfelt')).toBe('a1 e2 c2')
  }
  // Another computer can't tell which version was packaged: most often it was the newest.
  expect(standing('a1 a2 e2 c2', undefined, 'creative')).toBe('a2 e2 c2')
  expect(standing('a1 e1 c1 a2 e2', undefined, 'creative')).toBe('a2 e2')
  // The draft only knows the chosen one of several covers.
  const packaging = { ...made('video', 'e1', 'a1'), ...made('cover', 'c2', 'a1') }
  // In "a1 a2 c1 c2 c3" only c2 is known to come from a1. c1, the first result after a2, looks
  // ahead to c2 and joins a1, and c3 stays with the film before it. So a2 is left without covers.
  const left = { artifacts: made('source', 'a2'), otherVideos: { [idOf('a1')]: { artifacts: packaging } } }
  for (const files of ['a1 a2 e1 c1 c2 c3', 'a1 a2 c1 c2 c3', 'a1 a2 e3 e1 c2', 'a1 e1 a2 c1 c3 c2'])
    expect(standing(files, left, 'creative')).toBe('a2')
})

test('each heartfelt film is downloaded with its own covers, whenever they were finished', () => {
  const choices = (ids: string, draft: object) =>
    downloadChoices(told(ids, draft, 'heartfelt'), availability()).map(({ files }) => named(files))
  const present = { ...made('source', 'a1'), ...made('video', 'e2', 'a1') }
  // The draft only knows the last cover.
  expect(choices('a1 e1 c1 e2 c2', { artifacts: { ...present, ...made('cover', 'c2', 'e2') } })).toContain('e1 c1')
  const late = { otherVideos: { [idOf('e1')]: { artifacts: made('cover', 'c1', 'e1') } } }
  // In order: everything, the three fixed kinds, then the other film. c1 was finished after e2 but
  // belongs to e1, so it is missing from the first choice and comes with e1 in the last.
  expect(choices('a1 e1 e2 c1', { artifacts: present, ...late })).toEqual(['a1 e2', 'a1', 'e2', 'c1', 'e1 c1'])
})

test('pictures of works come from secure addresses only', () => {
  const candidate = { asset_id: idOf('c'), source: 'image', url: 'https://media.example/a', ticket_expires_at: 1 }
  expect(parseThumbnailCandidates({ candidates: [candidate] }, null)).toEqual([candidate])
  const bad = [
    { ...candidate, url: 'http://media.example/a' },
    { ...candidate, url: 'https://me@media.example/a' },
  ]
  // Refused are a plain http address, one with a user name, a list of seven where six is the
  // limit, and an answer without a list.
  for (const candidates of [[bad[0]], [bad[1]], Array(7).fill(candidate), undefined])
    expect(() => parseThumbnailCandidates({ candidates }, null)).toThrow('作品封面响应异常')
})

test('publishing copies the text, then saves the cover and the video, and asks before the video is saved again', async () => {
  const cover = artifact('cover', idOf('c'))
  const video = artifact('video', idOf('e'))
  const download = vi.fn(async ({ suggestedName }: { suggestedName: string }) => ({
    canceled: false,
    path: suggestedName,
  }))
  // `copy` fails on empty text, and `confirmRepeat` declines, so a video that was saved before
  // isn't saved again unless the set is cleared.
  const needs = {
    copy: vi.fn(async (text: string) => text !== ''),
    downloadedVideos: new Set<string>(),
    download,
    confirmRepeat: vi.fn(async () => false),
    media: vi.fn(async ({ id }: { id: string }): Promise<{ url: string } | { path: string }> => ({ url: id })),
  }
  const busy = vi.fn()
  const exporter = exportResult(needs, busy)
  // The second call starts while the first is still running and gets undefined, without a turn of
  // its own in `busy`.
  const [first, second] = await Promise.all([
    exporter.run({ title: ' 茶 ', cover, video }),
    exporter.run({ title: '茶', cover, video }),
  ])
  expect(second).toBeUndefined()
  expect(first && exportComplete(first)).toBe(true)
  expect(needs.copy).toHaveBeenCalledWith('茶')
  expect(await exporter.run({ title: '茶', cover, video })).toMatchObject({
    repeatCancelled: true,
    cover: { status: 'waiting' },
    video: { status: 'waiting' },
  })
  // Both downloads are those of the first run; the declined repeat added none, not even for the
  // cover.
  expect(download).toHaveBeenCalledTimes(2)

  // The cloud no longer has the video, which was copied on this machine.
  needs.downloadedVideos.clear()
  // A path instead of an address means that the file is already here, so it counts as saved and
  // the number of downloads stays at two.
  needs.media.mockResolvedValueOnce({ path: '/成片.mp4' })
  expect(await exporter.run({ title: '茶', video })).toMatchObject({ video: { status: 'saved', path: '/成片.mp4' } })
  expect(download).toHaveBeenCalledTimes(2)

  needs.downloadedVideos.clear()
  // The cover comes first, so its failure stops the run and the video is left waiting.
  download.mockRejectedValueOnce(Object.assign(new Error('x'), { status: 403 }))
  expect(await exporter.run({ title: '茶', cover, video })).toMatchObject({
    cover: { status: 'failed', error: '当前账号无权下载此素材' },
    video: { status: 'waiting' },
  })
  // A blank title is trimmed to nothing, copying fails, and the video isn't tried.
  expect(await exporter.run({ title: ' ', video })).toMatchObject({ copied: false, video: { status: 'waiting' } })
  const last = exporter.run({ title: '茶', video })
  exporter.dispose()
  expect(await last).toBeUndefined()
  // Five runs end with false. The sixth was disposed of while running, so its true is the last
  // call.
  expect(busy.mock.calls.flat()).toEqual([true, false, true, false, true, false, true, false, true, false, true])
})

test("a failure is told in the user's words", () => {
  expect(exportErrorMessage(new Error('EACCES: permission denied'))).toBe('保存位置无写入权限')
  // Contains the letters EACCES, but inside a longer word, which must not be taken for a
  // permission error.
  expect(exportErrorMessage(new Error('NOTEACCESS'))).toBe('素材保存失败，请重试')
  // Electron puts such a prefix before errors that cross from the main process; it has to go
  // before the message is matched or shown.
  const rejected = (message: string) => new Error(`Error invoking remote method 'dovrel:x': ${message}`)
  expect(exportErrorMessage(rejected(`Error: ${FILE_ACCESS_DENIED}`))).toBe('保存位置无写入权限')
  expect(cleanBridgeError(rejected('Error: 目录不存在'), '打开失败')).toBe('目录不存在')
  // Nothing readable is left in these, or they aren't errors at all, so the caller's own text is
  // used.
  for (const error of [rejected(''), rejected('Error: '), 'x', undefined])
    expect(cleanBridgeError(error, '打开失败')).toBe('打开失败')
})
