/*
 * Maps the sign-in channels to the account session. Login, test login and logout wait for the
 * session to finish and then answer with its snapshot, while the SMS, scan and WeChat calls pass
 * on the session's own result. The session getter is called anew for each step, so no handler
 * holds on to an earlier object.
 */
import { codeOf } from '#common/failure.ts'
import type { AccountSession } from '../account/session.ts'
import type { Handlers } from './guard.ts'

/** Signing in and out. The page only ever sees the snapshot. */
export function accountChannels({
  session,
  testLoginKey,
}: {
  session(): AccountSession
  testLoginKey(): Promise<string | null>
}) {
  return {
    'dovrel:auth-session': async () => {
      try {
        await session().session()
      } catch (error) {
        // A session that changed during the wait is no failure here, because the snapshot below is
        // taken afterwards. Other errors reach the caller.
        if (codeOf(error) !== 'AUTH_SESSION_CHANGED') throw error
      }
      return session().snapshot()
    },
    'dovrel:auth-send-sms': input => session().sendSms(input),
    'dovrel:auth-scan-start': () => session().startScan(),
    'dovrel:auth-scan-status': () => session().scanStatus(),
    'dovrel:auth-scan-cancel': () => session().cancelScan(),
    'dovrel:auth-login': async input => {
      await session().login(input)
      return session().snapshot()
    },
    'dovrel:auth-wechat': input => session().wechatLogin(input),
    'dovrel:auth-test-login-available': async () => (await testLoginKey()) !== null,
    'dovrel:auth-test-login': async input => {
      // Asked for again at login, since the key may be gone after the page was told that it is
      // available.
      const key = await testLoginKey()
      if (key === null) throw new Error('快捷登录暂不可用，请使用验证码登录')
      await session().testLogin(input, key)
      return session().snapshot()
    },
    'dovrel:auth-logout': async () => {
      await session().logout()
      return session().snapshot()
    },
  } satisfies Partial<Handlers>
}
