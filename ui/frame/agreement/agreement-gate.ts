import { createStore } from '#ui/kit/store.ts'

/** Changing it shows the notices again on every device. */
export const noticeVersion = '2026-10-23.1'
/** Stored per device, not per account, so the key names no owner. */
const dismissedKey = 'morvia.login-notice.dismissed-version'

export type NoticeStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

export function isNoticeDismissed(storage: NoticeStorage): boolean {
  try {
    return storage.getItem(dismissedKey) === noticeVersion
  } catch {
    return false
  }
}

/** False when the device's storage can't be written. */
export function rememberNoticeDismissal(storage: NoticeStorage, hide: boolean): boolean {
  try {
    if (hide) storage.setItem(dismissedKey, noticeVersion)
    else storage.removeItem(dismissedKey)
    return true
  } catch {
    return false
  }
}

type AgreementState = {
  agreed: boolean
  /** The notices were confirmed here, or dismissed for good on this device. */
  acknowledged: boolean
  hideNextTime: boolean
  dialog: 'notice' | 'terms' | null
  termsFromNotice: boolean
}

/**
 * What a user must accept before signing in; one instance for each mounted sign-in form. The notices open by themselves
 * unless they were dismissed on this device; `say` fills the form's message line.
 */
export function createAgreement({ storage, say }: { storage: NoticeStorage; say(message: string): void }) {
  const dismissed = isNoticeDismissed(storage)
  const store = createStore<AgreementState>({
    agreed: true,
    acknowledged: dismissed,
    hideNextTime: dismissed,
    dialog: dismissed ? null : 'notice',
    termsFromNotice: false,
  })

  return {
    store,
    /** Whether signing in may go on; otherwise the user is shown what is missing. */
    checkAgreement(): boolean {
      const { agreed, acknowledged } = store.read()
      if (!agreed) say('请先阅读并同意《用户协议》后登录。')
      else if (!acknowledged) store.set({ dialog: 'notice' })
      return agreed && acknowledged
    },
    setAgreed(agreed: boolean) {
      store.set({ agreed })
      say('')
    },
    setHideNextTime: (hideNextTime: boolean) => store.set({ hideNextTime }),
    readTerms: () => store.set({ dialog: 'terms', termsFromNotice: store.read().dialog === 'notice' }),
    backToNotice: () => store.set({ dialog: 'notice' }),
    close: () => store.set({ dialog: null }),
    confirmNotice() {
      const kept = rememberNoticeDismissal(storage, store.read().hideNextTime)
      store.set({ acknowledged: true, dialog: null })
      say(kept ? '' : '本次已确认；当前设备无法保存显示偏好，下次登录可能仍会提醒。')
    },
  }
}
