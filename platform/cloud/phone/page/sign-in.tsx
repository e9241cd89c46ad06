/*
 * Renders a sign-in form with two steps: the phone number is sent to request a code, then number,
 * code and challenge are sent together. Whether a challenge is held decides what a submit does,
 * what the main button says and whether the code field is shown. After a successful sign-in the
 * parent's callback takes over.
 */
import { type FormEvent, useState } from 'react'
import { client, useWork } from './client.ts'

export function SignIn({ onSignedIn }: { onSignedIn(): Promise<void> }) {
  const [phone, setPhone] = useState('')
  const [code, setCode] = useState('')
  const [challenge, setChallenge] = useState<string | null>(null)
  const { busy, failure, work } = useWork()

  // Requesting again overwrites the challenge, while the number and any typed code stay in the
  // fields.
  const sendCode = () =>
    work(async () => {
      const answer = await client.ask('POST', '/~phone/code', { phone })
      setChallenge((answer as { challenge_id: string }).challenge_id)
    })
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page, losing the typed
    // values.
    event.preventDefault()
    if (challenge === null) return void sendCode()
    void work(async () => {
      await client.ask('POST', '/~phone/sign-in', { phone, code, challenge_id: challenge })
      await onSignedIn()
    })
  }

  return (
    <form className="sheet stack" onSubmit={submit}>
      <h1>连接我的电脑</h1>
      <p className="quiet">用电脑上登录的手机号登录，就能把任务交给电脑。</p>
      <label className="field">
        <span>手机号</span>
        <input
          className="input"
          type="tel"
          autoComplete="tel"
          required
          value={phone}
          onChange={event => {
            setPhone(event.target.value)
            // A challenge belongs to the number it was requested for, so editing the number hides
            // the code field again.
            setChallenge(null)
          }}
        />
      </label>
      {challenge !== null && (
        <label className="field">
          <span>验证码</span>
          <input
            className="input"
            inputMode="numeric"
            autoComplete="one-time-code"
            required
            value={code}
            onChange={event => setCode(event.target.value)}
          />
          <small>验证码显示在启动程序的终端里</small>
        </label>
      )}
      {failure && <p className="trouble">{failure}</p>}
      <button type="submit" className="button lg" disabled={busy} aria-busy={busy}>
        {challenge === null ? '获取验证码' : '登录'}
      </button>
      {challenge !== null && (
        <button type="button" className="button ghost" disabled={busy} onClick={() => void sendCode()}>
          重新获取
        </button>
      )}
    </form>
  )
}
