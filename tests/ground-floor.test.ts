import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from './support/journey.ts'
import { samples, spawnProgram } from './support/program.ts'

/** A real clip, made 3 MB long by a box that players pass over: a cut must leave something to go on from. */
const padding = Buffer.alloc(3_000_000)
padding.writeUInt32BE(padding.length)
padding.write('free', 4, 'latin1')
const video = Buffer.concat([readFileSync(join(samples, 'shop.mp4')), padding])

journey('one program at a time, closed to frames, and quitting waits for the draft', async ({ program }) => {
  const { page, home, cloud, userData } = program
  await program.signIn()

  const screen = await page.context().newCDPSession(page)
  const { windowId } = await screen.send('Browser.getWindowForTarget')
  const stateOf = async () => (await screen.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  await program.call('minimize')
  await expect.poll(stateOf).toBe('minimized')
  const second = spawnProgram({ home, origin: cloud.origin })
  expect(await new Promise(resolve => second.once('exit', resolve))).toBe(0)
  await expect.poll(stateOf).not.toBe('minimized')

  const inFrame = await page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.src = location.href
    await new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    const found = typeof (frame.contentWindow as Window | null)?.dovrelDesktop
    frame.remove()
    return found
  })
  expect(inFrame).toBe('undefined')

  const id = await program.owner()
  const text = '口播文案'.repeat(200_000)
  program.call('writeWorkflowDraft', id, { text }).catch(() => {})
  await program.call('getAppVersion')
  expect(await program.restart()).toBe(0)
  const name = createHash('sha256').update(id).digest('hex')
  expect(JSON.parse(readFileSync(join(userData, 'workflow-drafts-v1', `${name}.json`), 'utf8')).text).toBe(text)
  expect(await program.call('readWorkflowDraft', id)).toEqual({ text })
})

journey('five requests share one refresh, and a revoked session is announced once', async ({ program }) => {
  const { page, cloud } = program
  const { user } = await program.signIn()
  const assets = () => program.call('cloudRequest', { method: 'GET', path: '/v1/assets' })

  const before = cloud.counts.refreshes
  cloud.order({ do: 'expire', id: user?.id ?? '' })
  const answers = await Promise.all(Array.from({ length: 5 }, assets))
  expect(answers).toEqual(Array(5).fill([]))
  expect(cloud.counts.refreshes).toBe(before + 1)

  await page.evaluate(() => {
    const told: unknown[] = []
    Object.assign(window, { told })
    window.dovrelDesktop?.onSessionChanged(({ reason }) => void told.push(reason))
  })
  const detail = '登录已失效，请重新登录'
  cloud.order({ do: 'expire', id: user?.id ?? '' })
  cloud.order({ do: 'answer', path: '/v1/auth/refresh', when: 'before', status: 401, body: { detail }, times: 'all' })
  const [first] = await Promise.all([assets(), assets()])
  expect(first).toEqual({ cloudError: { status: 401, code: 'AUTH_SESSION_EXPIRED', message: detail } })
  expect(await page.evaluate(() => (window as unknown as { told: string[] }).told)).toEqual(['expired'])
})

journey('a lost answer stores one asset, and a cut download ends up whole, once', async ({ program }) => {
  const { cloud, downloads, page } = program
  await program.signIn()
  const ownerId = await program.owner()
  cloud.order({ do: 'lose', method: 'POST', path: '/v1/assets', when: 'after' })
  const asset = await page.evaluate(async text => {
    const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
    return (await window.dovrelDesktop?.cloudUpload({ kind: 'live_video', name: '门店实拍', bytes })) as { id: string }
  }, video.toString('base64'))
  expect(cloud.counts.assets).toBe(1)

  const save = () =>
    program.call('saveGeneratedArtifact', { ownerId, artifactId: asset.id, kind: 'avatar', automatic: false })
  const ranges = () => cloud.requests.filter(({ path }) => path.startsWith('/media/')).map(({ range }) => range)
  cloud.order({ do: 'cut', path: '/media/*', bytes: 1_000_000, times: 2 })
  const { path, alreadySaved } = await save()
  expect([path, alreadySaved]).toEqual([join(downloads, `Morvia数字人_${asset.id}.mp4`), false])
  expect(readFileSync(path).equals(video)).toBe(true)
  expect(readdirSync(downloads)).toHaveLength(1)
  expect(ranges()).toEqual([null, expect.stringMatching(/^bytes=\d+-$/), expect.stringMatching(/^bytes=\d+-$/)])

  expect(await save()).toEqual({ path, alreadySaved: true })
  expect(ranges()).toHaveLength(3)
  await expect.poll(() => cloud.counts.acknowledgements).toBe(2)

  await program.restart()
  const saved = (owner: string) => program.call('getSavedArtifacts', { ownerId: owner, ids: [asset.id] })
  expect(await saved(ownerId)).toMatchObject([{ id: asset.id, path }])
  await program.signIn('13800000002')
  expect(await saved(await program.owner())).toEqual([])
})

journey('a save dialog that outlives the session saves nothing', async ({ program }) => {
  const { dialogs, home } = program
  await program.signIn()
  await dialogs.hold()
  const picture = { dataUrl: 'data:image/png;base64,iVBORw0KGgo=', suggestedName: '海报.png' }
  const saving = program.call('saveFile', picture).catch((error: Error) => error.message)
  await expect.poll(async () => (await dialogs.log()).length).toBe(1)
  await program.call('logout')
  const chosen = join(home, '海报.png')
  await dialogs.answer('save', chosen)
  expect(await saving).toContain('登录账号已变化，请在当前账号重新下载')
  expect(existsSync(chosen)).toBe(false)
})
