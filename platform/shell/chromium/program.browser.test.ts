/*
 * Builds a small program once, then runs it as real processes to check how it starts, meets a
 * second launch, is driven from outside and dies. run starts a child in a home folder and collects
 * the JSON lines it prints, and the tests wait for these words before they send a signal. Each
 * test has a home of its own, so programs of different tests do not meet, but they share one
 * temporary folder.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readlinkSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { connectToShell, playwrightAddress } from './testing.ts'

const folder = mkdtempSync(join(tmpdir(), 'shell-program-'))
const temp = join(folder, 'temp')
const children: ChildProcess[] = []

/** Built like the product, and minified as well, which the functions that are injected into pages must survive. */
beforeAll(async () => {
  mkdirSync(temp)
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, 'fixture-program.ts'),
      outDir: folder,
      minify: true,
      target: 'node20',
      rollupOptions: { output: { entryFileNames: 'program.js' } },
    },
  })
})
afterAll(() => {
  for (const child of children) child.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * The ended promise is made together with the child, so an exit that comes before a test awaits it
 * is not missed.
 */
function run(home: string, ...args: string[]) {
  const child = spawn(process.execPath, [join(folder, 'program.js'), join(folder, home), ...args], {
    env: { ...process.env, TMPDIR: temp },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  children.push(child)
  const words: [string, unknown][] = []
  let errors = ''
  createInterface(child.stdout).on('line', line => words.push(JSON.parse(line)))
  child.stderr.on('data', data => {
    errors += data
  })
  return {
    child,
    words,
    errors: () => errors,
    // This polls the whole history, so a word printed before the call counts too.
    said: (word: string) => expect.poll(() => words.map(([said]) => said)).toContain(word),
    ended: new Promise<number | null>(resolve => child.once('exit', resolve)),
  }
}

test('what a page stores is there in the next run, and a run leaves nothing behind', async () => {
  const first = run('a', 'write', '草稿')
  expect(await first.ended).toBe(0)
  // The null beside ready is what the page found stored, which is nothing in a first run.
  expect(first.words).toEqual([
    ['ready', null],
    ['quit', null],
  ])
  // The mask keeps the permission bits; 0600 lets the owner alone read and write the secret.
  expect(statSync(join(folder, 'a/data/shell-origin')).mode & 0o777).toBe(0o600)

  const second = run('a')
  await second.said('ready')
  expect(second.words[0]).toEqual(['ready', '草稿'])
  const third = run('a')
  // The second run still holds the home, so this launch ends with code 0 and the running program
  // reports it.
  expect(await third.ended).toBe(0)
  expect(third.words).toEqual([['refused', null]])
  await second.said('second')
  second.child.kill('SIGTERM')
  expect(await second.ended).toBe(3)
  expect(readdirSync(temp)).toEqual([])
})

test('a launch that meets an ending program waits for its end, then runs itself', async () => {
  const first = run('d', 'linger')
  await first.said('quit')
  const second = run('d')
  // The first program has already said quit but still notices the launch; the second may say ready
  // only after the first has ended.
  await first.said('second')
  first.child.kill('SIGTERM')
  expect(await first.ended).toBe(3)
  await second.said('ready')
  second.child.kill('SIGTERM')
  expect(await second.ended).toBe(3)
})

test('a program that runs for tests is open to Playwright and to its socket', async () => {
  const program = run('b')
  const user = await connectToShell(join(folder, 'b'))
  const browser = await chromium.connectOverCDP(await playwrightAddress(join(folder, 'b/data')), { isLocal: true })
  await program.said('ready')
  const pages = browser.contexts().flatMap(context => context.pages())
  expect(await Promise.all(pages.map(page => page.title()))).toEqual(['工作台'])
  await browser.close()
  expect(await user.log()).toEqual([])
  program.child.kill('SIGTERM')
  expect(await program.ended).toBe(3)
})

test('a program that was killed starts again at once', async () => {
  const killed = run('e')
  await killed.said('ready')
  // SIGKILL gives the program no chance to tidy up, so the next run meets whatever it left in its
  // home.
  killed.child.kill('SIGKILL')
  await killed.ended
  const program = run('e')
  await program.said('ready')
  program.child.kill('SIGTERM')
  expect(await program.ended).toBe(3)
})

test('when the browser dies the program saves its work and ends with a clear line', async () => {
  const program = run('c')
  await program.said('ready')
  // Chromium's lock is a symbolic link to a host name and a process id: my-host-4242 gives 4242.
  // Taking the last part allows for hyphens in the host name.
  const browser = Number(readlinkSync(join(folder, 'c/data/chromium/SingletonLock')).split('-').at(-1))
  process.kill(browser, 'SIGKILL')
  expect(await program.ended).toBe(1)
  // The last word is still quit, so the program's own ending ran without the browser.
  expect(program.words.at(-1)).toEqual(['quit', null])
  expect(program.errors()).toContain('浏览器意外退出')
  expect(readdirSync(temp)).toEqual([])
})
