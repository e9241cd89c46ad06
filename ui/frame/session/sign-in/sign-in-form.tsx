/*
 * Joins the QR code panel, the phone form and the agreement dialog around one sign-in controller.
 * The controller holds what is typed and which tab is open, while the agreement has a store of its
 * own. A session obtained either way goes to the session's `adoption`, and the changed session
 * store then replaces this form from outside.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, Checkbox, intoView, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import type { NoticeStorage } from '../../agreement/agreement-gate.ts'
import type { Session, SignInTab } from '../session-controller.ts'
import { PhoneForm } from './phone-form.tsx'
import { createSignIn } from './sign-in-controller.ts'
import { WechatQrLoginPanel } from './wechat-qr-login-panel.tsx'

/**
 * `lazy` expects a default export, so the named one is passed on under that key. The dialog is
 * loaded when the form first renders, and nothing stands in its place meanwhile.
 */
const AgreementDialog = lazy(async () => ({
  default: (await import('../../agreement/agreement-dialog.tsx')).AgreementDialog,
}))

/** Accessing localStorage can throw, so it is accessed inside each call. */
const deviceStorage: NoticeStorage = {
  getItem: key => localStorage.getItem(key),
  setItem: (key, value) => localStorage.setItem(key, value),
  removeItem: key => localStorage.removeItem(key),
}

/** The ways to sign in. Every session generation mounts a new form, so that nothing typed outlives a sign-out. */
export function SignInForm({ session }: { session: Session }) {
  const { testLogin, firstTab } = useStore(session.store)
  // The initializer runs once per mount, so the controller, and the phone number in it, survives
  // every render. `firstTab` counts only at this moment; later changes in the session store do not
  // switch the tab.
  const [signIn] = useState(() =>
    createSignIn({
      bridge: getDesktopBridge,
      storage: deviceStorage,
      adoption: session.adoption,
      // Read at each call: the main process may answer whether test sign-in is available only
      // after this form has mounted, and a value captured here would stay false.
      testLogin: () => session.store.read().testLogin,
      firstTab,
    }),
  )
  // Runs the clock for countdown and expiry, and stops it on unmount.
  useEffect(() => signIn.start(), [signIn])
  const { tab, binding, busy, qrAttempt, message } = useStore(signIn.store)
  const { agreement } = signIn
  // The QR code is enabled only when both `agreed` and `acknowledged` hold, except while binding;
  // the phone form's button looks at `agreed` alone.
  const { agreed, acknowledged, dialog, hideNextTime, termsFromNotice } = useStore(agreement.store)

  // Stands under the QR code and inside the phone form. Both places show the same store, so a tick
  // made in one holds in the other. It is locked while a request runs.
  const agreementRow = (
    <div className="agreement-row">
      <Checkbox
        label="我已阅读并同意"
        aria-label="同意用户协议"
        checked={agreed}
        disabled={busy}
        onChange={agreement.setAgreed}
      />
      <Button variant="link" onClick={agreement.readTerms}>
        《用户协议》
      </Button>
    </div>
  )
  // Appears in the WeChat panel while a number is being linked, and in the text message panel
  // otherwise. Its input lives in the controller, so the phone number is kept when the form moves
  // from one panel to the other.
  const phoneForm = (
    <PhoneForm signIn={signIn} testLogin={testLogin} agreed={agreed}>
      {agreementRow}
    </PhoneForm>
  )

  return (
    <>
      <Tabs className="sign-in-form" value={tab} onValueChange={next => signIn.showTab(next as SignInTab)}>
        <TabList aria-label="登录方式">
          {/* While a phone number is being linked this tab is selected already; clicking it requests a new QR code. */}
          <Tab value="wechat" disabled={busy} onClick={() => binding && signIn.showTab('wechat')}>
            微信扫码登录
          </Tab>
          <Tab value="sms" disabled={busy}>
            验证码登录
          </Tab>
        </TabList>
        <TabPanel value="wechat" tabIndex={-1}>
          <div className="by-wechat" hidden={binding}>
            {/* Linking a number needs the attempt behind the QR code, so that one goes on whatever is ticked. */}
            <WechatQrLoginPanel
              key={qrAttempt}
              enabled={binding || (agreed && acknowledged)}
              onAgreement={agreement.checkAgreement}
              onPhoneNeeded={signIn.askForPhone}
              onSession={session.adoption()}
            />
            {agreementRow}
          </div>
          {binding && phoneForm}
        </TabPanel>
        <TabPanel value="sms" tabIndex={-1}>
          {phoneForm}
        </TabPanel>
        <p className="message">
          {message && (
            <span ref={intoView} role="alert">
              {message}
            </span>
          )}
        </p>
      </Tabs>
      <Suspense>
        <AgreementDialog
          mode={dialog}
          hideNextTime={hideNextTime}
          onHideNextTime={agreement.setHideNextTime}
          onClose={agreement.close}
          onConfirm={agreement.confirmNotice}
          onReadTerms={agreement.readTerms}
          onBackToNotice={termsFromNotice ? agreement.backToNotice : undefined}
        />
      </Suspense>
    </>
  )
}
