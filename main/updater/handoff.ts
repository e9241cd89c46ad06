import { closeSync, writeSync } from 'node:fs'
import type { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { isRecord } from '#common/checks.ts'
import { codeOf, statusOf } from '#common/failure.ts'
import { pause, within } from '#common/waiting.ts'
import type { UpdateCredentials } from '../account/credentials.ts'
import type { AccountSession } from '../account/session.ts'

/** Marks a launch after an update: the hand-over is read from the standard input. */
export const updateSessionFlag = '--morvia-update-session'
/** Followed by the user-data folder of the replaced version. */
export const updateDataFlag = '--morvia-update-data-root'
/** The size limit for a hand-over and its receipt, in bytes. */
export const MOST_HANDOFF = 65_536
export const RECEIPT_DESCRIPTOR = 3
const RESTORE_MS = 30_000
const RESTORE_PAUSE_MS = 2_000

export type UpdateHandoff = { version: string; userData: string; credentials?: UpdateCredentials | null }

/** Reads what the previous version hands to the new one; null in an ordinary launch. */
export async function receiveHandoff(
  version: string,
  { argv, input }: { argv: readonly string[]; input: Readable },
): Promise<UpdateHandoff | null> {
  if (!argv.includes(updateSessionFlag)) return null
  const parts: Buffer[] = []
  const read = async () => {
    let size = 0
    // Unlike an iteration, which may join them, these events bring the received parts themselves, to be zeroed later.
    input.on('data', (part: Buffer) => {
      parts.push(part)
      size += part.length
      if (size > MOST_HANDOFF) input.destroy(invalid())
    })
    await finished(input)
    const whole = Buffer.concat(parts)
    try {
      return parseHandoff(whole.toString('utf8'), version)
    } finally {
      whole.fill(0)
    }
  }
  try {
    return await within(20_000, read(), () => new Error('更新登录恢复超时'))
  } finally {
    for (const part of parts) part.fill(0)
  }
}

const invalid = () => new Error('更新会话无效')

function parseHandoff(text: string, version: string): UpdateHandoff {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    throw invalid()
  }
  if (!isRecord(value) || value.version !== version || typeof value.userData !== 'string' || !value.userData)
    throw invalid()
  const { credentials } = value
  if (credentials !== undefined && credentials !== null && !isHandedOver(credentials)) throw invalid()
  return value as UpdateHandoff
}

function isHandedOver(value: unknown): value is UpdateCredentials {
  return (
    isRecord(value) &&
    typeof value.refresh_token === 'string' &&
    typeof value.access_token === 'string' &&
    Number.isFinite(value.expires_at) &&
    isRecord(value.user) &&
    typeof value.user.id === 'string'
  )
}

/** Answers that say nothing about the session: no connection, a gateway's page, or an overloaded cloud. */
function isPassing(error: unknown): boolean {
  const [code, status] = [codeOf(error), statusOf(error)]
  if (code !== 'AUTH_REQUEST_FAILED') return code === 'AUTH_UNAVAILABLE' || code === 'AUTH_INVALID_RESPONSE'
  return status >= 500 || status === 404 || status === 429
}

/**
 * Confirms the handed-over session with the cloud. A failure rolls the update back, so temporary network failures are
 * retried.
 */
export async function restoreAfterUpdate(
  phoneAuth: Pick<AccountSession, 'session' | 'snapshot'>,
  userId: string,
): Promise<void> {
  const latest = performance.now() + RESTORE_MS
  for (;;) {
    try {
      await phoneAuth.session()
      break
    } catch (error) {
      if (!isPassing(error) || performance.now() + RESTORE_PAUSE_MS > latest) throw error
      await pause(RESTORE_PAUSE_MS)
    }
  }
  if (phoneAuth.snapshot().user?.id !== userId) throw new Error('更新后登录验证失败')
}

/** Tells the update helper that the new version runs, and for whom. */
export function acknowledge(version: string, userId: string | null): void {
  writeSync(RECEIPT_DESCRIPTOR, `${JSON.stringify({ ready: true, version, userId })}\n`)
  closeSync(RECEIPT_DESCRIPTOR)
}
