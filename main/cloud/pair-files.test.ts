/*
 * Runs the path from picking two videos to uploading them, with real files in a temporary folder
 * and a scripted cloud. The tests share the two files in `paths`, and each sets up its own client,
 * so tickets and time start afresh. They cover how a ticket ends, how many may exist, and which
 * files are refused. The last test rewrites one of the shared files, so a test that needs the old
 * content has to come before it.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm, symlink, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { id, json, setUp } from './fixture.ts'
import { MAX_PAIR_FILE } from './pair-files.ts'

/**
 * Generation 1 is the one the fixture's account starts with.
 */
const expectedSession = { ownerId: id, generation: 1 }
const gone = '素材选择已失效，请重新选择上传'
const switched = '账号已切换，请重新选择上传素材'
let folder: string
let paths: [string, string]

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pair-'))
  // The upper-case extension shows that the check of file names ignores case.
  paths = [join(folder, 'front.MP4'), join(folder, 'side.mov')]
  await writeFile(paths[0], 'front')
  await writeFile(paths[1], 'side')
})
afterAll(() => rm(folder, { recursive: true }))

const pairUpload = (pairTicket: string) =>
  ({ kind: 'avatar', name: '口播', pairTicket, idempotencyKey: 'key-12345', expectedSession }) as const

test('a ticket sends the two files from disk, once', async () => {
  const received: unknown[] = []
  const { client } = setUp([
    async ({ init, headers }) => {
      // The request's headers carry the multipart boundary, without which the body couldn't be
      // parsed as a form.
      const form = await new Response(init.body, { headers }).formData()
      for (const [part, file] of form) received.push([part, file instanceof File ? await file.text() : file])
      return json({ status: 'succeeded', asset: { id } })
    },
  ])
  const { ticket, hashes } = await client.prepareAvatarPair({ paths, expectedSession })
  expect(hashes).toEqual(['front', 'side'].map(text => createHash('sha256').update(text).digest('hex')))
  expect(await client.upload(pairUpload(ticket))).toMatchObject({ status: 'succeeded' })
  expect(received).toEqual([
    ['name', '口播'],
    ['front_video', 'front'],
    ['side_video', 'side'],
  ])
  // A used ticket is refused with the same message as an expired or released one.
  await expect(client.upload(pairUpload(ticket))).rejects.toThrow(gone)
})

test('a ticket ends after 15 minutes, on release and with its session', async () => {
  const { client, time, signIn } = setUp()
  const prepare = () => client.prepareAvatarPair({ paths, expectedSession })
  const released = await prepare()
  client.releaseAvatarPair(released.ticket)
  await expect(client.upload(pairUpload(released.ticket))).rejects.toThrow(gone)
  const old = await prepare()
  // The ticket was made at time 0 and expires at 900000. That very millisecond already counts as
  // expired.
  time.now = 900_000
  await expect(client.upload(pairUpload(old.ticket))).rejects.toThrow(gone)
  const { ticket } = await prepare()
  signIn(id)
  await expect(client.upload(pairUpload(ticket))).rejects.toThrow(switched)
  // The expected session now fits the account, but the ticket still belongs to generation 1, so
  // the message is the one for a lost ticket.
  const again = { ...pairUpload(ticket), expectedSession: { ownerId: id, generation: 2 } }
  await expect(client.upload(again)).rejects.toThrow(gone)
  await expect(prepare()).rejects.toThrow(switched)
})

test('a change of account while the files are read gives no ticket', async () => {
  const { client, signIn } = setUp()
  const preparing = client.prepareAvatarPair({ paths, expectedSession })
  // `prepare` has passed its first account check by now and waits for the disk, so only a later
  // check can notice the new generation.
  signIn(id)
  await expect(preparing).rejects.toThrow(switched)
})

test('eight tickets live at once, those being prepared included', async () => {
  const { client } = setUp()
  // All nine calls start before one has finished: the ninth finds no ticket yet but eight in
  // preparation, and 0 + 8 reaches the limit.
  const outcomes = await Promise.allSettled(
    Array.from({ length: 9 }, () => client.prepareAvatarPair({ paths, expectedSession })),
  )
  expect(outcomes.map(({ status }) => status)).toEqual([...Array(8).fill('fulfilled'), 'rejected'])
  // Now the eight finished tickets fill the limit by themselves.
  await expect(client.prepareAvatarPair({ paths, expectedSession })).rejects.toThrow('双镜头素材选择无效，请重新选择')
})

test('only whole video files of a bearable size are taken', async () => {
  const { client } = setUp()
  const refusal = async (path: string) => {
    const prepared = client.prepareAvatarPair({ paths: [paths[0], path], expectedSession })
    return prepared.then(
      () => 'accepted',
      (error: Error) => error.message,
    )
  }
  const file = async (name: string, size: number) => {
    await writeFile(join(folder, name), '')
    // Sets the length without writing the content, which would be 1 GiB for the largest file here.
    await truncate(join(folder, name), size)
    return join(folder, name)
  }
  const link = join(folder, 'link.mp4')
  await symlink(paths[0], link)
  const unsupported = '请选择支持的视频文件'
  const size = '每份视频须非空且小于1GB'
  // The extension is fine, but the path isn't absolute.
  expect(await refusal('side.mov')).toBe(unsupported)
  expect(await refusal(await file('side.txt', 1))).toBe(unsupported)
  // The link points to an accepted video, but the link itself is examined and isn't a regular
  // file.
  expect(await refusal(link)).toBe(size)
  expect(await refusal(await file('empty.mp4', 0))).toBe(size)
  // The limit is exclusive: a file of exactly `MAX_PAIR_FILE` bytes is already too large.
  expect(await refusal(await file('large.mp4', MAX_PAIR_FILE))).toBe(size)
})

test('a file that was replaced after it was picked is not uploaded', async () => {
  // Reading the body fails at the changed file, so this answer never reaches its success.
  const { client } = setUp([
    async ({ init }) => json({ status: 'succeeded', received: await new Response(init.body).text() }),
    json({ status: 'failed' }),
  ])
  const { ticket } = await client.prepareAvatarPair({ paths, expectedSession })
  // Four bytes like the old `side`, written into the same file, so the size can't give the change
  // away and the modification time has to.
  await writeFile(paths[1], 'else')
  expect(await client.upload(pairUpload(ticket))).toMatchObject({ cloudError: { status: 409 } })
})
