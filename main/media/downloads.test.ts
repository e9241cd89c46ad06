/*
 * Runs the download service against real temporary folders and a fake media host, and compares the
 * files on disk with the rows of the ledger. `setUp` returns the objects that the service reads
 * while it works, so a test can change the target folder, the account or the host's behaviour
 * between calls or in the middle of a transfer. `seen` collects the side effects: pauses,
 * warnings, acknowledgements and issued addresses. The groups cover saving, the ledger itself and
 * the removal of project media.
 */
import { randomBytes } from 'node:crypto'
import { lstat, mkdir, mkdtemp, readdir, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { cloudError } from '#common/cloud/exchange.ts'
import { createGeneratedDownloads, type GeneratedDownloadsOptions, type SaveRequest } from './downloads.ts'
import { mediaHost } from './downloads-fixture.ts'

const id = (digit: string) => digit.repeat(32)
const owner = id('a')
const clip = id('1')
/**
 * Random content, so that a piece which is missing, doubled or out of place after a resumed
 * transfer can't compare as equal.
 */
const original = randomBytes(5000)
const request: SaveRequest = { ownerId: owner, artifactId: clip, kind: 'video', automatic: false }

async function setUp(more: Partial<GeneratedDownloadsOptions> = {}) {
  // The system's temporary folder may itself lie behind a link. The service reports real paths, so
  // the expected ones must start from a real path too.
  const root = await realpath(await mkdtemp(join(tmpdir(), 'downloads-')))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  const folder = (name: string) => join(root, name)
  for (const name of ['first', 'second', 'managed']) await mkdir(folder(name))
  const account: AccountSnapshot = { generation: 1, user: { id: owner, phone_masked: '' }, reason: 'login' }
  const media = mediaHost(original)
  const seen = { waits: [] as number[], warnings: [] as string[], acknowledged: [] as string[], tickets: 0 }
  // Read anew at each call: changing `folder` moves later downloads, and changing `kind` alters
  // what the cloud says the asset is.
  const target = { folder: folder('first'), kind: 'video' }
  const ledger = folder('ledger.json')
  const downloads = createGeneratedDownloads({
    directory: () => target.folder,
    recordFile: () => ledger,
    // The number in the address grows with each request for one, so the addresses in `media.asked`
    // show whether an attempt used a fresh one.
    media: async artifactId => ({
      asset: { id: artifactId, kind: target.kind },
      url: `https://media.test/${++seen.tickets}`,
    }),
    // Hands out the same object each time; a test that raises `generation` on it thereby simulates
    // a new sign-in.
    snapshot: () => account,
    allowedHosts: { hosts: new Set(['media.test']), developmentOrigin: null },
    fetchMedia: media.fetcher,
    ack: async artifactId => void seen.acknowledged.push(artifactId),
    localURL: (file, bytes) => `local:${basename(file)}:${bytes}`,
    managedRoot: folder('managed'),
    // No such file exists unless a test writes it, and a missing ledger counts as empty.
    protectedRecordFile: () => folder('protected.json'),
    // Records the pause instead of sleeping, so retries take no time and their lengths can be
    // checked.
    wait: async ms => void seen.waits.push(ms),
    warn: message => void seen.warnings.push(message),
    ...more,
  })
  return {
    folder,
    account,
    media,
    seen,
    target,
    ledger,
    downloads,
    files: (name: string) => readdir(folder(name)),
    rows: async () => JSON.parse(await readFile(ledger, 'utf8')),
  }
}

describe('saving a result', () => {
  test('a download cut twice goes on where it stopped, each time at a fresh address', async () => {
    const { downloads, media, seen, folder, files, rows } = await setUp()
    // The first answer ends after 1000 bytes, the second after 1500 more, so the third has to
    // start at 2500 and brings the remaining 2500.
    media.cuts = [1000, 1500]
    const path = join(folder('first'), `Morvia成片_${clip}.mp4`)
    expect(await downloads.save(request)).toEqual({ path, alreadySaved: false })
    expect(media.asked).toEqual([
      { url: 'https://media.test/1', from: null },
      { url: 'https://media.test/2', from: 1000 },
      { url: 'https://media.test/3', from: 2500 },
    ])
    expect(seen.waits).toEqual([250, 500])
    expect(original.equals(await readFile(path))).toBe(true)
    // The finished file is alone in the folder, so no staging file was left beside it.
    expect(await files('first')).toEqual([basename(path)])
    expect(await rows()).toEqual({ [`${owner}:${clip}`]: { path, bytes: 5000 } })
    expect(seen.acknowledged).toEqual([clip])
  })

  test('what lies here is used again, in another folder as a copy, until somebody changes it', async () => {
    const { downloads, media, seen, folder, target, rows } = await setUp()
    const first = await downloads.save(request)
    expect(await downloads.save(request)).toEqual({ path: first.path, alreadySaved: true })

    target.folder = folder('second')
    // Occupies the name that the copy would get, which forces the suffix ` (1)` and shows that a
    // user's file isn't overwritten.
    await writeFile(join(target.folder, basename(first.path)), 'of the user')
    const copy = await downloads.save(request)
    expect(copy).toEqual({ path: join(target.folder, `Morvia成片_${clip} (1).mp4`), alreadySaved: false })
    expect(original.equals(await readFile(copy.path))).toBe(true)
    // The row now names the newer copy; the ledger holds one path for each result.
    expect(await rows()).toEqual({ [`${owner}:${clip}`]: { path: copy.path, bytes: 5000 } })
    // Three saves took one transfer and one address, but each of them was acknowledged.
    expect([media.asked.length, seen.tickets, seen.acknowledged.length]).toEqual([1, 1, 3])

    // The size no longer matches the recorded 5000 bytes, so the row is unusable and the result is
    // fetched again. Both earlier names are taken in this folder, hence ` (2)`.
    await writeFile(copy.path, 'shorter')
    expect(basename((await downloads.save(request)).path)).toBe(`Morvia成片_${clip} (2).mp4`)
    expect(media.asked).toHaveLength(2)
  })

  test("the program's own copy is saved without the cloud, under the name of a result", async () => {
    // The cloud refuses to give an address, so a successful save proves that the bytes came from
    // the local copy.
    const { downloads, folder, rows } = await setUp({
      media: async () => cloudError(410, '成果已过期'),
      copiesRecordFile: () => folder('copies.json'),
    })
    const own = join(folder('managed'), `Morvia数字人_${clip} (1).mp4`)
    await writeFile(own, original)
    // The size must be that of the file, or the row would be ignored and the save would fall back
    // on the cloud.
    await writeFile(folder('copies.json'), JSON.stringify({ [`${owner}:${clip}`]: { path: own, bytes: 5000 } }))
    const path = join(folder('first'), `Morvia成片_${clip}.mp4`)
    expect(await downloads.save(request)).toEqual({ path, alreadySaved: false })
    expect(original.equals(await readFile(path))).toBe(true)
    expect(await rows()).toEqual({ [`${owner}:${clip}`]: { path, bytes: 5000 } })
  })

  test.each([
    ['audio', 'voice', 'audio/mpeg', 'Morvia配音', 'mp3'],
    ['audio', 'audio', 'application/octet-stream', 'Morvia配音', 'wav'],
    ['cover', 'cover', 'Image/JPEG; charset=binary', 'Morvia封面', 'jpg'],
  ] as const)('%s of kind %s served as %s', async (kind, asset, type, prefix, extension) => {
    const { downloads, media, target } = await setUp()
    target.kind = asset
    media.type = type
    const { path } = await downloads.save({ ...request, kind })
    expect(basename(path)).toBe(`${prefix}_${clip}.${extension}`)
  })

  test('two requests at once share one transfer; a new sign-in starts its own', async () => {
    const { downloads, account, media } = await setUp()
    const [one, other] = await Promise.all([downloads.save(request), downloads.save(request)])
    // Both callers get the very same object, not just equal ones: the second joined the transfer
    // of the first.
    expect(one).toBe(other)
    expect(media.asked).toHaveLength(1)

    const artifactId = id('2')
    const old = downloads.save({ ...request, artifactId })
    // Raised while the first download is under way. The old request belongs to generation 1 and
    // must fail, and the new one must not join it, or it would fail as well.
    account.generation++
    const anew = downloads.save({ ...request, artifactId })
    await expect(old).rejects.toThrow('登录账号已变化，下载已停止')
    expect(await anew).toMatchObject({ alreadySaved: false })
  })

  test('a change of account while it comes in leaves nothing behind', async () => {
    const { downloads, account, media, seen, files, ledger } = await setUp()
    // The account changes as soon as the first bytes are handed over, that is after the checks
    // made before the transfer.
    media.onBytes = () => void account.generation++
    await expect(downloads.save(request)).rejects.toThrow('登录账号已变化，下载已停止')
    expect(await files('first')).toEqual([])
    // The ledger wasn't even created, so no row can point to a file that was given up.
    await expect(lstat(ledger)).rejects.toThrow('ENOENT')
    // One request: a change of account isn't retried like a broken connection.
    expect([media.asked.length, seen.acknowledged.length]).toEqual([1, 0])
  })

  const never = { allowedHosts: { hosts: new Set<string>(), developmentOrigin: null } }
  const refused = (message: string) => ({ media: async () => cloudError(404, message) })
  // Each row fails before the media host is asked for anything. `toString` is a property that
  // plain objects inherit, so a careless lookup by kind would find something there. An empty
  // message from the cloud is replaced by a general sentence.
  test.each<[string, object, Partial<GeneratedDownloadsOptions>]>([
    ['请由用户主动下载成果', { automatic: true }, {}],
    ['请由用户主动下载成果', { kind: 'toString' }, {}],
    ['登录账号已变化，下载已停止', { ownerId: id('b') }, {}],
    ['成果文件类型不匹配', { kind: 'cover' }, {}],
    ['该素材来源尚未配置', {}, never],
    ['成果已过期', {}, refused('成果已过期')],
    ['成果下载地址获取失败', {}, refused('')],
    ['下载文件夹已移动或不存在，请在我的作品中修改目录', {}, { directory: () => '/nowhere/at/all' }],
  ])('%s %o', async (sentence, change, options) => {
    const { downloads, media, files } = await setUp(options)
    await expect(downloads.save({ ...request, ...change })).rejects.toThrow(sentence)
    expect(media.asked).toEqual([])
    expect(await files('first')).toEqual([])
  })

  test('a wrong content type and a lasting failure leave no staging behind', async () => {
    const { downloads, media, seen, files } = await setUp()
    media.type = 'text/html'
    await expect(downloads.save(request)).rejects.toThrow('成果文件格式无效')
    media.type = 'video/mp4'
    // Eight answers that break off after 10 bytes each: a little progress doesn't earn more
    // attempts.
    media.cuts = Array(8).fill(10)
    await expect(downloads.save(request)).rejects.toThrow('成果文件下载不完整，请重试')
    // Eight attempts have seven pauses between them, doubling from 250 up to a limit of 2000. The
    // wrong content type added none, so it wasn't retried.
    expect(seen.waits).toEqual([250, 500, 1000, 2000, 2000, 2000, 2000])
    expect(await files('first')).toEqual([])
  })
})

describe('the record', () => {
  test('one that cannot be read is left alone, and the save succeeds', async () => {
    const { downloads, seen, ledger } = await setUp()
    // A link to itself can't be read, though it could be replaced.
    await symlink(ledger, ledger)
    expect(await downloads.save(request)).toMatchObject({ alreadySaved: false })
    // The file itself is complete, so a ledger that can't be updated leads to a warning and not to
    // a failed save.
    expect(seen.warnings).toEqual(['成果已保存，但下载记录未能更新'])
    // Removal is stricter than saving: without the rows it can't tell which files are still in
    // use.
    await expect(downloads.remove({ ownerId: owner, ids: [clip] })).rejects.toThrow('下载记录暂不可读取')
    expect((await lstat(ledger)).isSymbolicLink()).toBe(true)
  })

  // `[]` is valid JSON but not a record, and the other is cut off. In both cases the old content
  // is kept under another name before a new ledger is written.
  test.each(['[]', '{"half'])('one that holds %s is set aside and begun anew', async damage => {
    const { downloads, seen, ledger, rows } = await setUp()
    await writeFile(ledger, damage)
    const { path } = await downloads.save(request)
    expect(await readFile(`${ledger}.damaged`, 'utf8')).toBe(damage)
    expect(await rows()).toEqual({ [`${owner}:${clip}`]: { path, bytes: 5000 } })
    expect(seen.warnings).toEqual([])
  })

  test("a file saved in another way doesn't wait for a download that is under way", async () => {
    let arrive = (_folder: string) => {}
    // The folder stays unknown until `arrive` is called, which holds the download at that point.
    // The promise's callback runs at once, so `arrive` is already the real function when it is
    // needed.
    const directory = new Promise<string>(resolve => {
      arrive = resolve
    })
    const { downloads, folder, rows } = await setUp({ directory: () => directory })
    const running = downloads.save(request)
    const path = join(folder('second'), 'mine.mp4')
    await writeFile(path, 'film')
    await downloads.recordSaved({ ownerId: owner, artifactId: id('2'), path, generation: 1 })
    arrive(folder('first'))
    await running
    // The keys keep the order in which they were added, so the file that was recorded second in
    // the code was written to the ledger first. Both rows are there: the later update didn't undo
    // the earlier one.
    expect(Object.keys(await rows())).toEqual([`${owner}:${id('2')}`, `${owner}:${clip}`])
  })

  test('files saved in another way are found by their real path', async () => {
    const { downloads, account, folder, seen } = await setUp()
    const path = join(folder('second'), 'mine.mp4')
    const saved = { ownerId: owner, artifactId: clip, path: join(folder('link'), 'mine.mp4'), generation: 1 }
    await symlink(folder('second'), folder('link'))
    await writeFile(path, '')
    // An empty file is taken for one that isn't completely saved.
    await expect(downloads.recordSaved(saved)).rejects.toThrow('成果文件尚未完整保存')
    await writeFile(path, 'film')
    await downloads.recordSaved(saved)
    expect(seen.acknowledged).toEqual([clip])

    const wanted = { ownerId: owner, ids: [id('3'), clip] }
    // The result without a row is left out instead of causing an error, and the path is the real
    // one although it was recorded through the link.
    expect(await downloads.local(wanted)).toEqual([{ id: clip, path, url: 'local:mine.mp4:4' }])
    await writeFile(path, 'longer film')
    // The file has grown from the 4 recorded bytes, so it no longer counts as the saved result.
    expect(await downloads.local(wanted)).toEqual([])

    await expect(downloads.recordSaved({ ...saved, path: 'mine.mp4' })).rejects.toThrow('保存位置无效')
    account.generation++
    await expect(downloads.recordSaved(saved)).rejects.toThrow('登录账号已变化，下载记录已停止')
    await expect(downloads.local({ ...wanted, ownerId: id('b') })).rejects.toThrow('登录账号已变化')
    await expect(downloads.local({ ownerId: owner, ids: Array(1001).fill(clip) })).rejects.toThrow('本地作品参数无效')
  })
})

describe('removing project media', () => {
  /** A ledger whose first row is to be removed, with other rows, files and links as named. */
  async function stored(place: string, others: { row?: string; kept?: string; link?: string } = {}) {
    const fixture = await setUp()
    const { folder, ledger } = fixture
    // Four bytes is the size of `film`, the content of the files written here.
    const row = (path: string) => ({ path: folder(path), bytes: 4 })
    if (others.link) {
      await writeFile(folder(others.link), 'film')
      await symlink(folder(others.link), folder(place))
    } else await writeFile(folder(place), 'film')
    // A second way to the same folder, for rows that name a file by another path.
    await symlink(folder('managed'), folder('alias'))
    const rest = others.row && { [`${owner}:${id('2')}`]: row(others.row) }
    await writeFile(ledger, JSON.stringify({ [`${owner}:${clip}`]: row(place), ...rest }))
    if (others.kept) await writeFile(folder('protected.json'), JSON.stringify({ any: row(others.kept) }))
    // The id is given twice on purpose: a file may be deleted and counted once.
    return { ...fixture, remove: () => fixture.downloads.remove({ ownerId: owner, ids: [clip, clip] }) }
  }

  // The last column is the number of deleted files. A file goes when it lies directly in the
  // managed folder, is no link, and no remaining row of either ledger leads to it, even by another
  // path.
  test.each<[string, string, Parameters<typeof stored>[1], number]>([
    ['a copy of its own', 'managed/a.mp4', { row: 'managed/b.mp4', kept: 'first/a.mp4' }, 1],
    ['a copy that another project result shares', 'managed/a.mp4', { row: 'managed/a.mp4' }, 0],
    ["one of the user's own downloads", 'managed/a.mp4', { kept: 'managed/a.mp4' }, 0],
    ["one of the user's own downloads under another path", 'managed/a.mp4', { kept: 'alias/a.mp4' }, 0],
    ['a file outside the folder', 'first/a.mp4', {}, 0],
    ['a link', 'managed/a.mp4', { link: 'first/real.mp4' }, 0],
  ])('%s', async (_name, place, others, removed) => {
    const { remove, folder, rows } = await stored(place, others)
    expect(await remove()).toEqual({ removed })
    // `lstat` looks at the link itself, so a link counts as present whether or not its target
    // exists.
    expect(await lstat(folder(place)).then(Boolean, () => false)).toBe(removed === 0)
    // The row is forgotten even where its file had to stay; the other row is untouched.
    expect(Object.keys(await rows())).toEqual(others?.row ? [`${owner}:${id('2')}`] : [])
  })

  test("nothing goes while the user's own record or the folder can't be trusted", async () => {
    const { remove, folder, rows } = await stored('managed/a.mp4')
    await writeFile(folder('protected.json'), '{"half')
    await expect(remove()).rejects.toThrow('下载记录暂不可读取，工程文件尚未清理')
    // The failure comes before the first deletion, so row and file are both still there and the
    // removal can be tried again.
    expect(Object.keys(await rows())).toHaveLength(1)
    expect(await readdir(folder('managed'))).toEqual(['a.mp4'])

    // The root is a link to a folder, not a folder, and is refused even though the ledger has no
    // rows.
    const linked = await setUp({ managedRoot: folder('alias') })
    await expect(linked.downloads.remove({ ownerId: owner, ids: [clip] })).rejects.toThrow('工程缓存目录无效')
    // Without a managed folder the call fails even for an empty list of ids.
    const unmanaged = await setUp({ managedRoot: undefined })
    await expect(unmanaged.downloads.remove({ ownerId: owner, ids: [] })).rejects.toThrow('工程缓存清理参数无效')
  })
})
