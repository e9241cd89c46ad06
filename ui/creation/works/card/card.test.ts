/*
 * Runs describeWork and downloadChoices on hand-built works and checks what a card says, shows and
 * lets the user do. The builders fill in plain values, and a test changes only what it is about:
 * expiry, age, mode, source or job. Short ids go through idOf both in the works and in the
 * expectations, so the two sides match. Time and the saved files come in through the availability
 * argument, so no clock or disk is involved.
 */
import { expect, test } from 'vitest'
import type { WorksFile, WorksFileKind, WorksItem } from '#common/creation/works.ts'
import { idOf } from '../../model/workflow/fixture.ts'
import { downloadChoices } from '../../model/works/works.ts'
import type { DownloadTask } from '../downloads/downloads.ts'
import { describeWork } from './card.ts'

/**
 * In seconds, like created_at. A file whose expires_at equals NOW counts as expired already in the
 * tests below, and null means that it doesn't expire.
 */
const NOW = 1000
const file = (kind: WorksFileKind, id: string, expires_at: number | null): WorksFile => ({
  id: idOf(id),
  kind,
  available: true,
  created_at: 1,
  expires_at,
  duration: 1,
})
/**
 * Without a status the work counts as completed, because statusOf falls back to that.
 */
const work = (files: WorksFile[], more: Partial<WorksItem> = {}): WorksItem => ({
  id: idOf('d0'),
  title: '茶',
  created_at: 1,
  updated_at: 1,
  files,
  ...more,
})
/**
 * The path contains the id, so an expectation can tell which file was picked.
 */
const stored = (ids: string[]) => new Map(ids.map(idOf).map(id => [id, { id, path: `/${id}`, url: `file:///${id}` }]))
/**
 * The ids are files the user has saved; the program's own copies stay empty unless a test puts
 * some in.
 */
const availability = (...ids: string[]) => ({ now: NOW, copies: stored([]), saved: stored(ids) })
const task = (id: string, status: DownloadTask['status']): DownloadTask => ({
  artifactId: idOf(id),
  kind: 'video',
  projectId: idOf('d0'),
  title: '茶',
  status,
})

/**
 * Here the cloud has dropped both files; in the next work only the cover is gone.
 */
const expired = work([file('video', 'e1', NOW), file('cover', 'c1', NOW)])
const fresh = work([file('video', 'e1', null), file('cover', 'c1', NOW)])
const clipOnly = work([file('avatar', 'a1', null)], { mode: 'heartfelt' })

// The rows pin the order of the checks in statusOf. A download under way wins over one that waits,
// even when it comes later in the list. A missing video is reported although the clip a1 is saved.
// A running video_generate job hides that e1 and c1 are saved, while a running cover job doesn't.
// A failure is told before the files are looked at.
test.each([
  ['已完成', fresh, availability(), []],
  ['等待下载', fresh, availability(), [task('e1', 'queued')]],
  ['下载中', fresh, availability(), [task('c1', 'queued'), task('e1', 'downloading')]],
  ['已完成', fresh, availability(), [task('e1', 'failed')]],
  ['部分已下载', expired, availability('e1'), []],
  ['已下载', expired, availability('e1', 'c1'), []],
  ['已过期', expired, availability(), []],
  ['视频未生成', clipOnly, availability('a1'), []],
  ['下载中', clipOnly, availability(), [task('a1', 'downloading')]],
  ['已完成', { ...clipOnly, files: [...clipOnly.files, ...fresh.files] }, availability(), []],
  ['生成中', work([], { status: 'queued' }), availability(), []],
  ['生成中', { ...expired, status: 'running' as const, job_kind: 'video_generate' }, availability('e1', 'c1'), []],
  ['已下载', { ...expired, status: 'running' as const, job_kind: 'cover' }, availability('e1', 'c1'), []],
  ['素材已过期，请重新上传后创作', work([], { status: 'failed', error: 'INPUT_EXPIRED' }), availability('e1'), []],
])('a card says %s', (text, item, kept, tasks) => {
  expect(describeWork(item, kept, tasks, []).status.text).toBe(text)
})

test('what the cloud has cleared away can be seen and had only where it was saved', () => {
  expect(describeWork(expired, availability(), [], [])).toMatchObject({ preview: undefined, canDownload: false })
  expect(describeWork(expired, availability('c1'), [], [])).toMatchObject({
    preview: { id: idOf('c1') },
    picture: { path: `/${idOf('c1')}` },
    canDownload: true,
  })
  // The program's own copies can be had, too, but the user hasn't saved them.
  const own = describeWork(expired, { ...availability(), copies: stored(['e1', 'c1']) }, [], [])
  // The copies keep the work from counting as expired, yet it isn't called downloaded. The film e1
  // is previewed, while the thumbnail has to be an image and is therefore c1.
  expect(own).toMatchObject({
    status: { text: '已完成' },
    preview: { id: idOf('e1') },
    picture: { path: `/${idOf('c1')}` },
    canDownload: true,
  })
  // The trailing space after 剪辑成片 is an empty note: that file can be had. The expired cover isn't
  // counted, which leaves 1 file.
  const notes = downloadChoices(fresh, availability()).map(({ label, note }) => `${label} ${note}`)
  expect(notes).toEqual(['全部下载 1 个文件', '视频原片 未生成', '剪辑成片 ', '封面图 已过期'])
})

test('a card is about one film: when that is gone, no other is played in its place', () => {
  // a2 is the newest and so stands for the work. It is expired and not saved, and the saved a1 and
  // e1 must not fill in for it.
  const films = [file('avatar', 'a1', NOW), file('video', 'e1', NOW), { ...file('avatar', 'a2', NOW), created_at: 2 }]
  const gone = (item: WorksItem) => {
    const { status, preview, picture } = describeWork(item, availability('a1', 'e1'), [], [])
    return [status.text, preview, picture, downloadChoices(item, availability('a1', 'e1'))[0]?.note]
  }
  const nothing = ['已过期', undefined, undefined, '0 个文件']
  expect(gone(work(films))).toEqual(nothing)
  // What was saved here can still be had.
  const saved = downloadChoices(work(films), availability('a1', 'e1')).map(({ files }) => files.map(({ id }) => id))
  // The first four choices are the fixed ones, and films other than the work's own follow them.
  // Sorting makes their order irrelevant here.
  expect(saved.slice(4).sort()).toEqual([[idOf('a1')], [idOf('e1')]])
  // The cloud still has one that was only tried.
  expect(gone(work([...films, { ...file('avatar', 'a3', null), created_at: 3 }], { source: idOf('a2') }))).toEqual(
    nothing,
  )
})

test('a film that was made after the last step is offered while it can be had, and then no longer waited for', () => {
  const later = (expires_at: number | null) => ({ ...file('avatar', 'a2', expires_at), created_at: 2 })
  const seen = (expires_at: number | null, ...saved: string[]) => {
    const files = [file('avatar', 'a1', NOW), file('cover', 'c1', NOW), later(expires_at)]
    // Both fields name a1 although a2 is newer, so a1 remains the work's film and a2 is an extra.
    const item = work(files, { source: idOf('a1'), newestOriginal: idOf('a1') })
    const { status, preview } = describeWork(item, availability(...saved), [], [])
    return [status.text, preview?.id]
  }
  // a1 is expired and unsaved, so a2 is played. Once a1 and c1 are saved, a1 is played again, but
  // the work is only partly downloaded while a2 can still be had. When a2 has expired too, the two
  // saved files are enough.
  expect(seen(null)).toEqual(['已完成', idOf('a2')])
  expect(seen(null, 'a1', 'c1')).toEqual(['部分已下载', idOf('a1')])
  expect(seen(NOW, 'a1', 'c1')).toEqual(['已下载', idOf('a1')])
})

test('films that newer ones have replaced can be had as long as the cloud keeps them', () => {
  // Month 9 is October, since months count from 0. The division turns milliseconds into the
  // seconds of created_at.
  const at = (hour: number) => new Date(2026, 9, 14, hour, 5).getTime() / 1000
  const films = [
    { ...file('video', 'e1', NOW), created_at: at(7) },
    { ...file('avatar', 'a1', null), created_at: at(8) },
    { ...file('video', 'e2', null), created_at: at(9) },
    { ...file('avatar', 'a2', null), created_at: at(10) },
    { ...file('video', 'e3', null), created_at: at(11) },
  ]
  // e1 is expired and drops out. a2 and e3, the newest of their kinds, aren't among the earlier
  // films. What remains comes newest first: e2 from 09:05, then a1 from 08:05.
  const choices = downloadChoices(work(films), availability()).slice(4)
  expect(choices.map(({ label, note, files }) => [label, note, files.map(({ id }) => id)])).toEqual([
    ['较早的剪辑成片', '2026-10-14 09:05', [idOf('e2')]],
    ['较早的视频原片', '2026-10-14 08:05', [idOf('a1')]],
  ])
})

test('the newest film stands for a work, packaged or not, and an earlier one comes with its own cover', () => {
  const at = (hour: number) => new Date(2026, 9, 14, hour, 5).getTime() / 1000
  const made = (kind: WorksFileKind, id: string, hour: number) => ({ ...file(kind, id, null), created_at: at(hour) })
  const croissants = [made('avatar', 'a1', 7), made('video', 'e1', 8), made('cover', 'c1', 9)]
  // a2 came last and has no packaged film or cover yet; e1 and c1 belong to the film before it.
  const umbrellas = work([...croissants, made('avatar', 'a2', 10)])
  const seen = (item: WorksItem) => ({
    played: describeWork(item, availability(), [], []).preview?.id,
    saved: downloadChoices(item, availability()).map(
      ({ label, note, files }) => `${label} ${note}: ${files.map(({ id }) => id.slice(0, 2))}`,
    ),
  })
  // c1 was made an hour after e1 and is offered together with it, while the clip a1 is offered
  // alone.
  const earlier = ['较早的剪辑成片 2026-10-14 08:05，含 1 张封面: e1,c1', '较早的视频原片 2026-10-14 07:05: a1']
  expect(seen(umbrellas)).toEqual({
    played: idOf('a2'),
    saved: [...['全部下载 1 个文件: a2', '视频原片 : a2', '剪辑成片 未生成: ', '较早的封面图 : c1'], ...earlier],
  })
  // c1 is on this machine, but it belongs to the earlier film and can't serve as the thumbnail of
  // a2.
  expect(describeWork(umbrellas, availability('c1'), [], []).picture).toBeUndefined()
  expect(describeWork(umbrellas, availability('a2'), [], []).status.text).toBe('已下载')

  // Both films were made from one clip.
  const heartfelt = seen(work([...croissants, made('video', 'e2', 10)], { mode: 'heartfelt' }))
  expect(heartfelt.saved).toContain(earlier[0])
  // Another version was only tried.
  const tried = seen({ ...umbrellas, source: idOf('a1') })
  // With a1 as the source, its packaged film e1 is played, and a2 is merely a newer clip on offer.
  expect(tried.played).toBe(idOf('e1'))
  expect(tried.saved).toContain('较新的视频原片 2026-10-14 10:05: a2')
  const covered = work([made('avatar', 'a1', 7), made('avatar', 'a2', 8), made('cover', 'c2', 9)], {
    source: idOf('a1'),
  })
  // c2 came after both clips, so its time alone doesn't tell whose cover it is. madeFrom ties it
  // to a2, which is not the source.
  const ofSecond = { ...covered, madeFrom: { [idOf('c2')]: idOf('a2') } }
  expect(seen(ofSecond).saved).toContain('较新的封面图 : c2')
  // Footage that was only picked is no film yet.
  const footage = seen({ ...umbrellas, mode: 'live' })
  // In live mode the newest clip doesn't take the place of e1, even though no source is named.
  expect(footage.played).toBe(idOf('e1'))
  expect(footage.saved).toContain('较新的视频原片 2026-10-14 10:05: a2')
})

test('of the failed posters only a paid one that could not be fetched can be had again', () => {
  const failed = work([], { status: 'failed', retryable: false, job_id: idOf('b1'), job_kind: 'poster' })
  const able = (error?: string) => describeWork({ ...failed, error }, availability(), [], [])
  expect(able().canRetry).toBe(false)
  // This error outweighs retryable: false, because describeWork accepts an unfetched poster as
  // well. A job_id is needed in either case.
  expect(able('IMAGE_DOWNLOAD_FAILED')).toMatchObject({
    canRetry: true,
    status: { text: '图片已生成，下载失败；再试一次即可取回，不会重复扣费' },
  })
})

test('a person who has to agree first is asked instead of a retry', () => {
  const failed = work([], { status: 'failed', retryable: true, job_id: idOf('b1') })
  const able = (more: Partial<WorksItem>) => describeWork({ ...failed, ...more }, availability(), [], [])
  expect(able({})).toMatchObject({ canRetry: true, canEdit: false })
  // retryable is still true here; the missing agreement alone turns the retry off.
  expect(able({ error: 'PORTRAIT_AUTHORIZATION_REQUIRED', mode: 'creative' })).toMatchObject({
    canRetry: false,
    needsAuthorisation: true,
    canEdit: true,
  })
})
