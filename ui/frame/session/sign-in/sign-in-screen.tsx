/*
 * Shows how far restoring the last session has got, and the sign-in form once that is settled.
 * While the restore runs there is only a notice; after a failure the user can retry, which returns
 * to the notice, or go on by phone. The support button and the backgrounds do not depend on the
 * outcome, except that the scenes stand still during the restore.
 */
import { Headphones } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Drawing } from '#ui/kit/drawings/index.ts'
import { Button, NativeTitleBar, ProductLogo, Spinner, Toaster } from '#ui/kit/parts/index.ts'
import { CustomerServiceDialog } from '#ui/kit/support/index.ts'
import type { Session } from '../session-controller.ts'
import { LoginBackgrounds } from './login-backgrounds.tsx'
import './sign-in.css'
import { useStore } from '#ui/kit/store.ts'
import { SignInForm } from './sign-in-form.tsx'

/** Replaces the workbench while no user is signed in; the first screen that the program shows. */
export function SignInScreen({ session }: { session: Session }) {
  // `generation` is the form's key: a newer signed-out snapshot mounts an empty form. `expired` is
  // shown beside any state of the restore.
  const { restore, generation, expired } = useStore(session.store)
  /** Undefined until the first click, which loads the dialog's code. */
  const [support, setSupport] = useState<boolean>()
  // `signInByPhone` sets 'done' and the 'sms' tab together, so the form that mounts next opens on
  // that tab. Closing the support dialog sets `support` to false, not undefined, so it stays
  // mounted and is merely closed.
  return (
    <div className="sign-in">
      <NativeTitleBar login />
      <main>
        <section className="sheet sign-in-card">
          <span role="img" aria-label="Morvia AI">
            <ProductLogo size={56} />
          </span>
          {expired && (
            <p className="ended phrases" role="alert">
              账号已在另一台电脑登录，或登录已失效，请重新登录
            </p>
          )}
          {restore === 'running' && (
            <p className="sign-in-restore" role="status">
              <Spinner />
              正在恢复登录状态…
            </p>
          )}
          {restore === 'failed' && (
            <div className="sign-in-restore">
              <Drawing name="failed" />
              <p role="alert">暂时无法恢复登录状态，请重试。</p>
              <Button onClick={() => void session.restoreSession()}>重试恢复登录</Button>
              <Button variant="outline" onClick={session.signInByPhone}>
                使用手机号登录
              </Button>
            </div>
          )}
          {restore === 'done' && <SignInForm key={generation} session={session} />}
          <Button variant="ghost" size="sm" onClick={() => setSupport(true)}>
            <Headphones className="icon" />
            联系客服
          </Button>
        </section>
        <LoginBackgrounds moving={restore !== 'running'} />
      </main>
      <Toaster signedOut />
      {support !== undefined && (
        <Suspense>
          <CustomerServiceDialog open={support} onOpenChange={setSupport} />
        </Suspense>
      )}
    </div>
  )
}
