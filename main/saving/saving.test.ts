/*
 * Runs the saving functions against a real temporary folder, with the dialog, the account, the
 * ticket source and the network replaced by fakes. The fakes read one mutable object at the time
 * of the call, so a test can change the account or the dialog's answer halfway through a save.
 * Requests, waits, records and proposed paths are logged in arrays. The failing cases end by
 * checking that the old film is unchanged and that nothing else lies in the folder.
 */
import { readFileSync } from 'node:fs'
import { chmod, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { type CloudErrorEnvelope, cloudError, type MediaTicket } from '#common/cloud/exchange.ts'
import { createSaving } from './saving.ts'

const artifactId = 'a'.repeat(32)
const ownerId = 'b'.repeat(32)
const address = 'https://media.example/first'
const picture = (text: string) => `data:image/png;base64,${Buffer.from(text).toString('base64')}`
const accountChanged = '登录账号已变化，请在当前账号重新下载'

/** An answer that breaks off after `text` if `announced` is longer. */
function answer(text: string, announced = text.length, init: ResponseInit = {}): Response {
  // The length counts characters while the body is sent as bytes, so the two agree for ASCII text
  // only.
  const body = new ReadableStream({
    start: controller => controller.enqueue(Buffer.from(text)),
    // With the default queue, pull runs after the first chunk has been taken. Raising the error in
    // start would discard that chunk, and there would be nothing to resume from.
    pull: controller => (announced > text.length ? controller.error(new Error('connection lost')) : controller.close()),
  })
  // The given headers come last and so can replace the type. They must be a plain object, because
  // spreading a Headers instance yields no entries.
  const headers = { 'content-type': 'video/mp4', 'content-length': String(announced), ...init.headers }
  return new Response(body, { ...init, headers })
}
/** What a portal answers in place of a file. */
const page = () => answer('<html>', undefined, { headers: { 'content-type': 'text/html; charset=utf-8' } })

/** A download folder with "film.mp4", a save dialog that selects it, and a fake network with the given answers. */
async function setUp() {
  const folder = await mkdtemp(join(tmpdir(), 'saving-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const film = join(folder, 'film.mp4')
  await writeFile(film, 'old')
  // Under the usual umask of 022 a new file gets 0o644, so finding 0o640 later shows that the mode
  // was carried over from the old file.
  await chmod(film, 0o640)

  const user = { id: ownerId, phone_masked: '' }
  const world = {
    account: { generation: 3, user, reason: 'login' } as AccountSnapshot,
    dialog: async (): Promise<string | null> => film,
    answers: [] as (() => Response)[],
    ticket: { asset: { id: artifactId, kind: 'video' }, url: 'https://media.example/fresh' } as
      | MediaTicket
      | CloudErrorEnvelope,
  }
  const signOut = () => {
    // The number rises as well as the user going, because the session check compares generations
    // and doesn't look at the user.
    world.account = { generation: world.account.generation + 1, user: null, reason: 'logout' }
  }
  const asked: string[] = []
  const waited: number[] = []
  const recorded: unknown[] = []
  const revealed: string[] = []
  const proposed: (string | undefined)[] = []
  const endings: (string[] | undefined)[] = []

  const saving = createSaving({
    shell: {
      openDialog: async () => [],
      saveDialog: async (_, { path, filters }) => {
        proposed.push(path)
        endings.push(filters?.flatMap(filter => filter.extensions))
        return world.dialog()
      },
      reveal: async path => void revealed.push(path),
    },
    window: () => null,
    downloadDirectory: async () => folder,
    snapshot: () => world.account,
    downloadIdentity: async () => ({ generation: world.account.generation }),
    media: async () => world.ticket,
    allowedHosts: { hosts: new Set(['media.example']), developmentOrigin: null },
    recordSaved: async saved => void recorded.push(saved),
    fetcher: async (url, init) => {
      // Logged before the queue is consulted, so a request too many still shows in the count.
      // Trimming removes the space left when there is no range header.
      asked.push(`${url} ${new Headers(init?.headers).get('range') ?? ''}`.trim())
      const next = world.answers.shift()
      if (!next) throw new Error('nothing more was expected')
      return next()
    },
    wait: async ms => void waited.push(ms),
    // No test here expects a warning, so one becomes an error instead of a line on the console.
    warn: message => {
      throw new Error(message)
    },
  })
  /** Expects only the old film in the folder. */
  const untouched = async () => {
    expect(await readFile(film, 'utf8')).toBe('old')
    // Staged files are written into the target's own folder, so the listing would also show one
    // that was left behind.
    expect(await readdir(folder)).toEqual(['film.mp4'])
  }
  return { saving, world, signOut, folder, film, asked, waited, recorded, revealed, proposed, endings, untouched }
}

describe('saving into a chosen file', () => {
  test('replaces it, keeps its permission bits, and only then may it be revealed', async () => {
    const { saving, folder, film, revealed, proposed } = await setUp()
    // The film exists, but a path can be revealed only after a save in this run has added it to
    // the set.
    await expect(saving.openPath(film)).rejects.toThrow('只能打开本次保存的素材位置')
    const outcome = await saving.saveFile({ dataUrl: picture('new'), suggestedName: '封面.png' })
    expect(outcome).toEqual({ canceled: false, path: film })
    expect(await readFile(film, 'utf8')).toBe('new')
    // The mask drops the file type bits that stat reports along with the permissions.
    expect((await stat(film)).mode & 0o777).toBe(0o640)
    expect(await readdir(folder)).toEqual(['film.mp4'])
    await saving.openPath(film)
    expect(revealed).toEqual([film])
    expect(proposed).toEqual([join(folder, '封面.png')])
  })

  test('an unusable picture fails before anybody is asked; a cancelled dialog writes nothing', async () => {
    const { saving, world, proposed, untouched } = await setUp()
    const document = { dataUrl: 'data:application/pdf;base64,aGk=', suggestedName: 'a.pdf' }
    await expect(saving.saveFile(document)).rejects.toThrow('仅接受有效的音频、视频或图片')
    // The picture is decoded before the dialog opens, so no name has been proposed yet.
    expect(proposed).toEqual([])
    world.dialog = async () => null
    expect(await saving.download({ url: address, suggestedName: 'a.mp4' })).toEqual({ canceled: true })
    await untouched()
  })

  test('the dialog knows which ending belongs to a name that is typed without one', async () => {
    const { saving, endings } = await setUp()
    const names = ['客户名单.2026.xlsx', 'IMG_0012.JPG', '营业执照', '合同.a|b']
    for (const suggestedName of names) await saving.saveTarget({ suggestedName })
    // Only a dot followed by word characters up to the end of the name counts as an ending, and it
    // is lowercased first. Names without one get an empty list of filters.
    expect(endings).toEqual([['xlsx'], ['jpg'], [], []])
  })

  test('signing out while the dialog is open writes nothing', async () => {
    const { saving, world, signOut, film, asked, recorded, untouched } = await setUp()
    const name = { suggestedName: 'a.png', artifactId }
    for (const save of [
      () => saving.saveFile({ ...name, dataUrl: picture('new') }),
      () => saving.download({ ...name, url: address }),
      () => saving.download({ ...name, url: picture('new') }),
    ]) {
      // The generation is taken before the dialog opens, so it is outdated when the path comes
      // back. The first round compares 3 with 4, the second 4 with 5 and the third 5 with 6, so
      // one account object serves all three.
      world.dialog = async () => {
        signOut()
        return film
      }
      await expect(save()).rejects.toThrow(accountChanged)
    }
    expect([asked, recorded]).toEqual([[], []])
    await untouched()
  })

  test('a folder is no place for a file', async () => {
    const { saving, folder, untouched } = await setUp()
    // The kind of the destination is checked before anything is staged, so the folder's content
    // stays as it was.
    await expect(saving.writeSavedMedia(folder, Buffer.from('new'))).rejects.toThrow('保存位置不是文件')
    await untouched()
  })

  // Root passes the write check whatever the mode says. For others the explicit check matters,
  // because a rename needs write permission on the folder and not on the file it replaces.
  test.skipIf(process.getuid?.() === 0)('a read-only file stays as it is', async () => {
    const { saving, film, untouched } = await setUp()
    await chmod(film, 0o440)
    await expect(saving.writeSavedMedia(film, Buffer.from('new'))).rejects.toThrow('EACCES')
    await untouched()
  })
})

describe('downloading a result', () => {
  const input = { url: address, suggestedName: 'film.mp4', artifactId }

  test('goes on where it broke, at a fresh address, and replaces the old file only at the end', async () => {
    const { saving, world, film, folder, asked, waited, recorded } = await setUp()
    let meanwhile = ''
    // The first answer announces ten bytes and breaks off after four. The second carries the other
    // six, bytes 4 to 9 of 10.
    world.answers = [
      () => answer('0123', 10),
      () => {
        // Read while the second request is being answered, when four bytes are already staged, to
        // show that the film still has its old content then.
        meanwhile = readFileSync(film, 'utf8')
        return answer('456789', 6, { status: 206, headers: { 'content-range': 'bytes 4-9/10' } })
      },
    ]
    expect(await saving.download(input)).toEqual({ canceled: false, path: film })
    expect(meanwhile).toBe('old')
    // The second request goes to the address from the ticket and asks for what follows the four
    // bytes received.
    expect(asked).toEqual([address, 'https://media.example/fresh bytes=4-'])
    expect(waited).toEqual([250])
    expect(await readFile(film, 'utf8')).toBe('0123456789')
    expect((await stat(film)).mode & 0o777).toBe(0o640)
    expect(await readdir(folder)).toEqual(['film.mp4'])
    expect(recorded).toEqual([{ ownerId, artifactId, path: film, generation: 3 }])
  })

  test("a portal's page in its place is not taken for the film", async () => {
    const { saving, world, film, asked } = await setUp()
    world.answers = [page, () => answer('0123', 10), page, () => answer('0123456789')]
    await saving.download(input)
    // The first page is refused before it counts as content, so the second request has no range.
    // That one yields four bytes, hence the range in the third. After another page the fourth
    // starts from zero, and the film must not contain the first four bytes twice.
    expect(asked.map(each => each.includes('bytes='))).toEqual([false, false, true, false])
    expect(await readFile(film, 'utf8')).toBe('0123456789')
  })

  // A function and not a response, because a body can be read only once.
  const broken = () => answer('0123', 10)
  const otherTicket = { asset: { id: ownerId, kind: 'video' }, url: address }
  // The columns are the changes to the input, the changes to the fake world, the expected sentence
  // and the number of requests. A bad id or host fails before the transfer starts, hence zero. A
  // bad ticket is noticed after the first broken transfer, hence one. The last row queues nine
  // answers for eight attempts, so it is the limit that stops the download and not an empty queue.
  test.each([
    ['without an id there is one attempt', { artifactId: undefined }, {}, '素材下载不完整，请重试', 1],
    ["a portal's page without an id", { artifactId: undefined }, { answers: [page] }, '素材下载失败', 1],
    ['a refused ticket', {}, { ticket: cloudError(404, '成果已过期') }, '成果已过期', 1],
    ['a refusal without a sentence', {}, { ticket: cloudError(500, '') }, '素材下载地址获取失败', 1],
    ['the ticket of another file', {}, { ticket: otherTicket }, '素材下载地址与文件不匹配', 1],
    ['a malformed id', { artifactId: 'x' }, {}, '素材标识无效', 0],
    ['a foreign host', { url: 'https://elsewhere.example/a' }, {}, '该素材来源尚未配置', 0],
    [
      'eight broken attempts',
      {},
      { answers: Array(9).fill(() => new Response(null, { status: 500 })) },
      '素材下载失败',
      8,
    ],
  ])('%s: the old file stays', async (_, changes, network, sentence, requests) => {
    const { saving, world, asked, recorded, untouched } = await setUp()
    // A row without its own answers gets a single broken one, which is what makes the download ask
    // for a ticket.
    Object.assign(world, { answers: [broken] }, network)
    await expect(saving.download({ ...input, ...changes })).rejects.toThrow(sentence)
    expect(asked).toHaveLength(requests)
    expect(recorded).toEqual([])
    await untouched()
  })

  test('signing out on the way ends it at once', async () => {
    const { saving, world, signOut, asked, untouched } = await setUp()
    world.answers = [
      () => {
        signOut()
        // This answer is complete, four bytes of four, so the refusal can come only from the
        // session check.
        return answer('0123')
      },
    ]
    await expect(saving.download(input)).rejects.toThrow(accountChanged)
    expect(asked).toHaveLength(1)
    await untouched()
  })
})

describe('saving a cover without asking', () => {
  const cover = { url: picture('cover'), suggestedName: 'a.PNG', automatic: true }

  test('takes the first free name', async () => {
    const { saving, folder, proposed } = await setUp()
    await writeFile(join(folder, 'a.PNG'), 'mine')
    await writeFile(join(folder, 'a (1).PNG'), 'mine')
    // Both "a.PNG" and "a (1).PNG" are taken, so the number goes up to 2. The capital ending is
    // kept in the name, although the check for PNG ignores case.
    const path = join(folder, 'a (2).PNG')
    expect(await saving.download(cover)).toEqual({ canceled: false, path })
    expect(await readFile(path, 'utf8')).toBe('cover')
    expect(await readFile(join(folder, 'a.PNG'), 'utf8')).toBe('mine')
    expect(proposed).toEqual([])
    await saving.openPath(path)
  })

  test('saves nothing else, and nothing for an account that has gone', async () => {
    const { saving, world, signOut, untouched } = await setUp()
    await expect(saving.download({ ...cover, suggestedName: 'a.jpg' })).rejects.toThrow('自动保存仅支持封面 PNG')
    // A cover is read without an id, which allows one attempt. The page therefore ends the first
    // download, and the second answer is left for the next one.
    world.answers = [
      page,
      () => {
        signOut()
        return answer('cover')
      },
    ]
    await expect(saving.download({ ...cover, url: address })).rejects.toThrow('素材下载失败')
    await expect(saving.download({ ...cover, url: address })).rejects.toThrow(accountChanged)
    await untouched()
  })
})

test('reading an asset into memory goes on at a fresh address, up to the cap', async () => {
  const { saving, world, asked } = await setUp()
  world.answers = [
    () => answer('0123', 10),
    () => answer('456789', 6, { status: 206, headers: { 'content-range': 'bytes 4-9/10' } }),
    () => answer('0123456789'),
  ]
  // Ten bytes fit a cap of exactly ten, counted over both answers together. The same ten are
  // refused below with a cap of nine.
  expect(Buffer.from(await saving.readDownloadBytes(address, 10, artifactId)).toString()).toBe('0123456789')
  expect(asked).toEqual([address, 'https://media.example/fresh bytes=4-'])
  await expect(saving.readDownloadBytes(address, 9)).rejects.toThrow('文件过大')
})
