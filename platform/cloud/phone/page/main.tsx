import { Monitor } from 'lucide-react'
import { useCallback, useState } from 'react'
import { createRoot } from 'react-dom/client'
import './phone.css'
import type { PublicUser } from '#common/account.ts'
import { offlineSentence, type PhoneState } from '../client.ts'
import { client, useRepeated, useWork } from './client.ts'
import { Conversations } from './conversations.tsx'
import { Portrait } from './portrait.tsx'
import { SignIn } from './sign-in.tsx'
import { TaskForm } from './task-form.tsx'

const views = { helper: '交给电脑', portrait: '人像美化' } as const

function Home({ user, desktop, onSignedOut }: PhoneState & { user: PublicUser; onSignedOut(): void }) {
  const [view, setView] = useState<keyof typeof views>('helper')
  const { failure, work } = useWork()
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
          onClick={() => void work(() => client.ask('POST', '/~phone/sign-out', {}).then(onSignedOut))}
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
      {/* What was typed stays while the other view is open. */}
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
  const [state, setState] = useState<PhoneState | null>(null)
  const look = useCallback(
    () => readState().then(setState, () => setState(known => known && { ...known, desktop: null })),
    [],
  )
  useRepeated(look, LOOK_MS)
  if (!state) return <span className="spinner" />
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
