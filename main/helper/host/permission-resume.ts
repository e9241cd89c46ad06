import { join } from 'node:path'
import type { ApprovalPolicy } from '#common/agent/events.ts'
import { isHash, isRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import type { AgentRuntime, HostContext, Session } from '#platform/agent/contract.ts'
import { refuseLater, storedFile, tellStoredDamage } from '#platform/node/stored-file.ts'
import { sha256 } from '../../sha256.ts'

const FILE = 'morvia-auto-review-resume.json'
const MOST_BYTES = 1_048_576
const permissionEvents = ['permission/preset', 'sandbox/mode', 'approval/policy']

type Parked = { id: string; guard: string; approval: ApprovalPolicy }

const isPolicy = (value: unknown): value is ApprovalPolicy => value === 'ask' || value === 'never'
const isParked = (row: unknown): row is Parked =>
  isRecord(row) && typeof row.id === 'string' && row.id.length <= 256 && isHash(row.guard) && isPolicy(row.approval)

/** A hash of the session's permission events, to detect changes. */
const fingerprint = (session: Session) =>
  sha256(JSON.stringify(session.snapshotEvents().filter(({ type }) => permissionEvents.includes(type))))

function parse(text: string): Parked[] {
  const file: unknown = JSON.parse(text)
  if (isRecord(file)) refuseLater(file.revision, 1)
  if (!isRecord(file) || file.revision !== 1 || !Array.isArray(file.rows) || !file.rows.every(isParked))
    throw new Error('Invalid Auto review resume state')
  return file.rows
}

/**
 * Restores a conversation's automatic review after a restart. At shutdown the conversation gets a narrower permission;
 * the automatic review comes back only if its permissions weren't changed meanwhile.
 */
export async function installPermissionResume(
  ctx: HostContext,
  home: string,
  setApprovalPolicy: AgentRuntime['setApprovalPolicy'],
) {
  const file = storedFile(join(home, FILE), {
    name: '对话的自动处理权限',
    parse,
    most: MOST_BYTES,
    anew: '相关对话会先问你，可以重新选择自动处理',
  })
  // Not fatal: the conversations only stay at the narrower permission.
  const stored = await file.read().catch(error => {
    tellStoredDamage(messageOf(error))
    return undefined
  })
  const parked = new Map((stored ?? []).map(row => [row.id, row]))
  const presets = ctx.use('permissionPresets')

  function resume(session: Session) {
    const row = parked.get(session.id)
    parked.delete(session.id)
    const untouched =
      row &&
      presets.names.includes('auto') &&
      presets.current(session) === 'workspace-write' &&
      fingerprint(session) === row.guard
    if (!untouched) return
    presets.set(session, 'auto')
    if (row.approval === 'never') setApprovalPolicy(session, 'never')
  }
  ctx.on('session/created', resume)
  for (const session of ctx.use('sessions').list()) resume(session)

  return {
    async park(): Promise<void> {
      for (const session of ctx.use('sessions').list()) {
        parked.delete(session.id)
        const events = session.snapshotEvents()
        const preset = events.findLast(event => event.type === 'permission/preset')
        // Without one of its own, a conversation has the permission that is set for new ones.
        if (preset?.data.preset !== 'auto') continue
        const chosen = events.findLast(event => event.type === 'approval/policy')
        presets.set(session, 'workspace-write')
        const approval = chosen?.data.policy
        if (!isPolicy(approval)) throw new Error('Auto review approval contract changed')
        parked.set(session.id, { id: session.id, guard: fingerprint(session), approval })
      }
      // An unreadable file is never overwritten.
      if (stored !== undefined) await file.write(JSON.stringify({ revision: 1, rows: [...parked.values()] }))
    },
  }
}

export type PermissionResume = Awaited<ReturnType<typeof installPermissionResume>>
