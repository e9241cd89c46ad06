import type { DovrelDesktop } from '#common/bridge/index.ts'
import { cleanBridgeError, messageOf } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'

type WechatQrState = {
  status: string
  /** A data URL; undefined while the cloud is still creating the code. */
  image?: string
  expired: boolean
  message: string
}
const fresh: WechatQrState = { status: 'creating', image: undefined, expired: false, message: '' }

type Answer = Awaited<ReturnType<DovrelDesktop['wechatLogin']>>

/** True while the code is covered and can't be scanned; the cover has a button for a new one. */
export const isCovered = ({ status, expired, message }: WechatQrState) =>
  status === 'scanned' || expired || message !== ''

export function qrLine({ status, expired, message }: WechatQrState): string {
  if (expired) return '二维码已过期，请刷新'
  return message || (status === 'scanned' ? '请在微信里确认登录' : '微信扫一扫')
}

/** Requests a QR code for WeChat and polls what the user does with it. */
export function createWechatQr({
  bridge,
  onSession,
  onPhoneNeeded,
  clock = Date.now,
}: {
  bridge(): Partial<Pick<DovrelDesktop, 'wechatLogin'>>
  onSession(snapshot: unknown): void
  onPhoneNeeded(): void
  clock?(): number
}) {
  const store = createStore(fresh)
  let stop = () => {}

  function attempt(wechatLogin: DovrelDesktop['wechatLogin']) {
    let running = true
    let timer: ReturnType<typeof setTimeout> | undefined
    let deadline = Number.POSITIVE_INFINITY
    let failures = 0

    /** Applies an answer; false ends the polling. */
    function apply({ session, status, expires_in, image }: Answer): boolean {
      if (session) onSession(session)
      if (status === 'needs_phone') onPhoneNeeded()
      if (status === 'needs_phone' || status === 'complete') return false
      // A used or missing code can't be scanned, so the user is offered a new one.
      if (status === 'consumed') {
        store.set({ expired: true })
        return false
      }
      if (expires_in !== undefined) deadline = clock() + expires_in * 1000
      store.set({ status, ...(image && { image }) })
      if (status !== 'unavailable') return true
      store.set({ message: '二维码暂不可用' })
      return false
    }

    function askLater() {
      timer = setTimeout(() => void ask(), Math.min(8000, 1500 * 2 ** Math.min(failures, 2)))
    }

    async function ask() {
      if (clock() >= deadline) return store.set({ expired: true })
      try {
        const answer = await wechatLogin({ action: 'status' })
        if (!running) return
        failures = 0
        store.set({ message: '' })
        if (apply(answer)) askLater()
      } catch (error) {
        if (!running) return
        if (/过期|失效|重新扫码/.test(messageOf(error))) return store.set({ expired: true })
        failures++
        store.set({ message: '连接暂不可用，正在重试' })
        askLater()
      }
    }

    store.set(fresh)
    wechatLogin({ action: 'start' }).then(
      answer => running && apply(answer) && askLater(),
      error => running && store.set({ message: cleanBridgeError(error, '二维码暂不可用') }),
    )
    return () => {
      running = false
      clearTimeout(timer)
      // If this fails, the attempt expires in the cloud.
      wechatLogin({ action: 'cancel' }).catch(() => {})
    }
  }

  return {
    store,
    /** Starts a new attempt in place of the running one. */
    refresh() {
      stop()
      const { wechatLogin } = bridge()
      if (!wechatLogin) return store.set({ message: '更新客户端后可使用微信登录' })
      stop = attempt(wechatLogin)
    },
    stop() {
      stop()
      stop = () => {}
    },
  }
}
