import { OTPInput } from 'input-otp'
import { type ReactNode, useEffect, useRef } from 'react'
import { Button, Field, Input } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import {
  canEnterCode,
  canSendCode,
  canSubmit,
  digitsOf,
  isCodeExpired,
  type SignIn,
  secondsToResend,
} from './sign-in-controller.ts'

/** The next digit begins a new code in place of a refused one. */
function enterCode(field: HTMLInputElement | null) {
  field?.focus()
  field?.select()
}

/** Phone number and code, to sign in or to link the number that a WeChat sign-in still lacks. */
export function PhoneForm({
  signIn,
  testLogin,
  agreed,
  children,
}: {
  signIn: SignIn
  testLogin: boolean
  agreed: boolean
  /** Shown above the submit button. */
  children: ReactNode
}) {
  const state = useStore(signIn.store)
  const { phone, code, busy, binding } = state
  const wait = secondsToResend(state)
  const open = canEnterCode(state)
  const codeField = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (open) enterCode(codeField.current)
  }, [open])

  return (
    <form
      className="phone-form"
      onSubmit={event => {
        event.preventDefault()
        void signIn.submit()
      }}
    >
      {binding && (
        <div className="beside">
          <h2>绑定手机号</h2>
          <Button variant="link" className="push" disabled={busy} onClick={() => signIn.showTab('wechat')}>
            重新扫码
          </Button>
        </div>
      )}
      <Field label="手机号">
        <span className="phone">
          <span aria-hidden="true">+86</span>
          <Input
            // The QR code, which had the user's attention, has just been replaced by this form.
            autoFocus={binding}
            inputMode="numeric"
            autoComplete="tel-national"
            placeholder="请输入手机号"
            readOnly={busy}
            value={phone}
            onChange={event => signIn.setPhone(event.target.value)}
          />
        </span>
      </Field>
      <div className="field">
        <div className="beside">
          <span>短信验证码</span>
          <Button variant="link" className="push" disabled={!canSendCode(state)} onClick={() => void signIn.sendCode()}>
            {wait > 0 ? `${wait} 秒后重发` : '获取验证码'}
          </Button>
        </div>
        <OTPInput
          ref={codeField}
          aria-label="短信验证码，六位数字"
          containerClassName="slots"
          maxLength={6}
          disabled={!open}
          value={code}
          onChange={signIn.setCode}
          onMouseDown={event => {
            if (code.length < 6) return
            // Otherwise the press would select a single digit.
            event.preventDefault()
            enterCode(event.currentTarget)
          }}
          pasteTransformer={digitsOf}
          pushPasswordManagerStrategy="none"
          noScriptCSSFallback={null}
          render={({ slots }) =>
            slots.map(({ char, isActive }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: only the position identifies a slot
              <span key={index} className="input" data-active={isActive || undefined}>
                {char}
              </span>
            ))
          }
        />
        {isCodeExpired(state) && <small role="status">验证码已过期，请重新获取</small>}
      </div>
      {children}
      <Button type="submit" size="lg" busy={busy} disabled={!busy && !(agreed && canSubmit(state, testLogin))}>
        {busy ? '正在验证…' : binding ? '绑定并登录' : '登录／注册'}
      </Button>
    </form>
  )
}
