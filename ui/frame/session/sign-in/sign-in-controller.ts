import type { DovrelDesktop } from '#common/bridge/index.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { isMobileNumber, typedMobileNumber } from '#common/mobile-number.ts'
import { createStore } from '#ui/kit/store.ts'
import { createAgreement, type NoticeStorage } from '../../agreement/agreement-gate.ts'
import type { SignInTab } from '../session-controller.ts'

type SignInState = {
  tab: SignInTab
  /** WeChat has identified the user, who must still link a phone number. */
  binding: boolean
  /** Counts the requested QR codes: each one remounts the panel. */
  qrAttempt: number
  busy: boolean
  message: string
  phone: string
  code: string
  challenge: { id: string; expiresAt: number } | null
  resendAt: number
  now: number
}

/** The digits of a typed or pasted code, including full-width ones. */
export const digitsOf = (text: string) => text.normalize('NFKC').replace(/\D/g, '')

export const secondsToResend = ({ resendAt, now }: SignInState) => Math.max(0, Math.ceil((resendAt - now) / 1000))
export const isCodeExpired = ({ challenge, now }: SignInState) => challenge !== null && now >= challenge.expiresAt
export const canEnterCode = (state: SignInState) => !state.busy && state.challenge !== null && !isCodeExpired(state)
export const canSendCode = (state: SignInState) =>
  !state.busy && secondsToResend(state) === 0 && isMobileNumber(state.phone)
/** Testers sign in with the phone number alone unless they type a code. */
const isTestSignIn = ({ code, binding }: SignInState, testLogin: boolean) => testLogin && !binding && !code
export const canSubmit = (state: SignInState, testLogin: boolean) =>
  isTestSignIn(state, testLogin)
    ? !state.busy && isMobileNumber(state.phone)
    : canEnterCode(state) && state.code.length === 6

export type SignIn = ReturnType<typeof createSignIn>

/** State and rules of one mounted sign-in form. */
export function createSignIn({
  bridge,
  storage,
  adoption,
  testLogin,
  firstTab,
  clock = Date.now,
}: {
  bridge(): Pick<DovrelDesktop, 'sendSms' | 'login' | 'testLogin' | 'wechatLogin'>
  storage: NoticeStorage
  /** Adopts the session that a request returns; see `adoption` of the session. */
  adoption(): (snapshot: unknown) => void
  testLogin(): boolean
  firstTab: SignInTab
  clock?(): number
}) {
  const noCode = { code: '', challenge: null }
  const store = createStore<SignInState>({
    tab: firstTab,
    binding: false,
    qrAttempt: 0,
    busy: false,
    message: '',
    phone: '',
    ...noCode,
    resendAt: 0,
    now: clock(),
  })
  const { read, set } = store
  const agreement = createAgreement({ storage, say: message => set({ message }) })

  /** Runs one request at a time: two sign-ins would use the same code twice. */
  async function busily(work: () => Promise<void>) {
    if (read().busy) return
    set({ busy: true, message: '' })
    try {
      await work()
    } catch (error) {
      set({ message: cleanBridgeError(error, '请求失败，请重试') })
    }
    set({ busy: false })
  }

  function submit() {
    if (!agreement.checkAgreement()) return
    const { phone, code, challenge, binding } = read()
    if (!isMobileNumber(phone)) return
    const adopt = adoption()
    if (isTestSignIn(read(), testLogin())) return busily(async () => adopt(await bridge().testLogin({ phone })))

    if (!challenge || code.length !== 6) return
    set({ now: clock() })
    if (isCodeExpired(read())) return set({ message: '验证码已过期，请重新获取。' })
    return busily(async () => {
      const proof = { phone, challenge_id: challenge.id, code }
      adopt(binding ? (await bridge().wechatLogin({ action: 'bind', ...proof })).session : await bridge().login(proof))
    })
  }

  return {
    store,
    agreement,
    submit,

    /** Updates countdown and expiry. Returns a function that stops it. */
    start() {
      const timer = setInterval(() => {
        const { resendAt, challenge, now } = read()
        if (now < resendAt || (challenge && now < challenge.expiresAt)) set({ now: clock() })
      }, 1000)
      return () => clearInterval(timer)
    },

    /** Choosing WeChat, also again, requests a new QR code. A code that is on its way can still be typed afterwards. */
    showTab(tab: SignInTab) {
      const { qrAttempt } = read()
      set({ tab, binding: false, message: '', qrAttempt: qrAttempt + (tab === 'wechat' ? 1 : 0), code: '' })
    },
    askForPhone: () => set({ binding: true, ...noCode }),

    setPhone(text: string) {
      const phone = typedMobileNumber(text)
      if (phone !== read().phone && !read().busy) set({ phone, message: '', ...noCode })
    },

    setCode(text: string) {
      const code = digitsOf(text).slice(0, 6)
      if (code === read().code || !canEnterCode(read())) return
      set({ code, message: '' })
      if (code.length === 6) void submit()
    },

    sendCode() {
      if (!canSendCode(read()) || !agreement.checkAgreement()) return
      const { phone } = read()
      return busily(async () => {
        set(noCode)
        const { challenge_id, expires_in, retry_after } = await bridge().sendSms({ phone })
        const now = clock()
        set({
          challenge: { id: challenge_id, expiresAt: now + expires_in * 1000 },
          resendAt: now + retry_after * 1000,
          now,
        })
      })
    },
  }
}
