import { Failure } from '#common/failure.ts'
import { pause } from '#common/waiting.ts'
import type { AccountSession } from '../account/session.ts'

const RESTORE_MS = 30_000
const RESTORE_PAUSE_MS = 2_000

const isPassing = (error: unknown) =>
  error instanceof Failure &&
  (error.code === 'AUTH_UNAVAILABLE' || (error.code === 'AUTH_REQUEST_FAILED' && (error.status ?? 0) >= 500))

/**
 * Has the cloud confirm the session that the previous version handed over. A failure here rolls the update back,
 * which a moment without network must not do.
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
