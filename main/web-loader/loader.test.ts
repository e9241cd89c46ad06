/*
 * Takes the web loader through whole lives of a program: a window's start, a check of the feed,
 * the trial of a release and the next start. Tests publish release 2, choose how a page behaves,
 * and move the clock by hand to reach time limits. After `restart` the loader must be read from
 * `program` again, while `trial` stays the same object.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type Behaviour, draws, drawsUnseen, setUp, staysBlank } from './fixture.ts'

const folder = 'morvia-app://ui/r/builtin/'
/**
 * Turns a rejection into its message, and handles it from the start, so that work failing while
 * the test still moves the clock is not reported as unhandled.
 */
const outcome = (work: Promise<unknown>) =>
  work.then(
    () => 'runs',
    (error: Error) => error.message,
  )

test('the window runs once its page has handed the handshake back, and is trusted until it closes', async () => {
  const { loader, windowThat, ask } = await setUp()
  const window = windowThat(draws)
  expect(await outcome(loader.load(window))).toBe('runs')
  expect(await outcome(loader.load(windowThat(draws)))).toBe('RESOURCE_WINDOW_IN_USE')
  // Only the fragment is dropped before the comparison, so the route `#/works` stays trusted,
  // while a query or another file of the folder does not.
  const addresses = ['index.html#/works', 'index.html?x', 'other.html'].map(path => folder + path)
  expect(addresses.map(loader.isTrusted)).toEqual([true, false, false])

  window.destroy()
  expect(addresses.some(loader.isTrusted)).toBe(false)
  expect((await ask(`${folder}index.html`))?.status).toBe(503)
  expect(await outcome(loader.load(windowThat(draws)))).toBe('runs')
})

test('a page with another handshake never counts as running', async () => {
  const { loader, windowThat } = await setUp()
  // `ready` throws before it reports success to the pending start, so a single differing field
  // leaves the window waiting for its time limit.
  const wrong = vi.fn<Behaviour>(() =>
    expect(() => loader.ready({ ...loader.info(), data: 5 })).toThrow('RESOURCE_HANDSHAKE_FAILED'),
  )
  const loaded = outcome(loader.load(windowThat(wrong)))
  await vi.waitFor(() => expect(wrong).toHaveBeenCalled())
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await loaded).toBe('RESOURCE_START_TIMEOUT')
})

test('a new release is tried unseen and runs from the next start on', async () => {
  const program = await setUp()
  const { loader, publish, windowThat } = program
  await loader.load(windowThat(draws))
  publish(2, { 'index.html': 'two' })
  expect(await loader.check()).toMatchObject({ status: 'ready', revision: 'r2' })
  // `info` tells what the window shows, `status` what the store has chosen for the next start; the
  // two differ until the restart.
  expect([loader.info()?.revision, (await loader.status()).active]).toEqual(['builtin', 'r2'])
  expect(await loader.check()).toEqual({ status: 'current' })
  program.restart()
  await program.loader.load(windowThat(draws))
  expect(program.loader.info()?.revision).toBe('r2')

  // A return to the built-in interface takes effect at the next start.
  await program.loader.queueRestore()
  expect(program.loader.info()?.revision).toBe('r2')
  program.restart()
  await program.loader.load(windowThat(draws))
  expect(program.loader.info()?.revision).toBe('builtin')
})

type Program = Awaited<ReturnType<typeof setUp>>

test.each<[string, (program: Program) => Behaviour]>([
  ['RESOURCE_TRIAL_TIMEOUT', () => () => void vi.advanceTimersByTimeAsync(15_000)],
  [
    'RESOURCE_TRIAL_CRASH',
    () =>
      (_, { crash }) =>
        crash(),
  ],
  [
    'RESOURCE_CHANGED',
    ({ epoch, ask }) =>
      async () => {
        // The file changes after the release was stored, so its hash no longer matches when it is
        // requested through the trial's partition.
        await writeFile(join(epoch, 'revisions/r2/index.html'), 'bad')
        await ask('morvia-app://ui/r/r2/index.html', { partition: 'morvia-web-probe' })
      },
  ],
])('a release that fails its trial with %s is never taken again', async (code, page) => {
  const program = await setUp()
  const { loader, publish } = program
  publish(2, { 'index.html': 'two' })
  program.trial.page = page(program)
  await expect(loader.check()).rejects.toThrow(code)
  // This page would pass, so `current` with r2 still in quarantine shows that no second trial took
  // place.
  program.trial.page = drawsUnseen
  expect(await loader.check()).toEqual({ status: 'current' })
  expect(await loader.status()).toMatchObject({ active: 'builtin', pending: null, quarantined: ['r2'] })
})

test('a page on trial finds a program in which nobody has signed in, and reaches nothing else', async () => {
  const program = await setUp()
  const { loader, publish } = program
  publish(2, { 'index.html': 'two' })
  program.trial.page = (_, shown) => {
    const { page, url } = shown
    // Page and address are those of the trial; coming from a subframe is enough to refuse the
    // call.
    expect(loader.isProbe({ page, mainFrame: false, url })).toBe(false)
    expect(loader.probeRequest('dovrel:auth-session', undefined)).toMatchObject({ user: null })
    expect(() => loader.probeRequest('dovrel:auth-login', {})).toThrow('RESOURCE_PROBE_DENIED')
    drawsUnseen(loader, shown)
  }
  expect(await loader.check()).toMatchObject({ status: 'ready' })
})

test('a trial gives way to an update of the program and to its end, and is repeated later', async () => {
  const program = await setUp()
  const { loader, publish, windowThat, trial } = program
  publish(2, { 'index.html': 'two' })
  const underWay = vi.fn(staysBlank)
  trial.page = underWay
  const checked = outcome(loader.check())
  await vi.waitFor(() => expect(underWay).toHaveBeenCalledTimes(1))
  // Cancels the trial and waits for the check to end. A cancelled trial is no verdict: the release
  // is deferred, not rejected, so the last check below can still confirm it.
  await loader.lockForShell()
  expect(await checked).toBe('RESOURCE_TRIAL_CANCELLED')
  expect(await outcome(loader.check())).toBe('SHELL_UPDATE_IN_PROGRESS')
  expect(await outcome(loader.load(windowThat(draws)))).toBe('SHELL_UPDATE_IN_PROGRESS')

  loader.unlock()
  // Now the trial's window is still opening, and closing must not wait for it.
  const opens = vi.fn(() => new Promise<void>(() => {}))
  trial.opens = opens
  const again = outcome(loader.check())
  await vi.waitFor(() => expect(opens).toHaveBeenCalled())
  await loader.close()
  expect(await again).toBe('RESOURCE_TRIAL_CANCELLED')
  program.restart()
  Object.assign(trial, { page: drawsUnseen, opens: async () => {} })
  // The feed has no news, yet `check` still runs the trial of the release left pending, so
  // `current` goes together with r2 becoming active.
  expect(await program.loader.check()).toEqual({ status: 'current' })
  expect((await program.loader.status()).active).toBe('r2')
})

test('a full disk at the end of a trial does not ban the release', async () => {
  const { loader, publish, trial } = await setUp()
  publish(2, { 'index.html': 'two' })
  // Only `confirm` fails here. The `defer` that follows gets through, so r2 is not rejected and
  // the second check can try it again.
  trial.before = async operation => {
    if (operation === 'confirm') throw new Error('RESOURCE_OPERATION_FAILED')
  }
  expect(await outcome(loader.check())).toBe('RESOURCE_OPERATION_FAILED')
  trial.before = async () => {}
  await loader.check()
  expect((await loader.status()).active).toBe('r2')
})

test('the way back to the built-in interface waits for no download', async () => {
  const { loader, publish, trial } = await setUp()
  publish(2, { 'index.html': 'two' })
  await loader.check()
  // With a download that never ends, `queueRestore` never finishes either, since it waits for the
  // running check between its two `restoreBuiltin` calls. Awaiting it would hang; the first call
  // alone has to make the built-in interface active.
  trial.before = operation => (operation === 'check' ? new Promise(() => {}) : Promise.resolve())
  void loader.check()
  void loader.queueRestore()
  await vi.waitFor(async () => expect((await loader.status()).active).toBe('builtin'))
})

test('a start does not wait for a page whose scripts are damaged', async () => {
  const program = await setUp()
  program.publish(2, { 'index.html': 'two', 'a.js': 'start()' })
  await program.loader.check()
  program.restart()
  await writeFile(join(program.epoch, 'revisions/r2/a.js'), 'steal()')
  const ask = () => program.ask('morvia-app://ui/r/r2/a.js')
  // On r2 the page only requests the damaged script and never draws. The 503 fails the pending
  // start at once, and the loader loads the built-in interface into the same window. The test
  // never moves the clock, so the time limit can't be what ends the wait.
  const page: Behaviour = (loader, shown) => {
    if (loader.info()?.revision === 'builtin') draws(loader, shown)
    else void ask()
  }
  await program.loader.load(program.windowThat(page))
  expect(program.loader.info()?.revision).toBe('builtin')
})

test('where the interface does not start or is damaged, the user gets one that works', async () => {
  const program = await setUp()
  program.publish(2, { 'index.html': 'two', 'a.js': 'start()' })
  await program.loader.check()

  program.restart()
  const { loader } = program
  const page = vi.fn<Behaviour>(() => loader.info()?.revision === 'builtin' && draws(loader, {} as never))
  const loaded = loader.load(program.windowThat(page))
  await vi.waitFor(() => expect(page).toHaveBeenCalled())
  await vi.advanceTimersByTimeAsync(15_000)
  await loaded
  // Running out of time gives up r2 for this run without rejecting it, so it stays active in the
  // store and is tried again at the next start.
  expect([loader.info()?.revision, (await loader.status()).active]).toEqual(['builtin', 'r2'])

  program.restart()
  await program.loader.load(program.windowThat(draws))
  await writeFile(join(program.epoch, 'revisions/r2/a.js'), 'steal()')
  expect((await program.ask('morvia-app://ui/r/r2/a.js'))?.status).toBe(503)
  program.restart()
  await program.loader.load(program.windowThat(draws))
  expect(program.loader.info()?.revision).toBe('builtin')
})
