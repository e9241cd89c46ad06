/*
 * Starts the helper's host as a child process and plays the main process towards it, over one home
 * folder that the tests share. Each run collects what the host reports until it exits, and a
 * callback answers the messages. The tests depend on their order: later ones start from the
 * session and files left by earlier ones, and the last breaks the profile.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { type ChildMessage, type MainMessage, startupPhases } from '#common/agent/channel.ts'
import { signIn } from '#platform/agent/testing/caller.ts'
import { dist } from '../support/program.ts'
import { forkHost } from './host-child.ts'

const home = mkdtempSync(join(tmpdir(), 'morvia-boot-'))
mkdirSync(join(home, 'workspace'))
afterAll(() => rmSync(home, { recursive: true, force: true }))

/** Runs the host until it exits; `hear` plays the main process. */
async function run(hear: (message: ChildMessage, send: (message: MainMessage) => void) => unknown) {
  const child = forkHost(home, resolve(dist, 'harness-host/privacy.patch.yml'))
  const heard: string[] = []
  child.on('message', (message: ChildMessage) => {
    // Progress is noted by its phase and other messages by their kind, so one list shows the whole
    // order of a start.
    heard.push(message.kind === 'progress' ? message.phase : message.kind)
    void hear(message, answer => void child.send(answer))
  })
  // Nothing here ends the host by itself: unless it exits on its own, `hear` has to send a
  // shutdown or the run never resolves.
  const code = await new Promise(ended => child.once('exit', ended))
  return { heard, code }
}

test('a host reports every step, knows whether it has a key, and brings automatic review back', async () => {
  const sessionId = `session-${crypto.randomUUID()}`
  const configured: unknown[] = []
  const first = await run(async (message, send) => {
    if (message.kind === 'credential-response') configured.push(message.configured)
    // Shuts down only after the second answer, so that both states of the key are recorded.
    if (message.kind === 'credential-response' && configured.length === 2) send({ kind: 'shutdown' })
    if (message.kind !== 'ready') return
    const { call } = await signIn(message.url)
    await call('session/create', { sessionId, workspaceId: 'default' })
    await call('session/permission', { sessionId, preset: 'auto' })
    send({ kind: 'credential', requestId: 1 })
    // Asked before and after this change of billing, the host answers true and then false, as no
    // key of the user's own was given.
    await call('settings/update', { ns: 'llm-deepseek', value: { billingMode: '自配 API key' } })
    send({ kind: 'credential', requestId: 2 })
  })
  expect(first).toEqual({
    heard: [...startupPhases, 'platform-session', 'ready', 'credential-response', 'credential-response'],
    code: 0,
  })
  expect(configured).toEqual([true, false])

  let permission: unknown
  // A new process over the same home: the permission it reports can only come from what the first
  // run stored.
  await run(async (message, send) => {
    if (message.kind !== 'ready') return
    permission = await (await signIn(message.url)).call('session/permission', { sessionId })
    send({ kind: 'shutdown' })
  })
  expect(permission).toEqual({ preset: 'auto', policy: 'ask' })
})

test('over a damaged file the host starts all the same, and tells the main process', async () => {
  // A lone brace is not valid JSON, so reading this file has to fail.
  writeFileSync(join(home, 'morvia-auto-review-resume.json'), '{')
  const { heard, code } = await run(({ kind }, send) => kind === 'ready' && send({ kind: 'shutdown' }))
  expect([heard.filter(kind => kind === 'damage').length, heard.includes('ready'), code]).toEqual([1, true, 0])
})

test('a host that is stopped in mid-start leaves nothing running; one that fails says so and no more', async () => {
  const stopped = await run((message, send) => {
    // Sent during one of the start's phases, before the host is ready; it must still exit with
    // code 0.
    if (message.kind === 'progress' && message.phase === 'brand') send({ kind: 'shutdown' })
  })
  expect(stopped.code).toBe(0)
  expect(stopped.heard).not.toContain('ready')

  const profile = join(home, 'profiles/morvia/profile.json')
  rmSync(profile)
  // Simulates a locked file.
  mkdirSync(profile)
  // Sends no shutdown, so the exit with code 1 is the host's own.
  const failed = await run(() => {})
  expect([failed.heard.at(-1), failed.code]).toEqual(['fatal', 1])
})
