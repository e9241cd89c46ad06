/*
 * Measures the whole program beside plain baselines: an almost empty Chromium page for start and
 * memory, and a simple fetch to disk for downloads. Rounds of the baseline and of the program
 * alternate, so a machine that slows down meanwhile affects both. Those rounds share one temporary
 * folder and one local cloud. The blocking of the page, the downloads and the allow-list follow
 * one at a time, so that they don't disturb each other.
 */
import { spawn } from 'node:child_process'
import { createWriteStream, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { validateRequest } from '#common/cloud/allow-list/index.ts'
import { fileSink, transferResumable } from '#main/media/transfer.ts'
import { createLocalCloud, type LocalCloud } from '#platform/cloud/index.ts'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { dist, samples, startProgram } from '../support/program.ts'
import { mb, median, ms, type Rows } from '../tools/measures.ts'

/**
 * Used for the starts, the poster saves and the downloads. With an odd number of rounds the median
 * is a time that was really measured.
 */
const ROUNDS = 5

/** The time of the page's first contentful paint, comparable with `Date.now()`. */
export const firstPaint = (page: Page) =>
  page.evaluate(async () => {
    // The entry carries the moment of the paint itself, so neither the polling below nor a late
    // call changes the result.
    const entry = () => performance.getEntriesByName('first-contentful-paint')[0]
    while (!entry()) await new Promise(resolve => setTimeout(resolve, 5))
    // startTime counts from the page's own origin: an origin of 1,000,000 and a start of 120 give
    // 1,000,120. Callers subtract a Date.now() taken before the launch.
    return performance.timeOrigin + (entry()?.startTime ?? 0)
  })

/** The memory of a process and its descendants (PSS, which counts shared pages once). Null outside Linux. */
function memoryOf(pid: number): number | null {
  try {
    // Linux lists children under the thread that started them, so the lists of all threads are
    // read. An empty list splits into one empty string, which the filter drops.
    const below = readdirSync(`/proc/${pid}/task`).flatMap(task =>
      readFileSync(`/proc/${pid}/task/${task}/children`, 'utf8').trim().split(' ').filter(Boolean),
    )
    // The kernel reports kilobytes: 2048 kB become 2,097,152 bytes.
    const own = Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1]) * 1024
    // A child that ended since the listing gives null and counts as 0, so it doesn't spoil the
    // sum.
    return below.reduce((sum, child) => sum + (memoryOf(Number(child)) ?? 0), own)
  } catch {
    return null
  }
}

/** How long the test port leaves a start alone: enough even on a slow machine. */
export const UNSEEN_MS = 2000

/** The baseline: the same Chromium with a nearly empty page. */
async function emptyPage(folder: string) {
  // A new profile holds no cache and no port file of an earlier round, so the loop below can't
  // read an old port.
  const profile = mkdtempSync(join(folder, 'profile-'))
  const started = Date.now()
  // With port 0 Chromium picks a free port and writes it to DevToolsActivePort in the profile.
  const flags = ['--headless=new', '--remote-debugging-port=0', `--user-data-dir=${profile}`, '--no-first-run']
  // Chromium refuses to start as root while its sandbox is on.
  const root = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const quiet = ['--disable-background-networking', '--disable-component-update', '--disable-sync']
  const child = spawn(findChromium(), [...flags, ...root, ...quiet, 'data:text/html,<title>x</title><p>x'], {
    stdio: 'ignore',
  })
  // The program is given the same delay through `unseen`, so both starts are left undisturbed for
  // equally long.
  await new Promise(resolve => setTimeout(resolve, UNSEEN_MS))
  let port = ''
  while (!port) {
    await new Promise(resolve => setTimeout(resolve, 10))
    try {
      port = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')[0] ?? ''
    } catch {
      // The file doesn't exist yet.
    }
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = browser.contexts()[0]?.pages()[0]
  if (!page) throw new Error('The browser opened no page')
  const painted = (await firstPaint(page)) - started
  await new Promise(resolve => setTimeout(resolve, 2000))
  const memory = memoryOf(child.pid ?? 0)
  // Listening before the kill makes sure that the exit isn't missed.
  const ended = new Promise(resolve => child.once('exit', resolve))
  child.kill('SIGTERM')
  await ended
  return { painted, memory }
}

/**
 * Takes the same two figures as emptyPage, with the same pause before memory is read, and adds the
 * median time of a bridge call. A new home in each round keeps the data of earlier rounds out of
 * the start. The cloud belongs to the caller, which closes it after the last round.
 */
async function wholeProgram(folder: string, cloud: LocalCloud) {
  const home = mkdtempSync(join(folder, 'home-'))
  const started = Date.now()
  const program = await startProgram({ home, cloud, unseen: UNSEEN_MS })
  const painted = (await firstPaint(program.page)) - started
  // The calls are timed inside the page, one after another, so the way between the test and the
  // page isn't counted.
  const calls = await program.page.evaluate(async () => {
    const times: number[] = []
    for (let call = 0; call < 1000; call++) {
      const start = performance.now()
      await window.dovrelDesktop?.getAppVersion()
      times.push(performance.now() - start)
    }
    return times
  })
  await new Promise(resolve => setTimeout(resolve, 2000))
  const memory = memoryOf(program.pid ?? 0)
  await program.stop()
  return { painted, memory, call: median(calls) }
}

/** How long saving and reading a poster workspace full of pictures blocks the page. */
async function standstill() {
  const program = await startProgram()
  await program.signIn()
  // The function runs in the page and can't see this module's constants, so the number of rounds
  // is handed in.
  const gaps = await program.page.evaluate(async rounds => {
    // 11 characters × 418,000 are about 4.6 million, and ten such pictures make the 46 MB named in
    // the result.
    const picture = `data:image/png;base64,${'iVBORw0KGgo'.repeat(418_000)}`
    const state = { pictures: Array.from({ length: 10 }, (_, index) => ({ index, picture })) }
    // A timer can't fire while the page is blocked, so the longest gap between two ticks shows the
    // longest standstill. Ticks at 0, 5 and 185 ms give 180. An idle page still gives about 5, the
    // timer's own interval.
    async function longestGap(work: () => Promise<unknown> | undefined) {
      let longest = 0
      let last = performance.now()
      const look = () => {
        const now = performance.now()
        longest = Math.max(longest, now - last)
        last = now
      }
      const timer = setInterval(look, 5)
      await work()
      // The work may end right after a block, before the timer has its turn. This last look
      // catches that gap.
      look()
      clearInterval(timer)
      return longest
    }
    const saving: number[] = []
    const reading: number[] = []
    for (let round = 0; round < rounds; round++) {
      saving.push(await longestGap(() => window.dovrelDesktop?.poster({ action: 'save', state })))
      // Loading comes after saving, so that there is a full workspace to read.
      reading.push(await longestGap(() => window.dovrelDesktop?.poster({ action: 'load' })))
    }
    return { saving, reading }
  }, ROUNDS)
  await program.stop()
  return { saving: median(gaps.saving), reading: median(gaps.reading) }
}

/**
 * Fetches the same 400 MiB from a local server by a plain copy and by the program's own transfer,
 * in turns. The speeds returned are in bytes per millisecond, which is why `rows` multiplies them
 * by 1000.
 */
async function downloads(folder: string) {
  const size = 400 * 1024 * 1024
  const piece = Buffer.alloc(1 << 20, 7)
  const server = createServer((_, response) => {
    response.writeHead(200, { 'Content-Length': size })
    // The array repeats one buffer of 1 MiB 400 times, so the server doesn't hold 400 MiB in
    // memory.
    Readable.from(Array(size / piece.length).fill(piece)).pipe(response)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const timed = async (work: (path: string) => Promise<unknown>) => {
    const path = join(folder, 'download')
    const start = performance.now()
    await work(path)
    const speed = size / (performance.now() - start)
    // Deleted after the speed is taken, so the next run starts without a file and the deletion
    // isn't timed.
    rmSync(path)
    return speed
  }
  const plain: number[] = []
  const ours: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    plain.push(
      await timed(async path => {
        const { body } = await fetch(address)
        // The flush makes the plain copy put its data on the disk before the file is closed,
        // instead of leaving it in the system's cache.
        if (body) await pipeline(Readable.fromWeb(body as never), createWriteStream(path, { flush: true }))
      }),
    )
    ours.push(
      await timed(path =>
        transferResumable({ address: () => address, attempts: 1, maxBytes: size, sink: fileSink(path) }),
      ),
    )
  }
  server.close()
  return { plain: median(plain), ours: median(ours) }
}

/**
 * Counts how many requests the allow-list judges per second, going round four different ones for
 * about a second.
 */
function decisions(): number {
  const id = 'a'.repeat(32)
  const requests = [
    { method: 'GET', path: `/v1/jobs/${id}` },
    { method: 'GET', path: '/v1/works?limit=20&status=all&keyword=面包' },
    {
      method: 'POST',
      path: '/v1/jobs',
      idempotencyKey: 'a1b2c3d4e5',
      body: { kind: 'voice', text: '新品上市'.repeat(50) },
    },
    { method: 'PUT', path: '/v1/my-context/categories/ip', body: { values: { name: '小满', background: '面包师' } } },
  ]
  const start = performance.now()
  let count = 0
  for (; performance.now() - start < 1000; count += requests.length)
    for (const request of requests) validateRequest(request)
  // The last pass can end after the second is over, so the real time is the divisor: 400,000
  // decisions in 1.002 s are about 399,202 per second.
  return count / ((performance.now() - start) / 1000)
}

/** The compressed size of the page's initial scripts. */
function firstBundle(): number {
  const read = (path: string) => readFileSync(join(dist, 'ui', path))
  // Only scripts named in index.html count. Those that the program loads later don't appear there.
  // Each is compressed on its own, as a separate file.
  const scripts = String(read('index.html')).match(/assets\/[^"]+\.js/g) ?? []
  return scripts.reduce((sum, script) => sum + gzipSync(read(script)).length, 0)
}

/** The program as a whole: start, memory, bridge, downloads and the allow-list. */
export async function rows(): Promise<Rows> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-bench-'))
  const cloud = await createLocalCloud({ folder: join(folder, 'cloud'), samples })
  const bare: Awaited<ReturnType<typeof emptyPage>>[] = []
  const whole: Awaited<ReturnType<typeof wholeProgram>>[] = []
  for (let round = 0; round < ROUNDS; round++) {
    bare.push(await emptyPage(folder))
    whole.push(await wholeProgram(folder, cloud))
  }
  await cloud.close()
  // In both pairs the program comes first and the empty page second.
  const paint = [median(whole.map(run => run.painted)), median(bare.map(run => run.painted))] as const
  const memory = [median(whole.map(run => run.memory ?? 0)), median(bare.map(run => run.memory ?? 0))] as const
  const still = await standstill()
  const disk = await downloads(folder)
  const rate = decisions()
  rmSync(folder, { recursive: true, force: true })

  // Ratios are the program divided by its baseline: 900 ms beside 750 ms give 1.20. For time and
  // memory less is better. For downloads the figures are speeds, so that aim is a lower limit.
  return {
    'start to first paint': {
      measured: ms(paint[0]),
      beside: `${ms(paint[1])} (empty page)`,
      ratio: (paint[0] / paint[1]).toFixed(2),
      aim: 'at most 1.25',
    },
    'first bundle, compressed': {
      measured: `${(firstBundle() / 1000).toFixed(0)} kB`,
      aim: 'at most 250 kB',
    },
    'memory when idle': {
      measured: mb(memory[0]),
      beside: `${mb(memory[1])} (empty page)`,
      ratio: (memory[0] / memory[1]).toFixed(2),
      aim: 'at most 1.4',
    },
    'a bridge call': { measured: ms(median(whole.map(run => run.call))), aim: 'at most 1 ms' },
    'the page stands still for 46 MB of text': {
      measured: ms(Math.max(still.saving, still.reading)),
      beside: `${ms(still.saving)} on its way out, ${ms(still.reading)} on its way in`,
      aim: 'at most 300 ms',
    },
    'download to disk': {
      measured: `${mb(disk.ours * 1000)}/s`,
      beside: `${mb(disk.plain * 1000)}/s (plain copy)`,
      ratio: (disk.ours / disk.plain).toFixed(2),
      aim: 'at least 0.8',
    },
    'allow-list decisions': { measured: `${Math.round(rate)} /s`, aim: 'at least 100000 /s' },
  }
}
