/*
 * Tests that automatic review is withdrawn when the host parks and restored at the next boot. Each
 * test plays host lifetimes by calling `boot` and `park` over the same temporary folder, so only
 * the resume file and the fake sessions' events carry over. The sessions keep an append-only event
 * list, and the current preset or policy is whatever the last matching event says.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { ApprovalPolicy, PermissionPreset } from '#common/agent/events.ts'
import type { HostEvents, HostServices, Session } from '#platform/agent/contract.ts'
import { installPermissionResume } from './permission-resume.ts'

let home = ''
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'resume-'))
})
afterEach(() => rmSync(home, { recursive: true }))
const file = () => join(home, 'morvia-auto-review-resume.json')

/** A fake session that records its permission events like the runtime's. */
function session(id: string, preset: PermissionPreset, policy: ApprovalPolicy = 'ask') {
  // Starts with one preset and one policy event, so both lookups find a value from the beginning.
  const events: { type: string; data: object }[] = []
  const add = (type: string, data: object) => void events.push({ type, data })
  add('permission/preset', { preset })
  add('approval/policy', { policy })
  return { id, add, snapshotEvents: () => [...events] } as unknown as Session & { add: typeof add }
}
const presetOf = (one: Session) =>
  one.snapshotEvents().findLast(event => event.type === 'permission/preset')?.data.preset
const policyOf = (one: Session) => one.snapshotEvents().findLast(event => event.type === 'approval/policy')?.data.policy

async function boot(sessions: Session[]) {
  const ctx = Context.root<HostServices, HostEvents>()
  const names: PermissionPreset[] = ['workspace-write', 'auto']
  const add = (one: Session, type: string, data: object) => (one as ReturnType<typeof session>).add(type, data)
  ctx.provide('sessions', () => ({ list: () => sessions }))
  ctx.provide('permissionPresets', () => ({
    names,
    current: one => presetOf(one) ?? 'read-only',
    set: (one, preset) => add(one, 'permission/preset', { preset }),
    isListed: () => true,
    policy: one => policyOf(one) ?? 'ask',
  }))
  // Policy changes made by the code under test become events too, just like those a test adds by
  // hand.
  const resume = await installPermissionResume(ctx, home, (one, policy) => add(one, 'approval/policy', { policy }))
  // Calls the handlers directly, as if the conversation were opened only after the boot.
  const load = (one: Session) => {
    for (const handler of ctx.handlers('session/created')) handler(one)
  }
  return { ...resume, load }
}

test('automatic review comes back after a restart, but only where nobody has changed the permissions', async () => {
  const [kept, touched, other] = [
    session('kept', 'auto', 'never'),
    session('touched', 'auto'),
    session('other', 'read-only'),
  ]
  // Parking lowers both `auto` sessions to `workspace-write` and leaves the `read-only` one alone.
  await (await boot([kept, touched, other])).park()
  expect([kept, touched, other].map(presetOf)).toEqual(['workspace-write', 'workspace-write', 'read-only'])
  expect(statSync(file()).mode & 0o777).toBe(0o600)

  ;(touched as ReturnType<typeof session>).add('approval/policy', { policy: 'ask' })
  // `kept` is listed during the installation and `touched` is loaded afterwards, so both ways of
  // resuming are covered. The added event repeats the policy `touched` began with, yet it counts
  // as a change and blocks the resume.
  const { load, park } = await boot([kept])
  load(touched)
  expect([kept, touched].map(presetOf)).toEqual(['auto', 'workspace-write'])
  expect(policyOf(kept)).toBe('never')
  // Used once: the next shutdown starts from the sessions' current state.
  ;(kept as ReturnType<typeof session>).add('permission/preset', { preset: 'read-only' })
  // By now `kept` is `read-only` and `touched` is `workspace-write`, so there is no automatic
  // review left to store.
  await park()
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual({ revision: 1, rows: [] })
})

test('a conversation that was not opened in between keeps its place in the file', async () => {
  const away = session('away', 'auto')
  await (await boot([away])).park()
  // This lifetime never sees the conversation, so its park must carry the stored row over for the
  // third boot.
  await (await boot([])).park()
  await boot([away])
  expect(presetOf(away)).toBe('auto')
})

// The first text is valid JSON of 24 characters plus 1,048,553 spaces, 1,048,577 in all: one byte
// over 1 MiB, so its size alone makes it damaged. The second is small and parses, so the fault
// must lie in its row.
test.each([
  `{"revision":1,"rows":[]}${' '.repeat(1_048_576 - 23)}`,
  '{"revision":1,"rows":[{"id":"a","guard":"b","approval":"ask"}]}',
])('a damaged file is set aside, and the boot goes on', async text => {
  writeFileSync(file(), text)
  await (await boot([session('kept', 'auto')])).park()
  expect(readFileSync(`${file()}.damaged`, 'utf8')).toBe(text)
  expect(JSON.parse(readFileSync(file(), 'utf8'))).toMatchObject({ rows: [{ id: 'kept' }] })
})

test('a file of a later version keeps nobody from booting, and stays as it is', async () => {
  writeFileSync(file(), '{"revision":2,"rows":[]}')
  const kept = session('kept', 'auto')
  await (await boot([kept])).park()
  // The preset is still lowered at shutdown, although the file of revision 2 takes no row for it.
  expect([presetOf(kept), readFileSync(file(), 'utf8')]).toEqual(['workspace-write', '{"revision":2,"rows":[]}'])
})
