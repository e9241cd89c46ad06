/*
 * Tests what lies below the screens, with a real program process and a scripted cloud: the single
 * instance, the channel between page and main process, session refresh, storage of media and
 * drafts, and the handover to a new version. The tests order a fault or a delay, act through
 * `program.call` or the page, and then compare exit codes, files on the disk and the cloud's
 * counters. Two helpers start further processes, `launchAgain` on a home already in use and
 * `launchUpdated` in the mode that waits for a session.
 */
import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { takeInstance } from '#platform/shell/chromium/instance.ts'
import { BINDING, WORLD } from '#platform/shell/chromium/pages/bridge.ts'
import { journey } from './support/journey-shared.ts'
import { addSample } from './support/moves.ts'
import { dist, newIn, samples, spawnProgram } from './support/program.ts'

/** A real clip, padded to 3 MB with a box that players skip: long enough for a download to be cut and resumed. */
const padding = Buffer.alloc(3_000_000)
// A box begins with its size in four bytes, header included, followed by four letters for its
// type. The size here is 3,000,000, so the box covers the whole buffer and the zeros in it need no
// meaning.
padding.writeUInt32BE(padding.length)
padding.write('free', 4, 'latin1')
const video = Buffer.concat([readFileSync(join(samples, 'shop.mp4')), padding])

/** Launches the program a second time, and returns the exit code. */
async function launchAgain(home: string, origin: string): Promise<number | null> {
  const second = spawnProgram({ home, origin })
  onTestFinished(() => void second.kill())
  // `exitCode` is null while the process runs and stays null if a signal ends it, so only an exit
  // of its own passes.
  await expect.poll(() => second.exitCode).not.toBeNull()
  return second.exitCode
}

/** Starts the program as an update does: it waits for the old version to hand the session over. */
function launchUpdated(home: string, origin: string) {
  const userData = join(home, 'kept')
  mkdirSync(userData, { recursive: true })
  const flags = ['--morvia-update-session', '--morvia-update-data-root', userData]
  const settings = { MORVIA_HOME: home, MORVIA_HEADLESS: '1', DOVREL_DEVELOPMENT: '1', DOVREL_API_ORIGIN: origin }
  // The fourth entry opens descriptor 3 as a pipe, on which the program reports back, while the
  // session goes in through stdin.
  const updated = spawn(process.execPath, [join(dist, 'program.cjs'), ...flags], {
    stdio: ['pipe', 'inherit', 'inherit', 'pipe'],
    env: { ...process.env, ...settings },
  })
  onTestFinished(() => void updated.kill())
  // `ended` listens from the start, so an early exit isn't missed. It gives the code and the
  // signal.
  return { updated, ended: once(updated, 'exit'), userData }
}

/**
 * Calls the main process from an iframe, which has no bridge, through the shell's binding, as if its scripts had
 * escaped into the isolated world. Returns the answer.
 */
async function callFromFrame(page: Page): Promise<unknown> {
  const browser = await page.context().newCDPSession(page)
  const worlds: number[] = []
  browser.on('Runtime.executionContextCreated', ({ context }) => context.name === WORLD && worlds.push(context.id))
  const run = async (contextId: number | undefined, expression: string) =>
    (await browser.send('Runtime.evaluate', { contextId, expression, awaitPromise: true })).result.value
  // Reports the contexts that exist already, so the listener above has to be in place.
  // `worlds.at(-1)` is the page's isolated world now and the iframe's once that has loaded.
  await browser.send('Runtime.enable')
  // The name of the receiver is found by one of its methods, as the iframe's world needs an object
  // of the same name for the answer.
  const receiver = await run(worlds.at(-1), 'Object.keys(globalThis).find(name => globalThis[name]?.takeFile)')

  const hasBridge = await page.evaluate(async () => {
    const frame = Object.assign(document.createElement('iframe'), { src: location.href })
    await new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    return frame.contentWindow?.dovrelDesktop !== undefined
  })
  expect(hasBridge).toBe(false)

  await browser.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD })
  const call = JSON.stringify({ id: 1, channel: 'dovrel:version', args: [] })
  // `receive` resolves the promise with the answer, and `awaitPromise` makes `Runtime.evaluate`
  // wait for it. The receiver has to exist before the binding is called.
  const script = `new Promise(receive => { globalThis['${receiver}'] = { receive }; ${BINDING}('${call}') })`
  return JSON.parse(await run(worlds.at(-1), script))
}

journey('one program at a time, closed to frames, and quitting waits for the draft', async ({ program }) => {
  const { page, home, cloud, userData } = program
  await program.signIn()

  const screen = await page.context().newCDPSession(page)
  const { windowId } = await screen.send('Browser.getWindowForTarget')
  const stateOf = async () => (await screen.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  await program.call('minimize')
  await expect.poll(stateOf).toBe('minimized')
  expect(await launchAgain(home, cloud.origin)).toBe(0)
  await expect.poll(stateOf).not.toBe('minimized')

  // The answer carries the id of the call, so it was refused and not just dropped.
  expect(await callFromFrame(page)).toEqual({ id: 1, error: '不允许的窗口请求' })

  // The page reads its draft before it asks for the first project. A late reading would take what the pipe gets.
  const id = await program.owner()
  await expect.poll(() => cloud.requests.map(({ path }) => path)).toContain('/v1/creation/projects')
  await program.call('readWorkflowDraft', id)
  // A write reads the old draft first: with a named pipe in its place it is blocked until the pipe gets data.
  const draft = join(userData, 'workflow-drafts-v1', `${createHash('sha256').update(id).digest('hex')}.json`)
  mkdirSync(dirname(draft), { recursive: true })
  rmSync(draft, { force: true })
  execFileSync('mkfifo', [draft])
  // Neither call is awaited: the write hangs on the pipe, and the page closes under the second.
  await page.evaluate(ownerId => {
    void window.dovrelDesktop?.writeWorkflowDraft(ownerId, { text: '口播文案' })
    void window.dovrelDesktop?.close()
  }, id)
  await expect.poll(() => page.isClosed()).toBe(true)
  // A launch meanwhile waits until the program has ended, and is then the running one.
  const launch = takeInstance(userData, () => 'shown')
  // Feeds the blocked read an empty draft. The asynchronous `writeFile` matters, as opening a pipe
  // can block until the other side is open.
  await writeFile(draft, '{}')
  const next = await launch
  onTestFinished(() => void next?.close())
  // The draft can be read as an ordinary file, so the write replaced the pipe before the program
  // ended.
  expect([next !== null, JSON.parse(readFileSync(draft, 'utf8'))]).toEqual([true, { text: '口播文案' }])
  expect(await program.ended).toBe(0)
})

journey('five requests share one refresh, and a revoked session is announced once', async ({ program }) => {
  const { page, cloud } = program
  const { user } = await program.signIn()
  const assets = () => program.call('cloudRequest', { method: 'GET', path: '/v1/assets' })

  const before = cloud.counts.refreshes
  const waiting = cloud.order({ do: 'delay', path: '/v1/assets', times: 5 })
  const answers = Promise.all(Array.from({ length: 5 }, assets))
  await expect.poll(() => cloud.requests.filter(({ path }) => path === '/v1/assets')).toHaveLength(5)
  // A 401 that arrives after the refresh would rightly cause another one, so all five come before its answer.
  const refresh = cloud.order({ do: 'delay', path: '/v1/auth/refresh' })
  cloud.order({ do: 'expire', id: user?.id ?? '' })
  waiting.end()
  await refresh.met
  // A round trip to the main process while the refresh is held gives the other four 401s time to
  // arrive.
  await program.call('getAppVersion')
  refresh.end()
  expect(await answers).toEqual(Array(5).fill([]))
  expect(cloud.counts.refreshes).toBe(before + 1)

  await page.evaluate(() => {
    const told: unknown[] = []
    Object.assign(window, { told })
    // Listens before the session is revoked, and stores on `window` what the last `evaluate`
    // reads.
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
  // The cloud stores the asset before its answer is lost, so the program has to ask again without
  // a second one being stored.
  cloud.order({ do: 'lose', method: 'POST', path: '/v1/assets', when: 'after' })
  const asset = await page.evaluate(async text => {
    const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
    return (await window.dovrelDesktop?.cloudUpload({ kind: 'live_video', name: '门店实拍', bytes })) as { id: string }
  }, video.toString('base64'))
  expect(cloud.counts.assets).toBe(1)

  const save = () =>
    program.call('saveGeneratedArtifact', { ownerId, artifactId: asset.id, kind: 'avatar', automatic: false })
  const ranges = () => cloud.requests.filter(({ path }) => path.startsWith('/media/')).map(({ range }) => range)
  // Two answers break off after 1,000,000 bytes of a clip of more than 3,000,000, so it takes
  // three requests: the first without a range, the others resuming at an offset.
  cloud.order({ do: 'cut', path: '/media/*', bytes: 1_000_000, times: 2 })
  const { path, alreadySaved } = await save()
  expect([path, alreadySaved]).toEqual([join(downloads, `Morvia数字人_${asset.id}.mp4`), false])
  expect(readFileSync(path).equals(video)).toBe(true)
  expect(readdirSync(downloads)).toHaveLength(1)
  expect(ranges()).toEqual([null, expect.stringMatching(/^bytes=\d+-$/), expect.stringMatching(/^bytes=\d+-$/)])

  const askedForIt = () => cloud.requests.filter(request => request.path.includes(asset.id)).length
  const before = askedForIt()
  expect(await save()).toEqual({ path, alreadySaved: true })
  // The repeated save is acknowledged as well. Waiting for that first means the count below would
  // include a late request for the asset.
  await expect.poll(() => cloud.counts.acknowledgements).toBe(2)
  expect(askedForIt()).toBe(before)

  await program.restart()
  const saved = (owner: string) => program.call('getSavedArtifacts', { ownerId: owner, ids: [asset.id] })
  const [listed] = await saved(ownerId)
  expect(listed).toMatchObject({ id: asset.id, path })
  // `program.page` and not `page`, which belongs to the program before the restart.
  const play = () => program.page.evaluate(async url => (await fetch(url)).status, listed?.url ?? '')
  expect(await play()).toBe(200)
  await program.signIn('13800000002')
  expect(await saved(await program.owner())).toEqual([])
  // The address comes from the first account, and the second gets nothing for it.
  expect(await play()).toBe(404)
})

journey(
  "a project's media and the draft are their account's alone, and every answer carries its policy",
  async ({ program }) => {
    const { cloud, downloads, page, userData } = program
    const kept = newIn(join(userData, 'project-media'))
    await program.signIn()
    const ownerId = await program.owner()
    const assetId = await addSample(program, 'live_video', 'shop.mp4')
    const { url } = await program.call('archiveProjectMedia', { ownerId, assetId, kind: 'avatar' })
    // Archiving keeps the media for the project alone: nothing lands among the downloads, and
    // nothing is acknowledged.
    expect([readdirSync(downloads), cloud.counts.acknowledgements]).toEqual([[], 0])

    // `String` as the second handler turns a failed fetch into text, so the comparison below shows
    // the reason.
    const policyOf = (address: string) =>
      page.evaluate(url => fetch(url).then(({ headers }) => headers.get('content-security-policy'), String), address)
    expect(await policyOf(url)).toBe("default-src 'none'; sandbox")
    expect(await policyOf('index.html')).toContain("connect-src 'self';")

    const remove = () => program.call('removeProjectMedia', { ownerId, projectId: 'a'.repeat(32), ids: [assetId] })
    await program.signIn('13800000002')
    await expect(remove()).rejects.toThrow('登录账号已变化')
    await expect(program.call('writeWorkflowDraft', ownerId, {})).rejects.toThrow('登录账号已变化，请重新打开工作区')
    await program.signIn()
    // The count of 1 also proves that the refused attempt under the other account removed nothing.
    expect(await remove()).toEqual({ removed: 1 })
    expect(kept()).toEqual([])
  },
)

journey('a save dialog that outlives the session saves nothing', async ({ program }) => {
  const { dialogs, home } = program
  await program.signIn()
  await dialogs.hold()
  const picture = { dataUrl: 'data:image/png;base64,iVBORw0KGgo=', suggestedName: '海报.png' }
  // Caught at once, as the rejection comes while the test is still busy with the dialog.
  const saving = program.call('saveFile', picture).catch((error: Error) => error.message)
  await expect.poll(async () => (await dialogs.log()).length).toBe(1)
  await program.call('logout')
  const chosen = join(home, '海报.png')
  await dialogs.answer('save', chosen)
  expect(await saving).toContain('登录账号已变化，请在当前账号重新下载')
  expect(existsSync(chosen)).toBe(false)
})

journey(
  'a new version takes the session over, through a second launch and a cloud that stumbles',
  async ({ program }) => {
    const { cloud } = program
    const home = join(realpathSync(program.home), 'updated')
    const { updated, ended, userData } = launchUpdated(home, cloud.origin)

    // The new version takes the single-instance lock before it gets the session.
    await expect.poll(() => readdirSync(userData)).not.toEqual([])
    expect(await launchAgain(home, cloud.origin)).toBe(0)

    const { user, access_token, refresh_token } = cloud.signIn('13800000003')
    const version = await program.call('getAppVersion')
    const stumble = cloud.order({ do: 'answer', path: '/v1/auth/refresh', when: 'before', status: 502 })
    // Expired already, so the program has to refresh at once and runs into the 502.
    const credentials = { user, access_token, refresh_token, expires_at: 0 }
    updated.stdin?.end(JSON.stringify({ version, userData, credentials }))
    expect(JSON.parse(await text(updated.stdio[3] as Readable))).toEqual({ ready: true, version, userId: user.id })
    await stumble.met
    updated.kill()
    // Code 0 without a signal means that the program handled the kill and ended by itself.
    expect(await ended).toEqual([0, null])
  },
)

test('a program that is ended in the middle of its start ends its browser first', async () => {
  const home = mkdtempSync(join(realpathSync(tmpdir()), 'morvia-home-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }))
  // The session is never sent, so the program stays in the waiting part of its start until it is
  // killed.
  const { updated, ended, userData } = launchUpdated(home, 'http://127.0.0.1:9')
  await expect.poll(() => readdirSync(userData)).not.toEqual([])
  updated.kill()
  expect(await ended).toEqual([0, null])
})
