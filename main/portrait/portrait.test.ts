/*
 * Tests the portrait service from the outside, with real child processes that run the fixture's
 * fake scripts. The word in config.do selects how such a process behaves, from a normal answer to
 * a crash. Renders are started without waiting for their end, so these tests poll the status or
 * activity until the expected state appears. Many tests finish by listing the work folders, which
 * shows whether files were left behind.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { portraitFixture } from './fixture.ts'
import { createWorkFolders } from './sources.ts'

/**
 * Ids made of one repeated digit, as long as the one that the fake upload returns.
 */
const asset = (digit: string) => digit.repeat(32)
/**
 * The default 'work' matches none of the fake's special cases, so it leads to a normal result.
 */
const config = (what = 'work') => ({ do: what })

/**
 * Chooses the fixture's film first, since a preview or render needs a source id. A changed
 * answers.open would come too late for this call.
 */
async function withFilm(changes = {}) {
  const fixture = await portraitFixture(changes)
  const source = await fixture.portrait.choose()
  return { ...fixture, sourceId: source?.id }
}

describe('a preview', () => {
  test('answers both pictures, tells how long a render takes, and pays the start of the scripts once', async () => {
    const { portrait, sourceId, workFolders } = await withFilm()
    const first = await portrait.preview({ sourceId, config: config(), seconds: 2 })
    // The fake reports 0.1 seconds per frame and 100 frames, which makes 10 seconds. The estimate
    // is 0.7 and 1.7 times that: 7 and 17.
    expect(first).toMatchObject({
      original: expect.stringContaining('data:image/png;base64,'),
      after: expect.stringContaining('data:image/png;base64,'),
      warm_worker: false,
      estimated_full_seconds: { low: 7, high: 17 },
    })
    const clip = await portrait.clip({ sourceId, config: config(), seconds: 2 })
    // The clip goes to the process that the first preview started, hence the warm worker.
    expect(clip).toMatchObject({ original: expect.stringContaining('data:video/mp4;base64,'), warm_worker: true })
    // Previews are returned as data URLs, so their folders can go as soon as they are read.
    expect(await workFolders()).toEqual([])
  })

  test.each([
    ['die', '本地预览进程意外退出（退出码 1）：out of memory'],
    ['lie', '无效预览回执'],
    ['flood', '预览回执过大'],
    ['refuse', '没有找到人脸'],
    ['huge', '预览过大'],
  ])('says what went wrong (%s) and works the next time', async (what, sentence) => {
    const { portrait, sourceId, workFolders } = await withFilm()
    // The message for 'die' holds the last line of the error output without the one before it. The
    // file for 'huge' is one byte over the limit of 12,000,000.
    await expect(portrait.preview({ sourceId, config: config(what) })).rejects.toThrow(sentence)
    // After a crash or an unreadable reply this request needs a new process. After 'refuse' and
    // 'huge' the old one is still in use.
    expect(await portrait.preview({ sourceId, config: config() })).toHaveProperty('after')
    expect(await workFolders()).toEqual([])
  })

  test('needs its runtime', async () => {
    const { portrait, sourceId, home, workFolders } = await withFilm()
    // Leaves the interpreter in place, so that the missing package folder alone causes the
    // refusal.
    await rm(join(home, 'site/mediapipe'), { recursive: true })
    await expect(portrait.preview({ sourceId, config: config() })).rejects.toThrow('本地美化运行时缺失，请更新客户端')
    expect(await workFolders()).toEqual([])
  })
})

describe('a render', () => {
  test('refuses other work meanwhile, can be canceled, and leaves nothing behind', async () => {
    const { portrait, sourceId, workFolders } = await withFilm()
    // A hanging render reports progress once and then stays alive until it is stopped.
    const { id } = await portrait.render({ sourceId, config: config('hang') })
    // Waits for the progress message, which proves that the process runs before the next steps
    // rely on it.
    await expect.poll(() => portrait.activity()).toMatchObject({ mode: 'render', progress: { remaining: 12 } })
    await expect(portrait.preview({ sourceId, config: config() })).rejects.toThrow('请等待当前任务结束')
    // Cancel resolves after the run has cleaned up, so the checks below need no polling.
    expect(await portrait.cancel(id)).toEqual({ state: 'canceled' })
    expect(portrait.status(id)).toMatchObject({ state: 'canceled' })
    expect(portrait.activity()).toEqual({ state: 'idle' })
    expect(await workFolders()).toEqual([])
  })

  test('is saved under a new MP4 name only, and as long as its source is the same', async () => {
    const { portrait, sourceId, answers, home, film, saved } = await withFilm()
    const { id } = await portrait.render({ sourceId, config: config() })
    // Render has answered before its work is done, so this save comes too early.
    await expect(portrait.save(id)).rejects.toThrow('请等待成片完成')
    await expect.poll(() => portrait.status(id).state).toBe('done')
    answers.save = join(home, 'out.mov')
    await expect(portrait.save(id)).rejects.toThrow('请保存为 MP4')
    // The film itself is an existing MP4 file. It passes the check of the ending and fails at the
    // copy.
    answers.save = film
    await expect(portrait.save(id)).rejects.toThrow('文件已存在，请使用新文件名')
    expect(await readFile(film, 'utf8')).toBe('a film')
    // The ending may be in capitals.
    answers.save = join(home, 'out.MP4')
    expect(await portrait.save(id)).toEqual({ canceled: false, path: answers.save })
    // The fake writes its mode into the file, so this shows that the render's result was copied.
    expect(await readFile(answers.save, 'utf8')).toContain('render')
    // The three refused attempts must not have been reported as saved.
    expect(saved).toEqual([answers.save])
    // Changes the source after the render and after a successful save. Even a finished result is
    // refused then.
    await writeFile(film, 'another film')
    await expect(portrait.save(id)).rejects.toThrow('原片已改变，请重新选择素材')
  })

  test.each([
    ['silent', '本地处理失败，请检查视频格式'],
    ['refuse', '没有找到人脸'],
  ])('fails without a receipt (%s)', async (what, error) => {
    const { portrait, sourceId } = await withFilm()
    const { id } = await portrait.render({ sourceId, config: config(what) })
    // Both processes exit with code 0 but send no 'done'. Without an error message of their own,
    // the general sentence is shown.
    await expect.poll(() => portrait.status(id)).toMatchObject({ state: 'error', error })
  })
})

test('a cloud video is beautified and uploaded once for the same settings', async () => {
  const { portrait, uploads, workFolders } = await portraitFixture()
  const wish = { assetId: asset('1'), config: config() }
  expect(await portrait.prepare(wish)).toEqual({ assetId: asset('f') })
  // A new but equal object must find the stored result, because the key is made from the content.
  expect(await portrait.prepare({ ...wish })).toEqual({ assetId: asset('f') })
  expect(uploads).toMatchObject([{ kind: 'live_video', name: '人像美化-口播' }])
  // One more setting makes a different key, so the video is rendered and uploaded again.
  await portrait.prepare({ ...wish, config: { ...config(), smooth: 3 } })
  expect(uploads).toHaveLength(2)
  await portrait.reset()
  // Until the reset, the downloaded copy and both renders have folders here.
  expect(await workFolders()).toEqual([])
})

test('a change of account ends everything that belonged to the last one', async () => {
  const { portrait, account, sourceId, workFolders } = await withFilm()
  const { id } = await portrait.render({ sourceId, config: config('hang') })
  await expect.poll(() => portrait.activity().state).toBe('running')
  // Nothing is told to the service. It has to notice the new session by itself at the next call.
  account.generation++
  expect(() => portrait.status(id)).toThrow('任务不可用')
  await expect(portrait.preview({ sourceId, config: config() })).rejects.toThrow('请重新选择当前账号的素材')
  // The old render is still hanging; reset must end it although its owner is no longer signed in.
  await portrait.reset()
  expect(portrait.activity()).toEqual({ state: 'idle' })
  expect(await workFolders()).toEqual([])
})

test('a video that is still being fetched is dropped with a cancel', async () => {
  let arrive: ((bytes: Uint8Array) => void) | undefined
  const readMedia = () =>
    new Promise<Uint8Array>(resolve => {
      // Keeps the resolver, so that the test decides when the download arrives.
      arrive = resolve
    })
  const { portrait, workFolders } = await portraitFixture({ readMedia })
  const loading = portrait.current({ assetId: asset('1') })
  // The cancel must come after the download has begun. Otherwise there would be nothing to drop.
  await expect.poll(() => arrive).toBeDefined()
  await portrait.cancel()
  // The bytes arrive after the cancel. The raised epoch makes the operation fail before they are
  // written to a folder.
  arrive?.(new Uint8Array(3))
  await expect(loading).rejects.toThrow('已取消')
  expect(await workFolders()).toEqual([])
})

test('keeps three uploaded videos at hand, and sweeps away what a kill has left', async () => {
  const { portrait, home, workFolders } = await portraitFixture()
  // No job refers to these copies, so each upload may prune older ones.
  for (const digit of ['1', '2', '3', '4', '5'])
    await portrait.rememberUpload({ kind: 'live_video', name: digit, bytes: new Uint8Array(2) }, { id: asset(digit) })
  expect(await workFolders()).toHaveLength(3)
  // The fake cloud calls its video '口播'. The name '5' shows that the kept copy was used without
  // asking the cloud.
  expect(await portrait.current({ assetId: asset('5') })).toMatchObject({ name: '5' })

  await mkdir(join(home, 'portrait-work/old'), { recursive: true })
  // A second instance on the same folder stands for the next start of the program. It treats all
  // that it finds as left over, including the three copies.
  const folders = createWorkFolders(join(home, 'portrait-work'))
  const fresh = await folders.make()
  // Making a folder waits for the listing but not for the deletions, so the result is polled.
  await expect.poll(workFolders).toEqual([fresh.split('/').at(-1)])
})
