/*
 * Starts the phone page and chooses between the sign-in form and the home view. The root component
 * polls the state, which holds the user and the connected computer. Without a user it shows the
 * form, whose success reads the state once more; with one it shows the home view, which hands the
 * user's id and the online flag to the views below. Signing out sets a state without a user, and
 * that brings the form back.
 */
import './phone.css'
import { Monitor } from 'lucide-react'
import { type FormEvent, useCallback, useState } from 'react'
import { createRoot } from 'react-dom/client'
import type { PublicUser } from '#common/account.ts'
import { offlineSentence, type PhoneState } from '../client.ts'
import { client, useAction, usePolling } from './client.ts'
import { Conversations } from './conversations.tsx'
import { Portrait } from './portrait.tsx'
import { TaskForm } from './task-form.tsx'

function SignIn({ onSignedIn }: { onSignedIn(): Promise<void> }) {
  const [phone, setPhone] = useState('')
  const [code, setCode] = useState('')
  // The id that came back for the requested code. While it is null, a submit asks for a code; once
  // it is set, a submit signs in.
  const [challenge, setChallenge] = useState<string | null>(null)
  const { busy, failure, run } = useAction()

  // Also serves the button that requests another code: the new id replaces the old one, so the
  // sign-in sends the latest.
  const sendCode = () =>
    run(async () => {
      const answer = await client.ask('POST', '/~phone/code', { phone })
      setChallenge((answer as { challenge_id: string }).challenge_id)
    })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (challenge === null) return void sendCode()
    void run(async () => {
      await client.ask('POST', '/~phone/sign-in', { phone, code, challenge_id: challenge })
      // Awaited inside the action, so the button stays disabled until the state has been read, and
      // a failure of that read appears in the form.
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
            // The challenge was requested for the earlier number, so after an edit the form goes
            // back to requesting a code.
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

/**
 * The keys are the values of the view state and the texts are the button labels; the buttons
 * appear in this order.
 */
const views = { helper: '交给电脑', portrait: '人像美化' } as const

function Home({ user, desktop, onSignedOut }: PhoneState & { user: PublicUser; onSignedOut(): void }) {
  const [view, setView] = useState<keyof typeof views>('helper')
  // Covers signing out alone. The views below report their own failures.
  const { failure, run } = useAction()
  const online = desktop !== null
  return (
    <>
      <header className="beside">
        <span className="avatar">
          <Monitor className="icon" />
        </span>
        <div>
          <h1 className="cut">{desktop?.name ?? '我的电脑'}</h1>
          <p className="small quiet">{user.phone_masked}</p>
        </div>
        <span className={`badge push ${online ? 'done' : ''}`}>{online ? '在线' : '不在线'}</span>
        <button
          type="button"
          className="button ghost"
          onClick={() => void run(() => client.ask('POST', '/~phone/sign-out', {}).then(onSignedOut))}
        >
          退出
        </button>
      </header>
      {failure && <p className="trouble">{failure}</p>}
      {!online && <p className="sheet">{offlineSentence}</p>}
      <fieldset className="segments" aria-label="要做什么">
        {Object.entries(views).map(([id, label]) => (
          <button key={id} type="button" aria-pressed={view === id} onClick={() => setView(id as keyof typeof views)}>
            {label}
          </button>
        ))}
      </fieldset>
      {/* The hidden view stays mounted, so that typed text isn't lost. */}
      <div className="stack" hidden={view !== 'helper'}>
        <TaskForm owner={user.id} online={online} />
        <Conversations online={online} />
      </div>
      <div className="stack" hidden={view !== 'portrait'}>
        <Portrait owner={user.id} online={online} shown={view === 'portrait'} />
      </div>
    </>
  )
}

const readState = () => client.ask('GET', '/~phone/state') as Promise<PhoneState>
const LOOK_MS = 4000

function Phone() {
  // Null until the first answer, which shows the spinner. If the first poll fails it stays null
  // and the polling goes on.
  const [state, setState] = useState<PhoneState | null>(null)
  // A failed poll keeps the known user and only marks the computer as offline: a user with a
  // computer becomes the same user with null. Dropping the whole state would unmount the home view
  // and lose typed text.
  const look = useCallback(
    () => readState().then(setState, () => setState(known => known && { ...known, desktop: null })),
    [],
  )
  // Runs whether or not someone is signed in, so an answer without a user also leads back to the
  // form.
  usePolling(look, LOOK_MS)
  if (!state) return <span className="spinner" />
  // The key remounts the home view for another account. This is needed because the task form and
  // the portrait view pick their stored entry by owner once, when they mount.
  return state.user ? (
    <Home
      {...state}
      key={state.user.id}
      user={state.user}
      onSignedOut={() => setState({ user: null, desktop: null })}
    />
  ) : (
    <SignIn onSignedIn={async () => setState(await readState())} />
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Phone />)
