/*
 * Measures the helper as seen from a phone: how long its page takes to show a conversation, and
 * how much the main process grows while it sends a large file. The program reaches the local cloud
 * through a small proxy, while the simulated phone talks to the cloud directly. The proxy runs at
 * full speed for the page and is slowed down only before the file is sent.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Transform } from 'node:stream'
import { type BrowserContext, chromium } from 'playwright-core'
import { HELPER_PATH } from '#common/phone/calls.ts'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { createPhoneClient, type PhoneClient } from '#platform/cloud/phone/client.ts'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { openHelper } from '../helper/moves.ts'
import { isOnline } from '../phone/phone.ts'
import { type RunningProgram, samples, startProgram } from '../support/program.ts'
import { mb, median, ms, type Rows } from '../tools/measures.ts'

const ROUNDS = 7
/**
 * At the slow line's 6,000,000 bytes per second, the file takes about ten seconds.
 */
const FILE_BYTES = 60_000_000
const SLOW_BYTES_PER_SECOND = 6_000_000
const number = '13800000001'
const task = '写一条朋友圈'

/** A proxy to the cloud whose upload can be slowed down. */
async function lineTo(origin: string) {
  // Shared by all connections and read for each part, so slowing down also affects connections
  // that are already open.
  let slow = false
  const server = createServer(near => {
    const far = connect(Number(new URL(origin).port), '127.0.0.1')
    const narrow = new Transform({
      transform(part: Buffer, _, done) {
        // Holds a part back for as long as the line would need, about 11 ms for 65,536 bytes. The
        // next part waits until done is called, so the sender feels the pressure.
        if (slow) setTimeout(done, (part.length / SLOW_BYTES_PER_SECOND) * 1000, null, part)
        else done(null, part)
      },
    })
    // Only the way from the program to the cloud passes the transform; answers flow back
    // unhindered.
    near.pipe(narrow).pipe(far).pipe(near)
    // When one side ends or fails, the other is torn down as well. Without the error listeners a
    // reset connection would end the whole benchmark.
    near.on('error', () => far.destroy()).on('close', () => far.destroy())
    far.on('error', () => near.destroy()).on('close', () => near.destroy())
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    slowDown() {
      slow = true
    },
    close: () => server.close(),
  }
}

/** The time until the conversation is shown, alternately on this computer and on the phone. */
async function opening(program: RunningProgram, origin: string, query: string) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const { page } = await openHelper(program)
  const cookies = await program.page.context().cookies(page.url())
  const here = cookies.map(({ name, value, domain, path }) => ({ name, value, domain, path }))
  // Signs the phone in by requests alone. The code has to be asked for first, as that yields the
  // challenge and sends the message the code is read from.
  const visit = await browser.newContext()
  const post = (path: string, data: object) => visit.request.post(`${origin}/~phone/${path}`, { data })
  const { challenge_id } = await (await post('code', { phone: number })).json()
  await post('sign-in', { phone: number, challenge_id, code: program.codeOf(number) })
  const phone = await visit.cookies()

  async function timed(cookies: Parameters<BrowserContext['addCookies']>[0], address: string) {
    // A new context for every visit, given nothing but the cookies, so no cache from an earlier
    // round helps.
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
    await context.addCookies(cookies)
    const tab = await context.newPage()
    const began = performance.now()
    // Returns as soon as the navigation is committed; the wait for the task's text decides when
    // the time ends.
    await tab.goto(address + query, { waitUntil: 'commit' })
    await tab.locator('.talk-items').getByText(task).first().waitFor()
    const took = performance.now() - began
    await context.close()
    return took
  }
  const direct: number[] = []
  const relayed: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    direct.push(await timed(here, new URL('/', page.url()).href))
    relayed.push(await timed(phone, origin + HELPER_PATH))
  }
  await browser.close()
  return { direct: median(direct), relayed: median(relayed) }
}

/** The growth of the main process's memory while it sends a large file over a slow line. */
async function sending({ serve }: PhoneClient, folder: string, token: string, origin: string, pid: number) {
  const added = (await serve('workspace/add', { path: folder })) as { workspaceId: string }
  await serve('session/create', { sessionId: 'bench-files', ...added })
  writeFileSync(join(folder, 'film.mp4'), Buffer.alloc(FILE_BYTES, 7))

  // Reads the resident memory from Linux's /proc, which states it in kB: 204,800 there becomes
  // 209,715,200 bytes.
  const memory = () => Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) * 1024
  const before = memory()
  let most = before
  // Samples every 50 ms, so a shorter peak can be missed.
  const watch = setInterval(() => {
    most = Math.max(most, memory())
  }, 50)
  const response = await fetch(`${origin}${HELPER_PATH}files/bench-files/film.mp4`, {
    headers: { Authorization: `Bearer ${token}` },
  })
  const { byteLength } = await response.arrayBuffer()
  clearInterval(watch)
  // A short or failed answer would make the growth look small, so it stops the benchmark instead.
  if (byteLength !== FILE_BYTES) throw new Error(`The phone got ${byteLength} bytes and status ${response.status}`)
  return most - before
}

/** The helper's page on the phone, and sending a large file there. */
export async function rows(): Promise<Rows> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-phone-'))
  const codes = new Map<string, string>()
  const cloud = await createLocalCloud({ folder, samples, onSms: (to, code) => codes.set(to, code) })
  const line = await lineTo(cloud.origin)
  const program = await startProgram({ cloud, codes, env: { DOVREL_API_ORIGIN: line.origin } })
  await program.signIn(number)
  await isOnline(program)

  const token = cloud.signIn(number).access_token
  const phone = createPhoneClient({ origin: cloud.origin, token })
  // The conversation starts with the text that the timed visits look for.
  const { sessionId } = await phone.launch({ key: 'bench-0001', persona: 'helper', text: task })
  const { direct, relayed } = await opening(program, cloud.origin, `?morvia_session=${sessionId}`)
  // Has to follow the opening, whose relayed visits would otherwise be slowed as well.
  line.slowDown()
  const growth = await sending(phone, mkdtempSync(join(folder, 'files-')), token, cloud.origin, program.pid ?? 0)
  await program.stop()
  line.close()
  await cloud.close()
  rmSync(folder, { recursive: true, force: true })

  return {
    'the helper’s page on the phone until its conversation shows': {
      measured: ms(relayed),
      beside: `${ms(direct)} (the same page on this computer)`,
      ratio: (relayed / direct).toFixed(2),
      aim: 'at most 1.5',
    },
    'growth of the main process while a large file leaves over a slow line': {
      measured: mb(growth),
      beside: `${mb(FILE_BYTES)} (the file)`,
      ratio: (growth / FILE_BYTES).toFixed(2),
      aim: 'at most 0.5',
    },
  }
}
