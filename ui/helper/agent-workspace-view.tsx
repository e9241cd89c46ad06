import { useRouter } from '@tanstack/react-router'
import { FileSpreadsheet, MessageCircle, Sparkles, Store } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { Bounds, ViewPlace } from '#common/bridge/index.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge, isDesktopShell } from '#ui/kit/desktop/bridge.ts'
import { viewCoversPage } from '#ui/kit/desktop/views.ts'
import { PersonaPortrait } from '#ui/kit/drawings/index.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { useSession } from '#ui/kit/session/session-context.ts'
import { forgetHandOff, readHandOff } from './mentor-hand-off.ts'
import './agent-workspace-view.css'

type Mode = 'helper' | 'mentor'

const names: Record<Mode, string> = { helper: '生意帮手', mentor: 'Kessa老师' }

/** The area over which the main process places the view with the helper's own page. */
export function AgentWorkspaceView({ mode }: { mode: Mode }) {
  const { user } = useSession()
  const place = useRef<HTMLElement>(null)
  const [attempt, setAttempt] = useState(0)
  const [failure, setFailure] = useState('')
  const [ready, setReady] = useState(false)
  const [covered, setCovered] = useState(false)
  const owner = user?.id

  // biome-ignore lint/correctness/useExhaustiveDependencies: `attempt` opens the view again
  useEffect(() => {
    const element = place.current
    // An ordinary browser has no user. The view says there what it needs.
    if (!element || (!owner && isDesktopShell())) return
    return keepShown({ element, mode, owner, setFailure, setReady, setCovered })
  }, [owner, attempt, mode])

  const router = useRouter()
  useEffect(
    () =>
      router.subscribe('onBeforeNavigate', ({ hrefChanged }) => {
        // A notice may bring a question for the mentor while her screen is open.
        if (!hrefChanged && mode === 'mentor' && owner && readHandOff(owner)) setAttempt(before => before + 1)
      }),
    [router, mode, owner],
  )

  const status = failure ? 'error' : ready ? 'ready' : 'loading'
  return (
    <section
      ref={place}
      className="agent-workspace"
      aria-label={names[mode]}
      data-onboarding="helper"
      data-onboarding-ready={status === 'ready' && !covered}
      data-onboarding-status={status}
    >
      {status === 'error' && (
        <FailedFace
          title={names[mode]}
          text={failure}
          retryLabel="重新打开"
          onRetry={isDesktopShell() ? () => setAttempt(attempt + 1) : undefined}
        />
      )}
      {status === 'loading' && (mode === 'helper' ? <BusinessHelperLoading /> : <MentorLoading />)}
    </section>
  )
}

/** Shows the view over the element and keeps it aligned. Returns the function that hides it. */
function keepShown(options: {
  element: HTMLElement
  mode: Mode
  owner: string | undefined
  setFailure(text: string): void
  setReady(ready: boolean): void
  setCovered(covered: boolean): void
}): () => void {
  const { element, mode, owner, setFailure, setReady, setCovered } = options
  const bridge = getDesktopBridge()
  let handOff = mode === 'mentor' && owner ? readHandOff(owner) : null
  let alive = true
  let showing = false
  let shown = false
  let failed = false
  /** Until the view was shown for the first time: then it gets the keyboard. */
  let opening = true
  let last = ''

  function fail(text: string) {
    // Only the first failure is shown: those that follow from it say less.
    if (failed) return
    failed = true
    shown = false
    if (!alive) return
    setReady(false)
    setFailure(text)
  }
  const hide = () => void bridge.hideBusinessHelper?.().catch(() => {})

  function open(place: ViewPlace): Promise<unknown> {
    if (mode === 'helper') return bridge.showBusinessHelper(place)
    if (!bridge.showMentorWorkspace) throw new Error('请使用支持完整导师工作区的桌面客户端')
    return bridge.showMentorWorkspace({ ...place, ...handOff })
  }

  async function show(area: Bounds) {
    showing = true
    try {
      const answer = (await open({ ...area, opening })) as { state?: unknown }
      showing = false
      if (!alive) return
      shown = answer?.state === 'ready'
      if (shown) opening = false
      if (shown && owner && handOff) {
        forgetHandOff(owner)
        handOff = null
      }
      setReady(shown)
      // The window may have been resized while the view was opening.
      sync()
    } catch (error) {
      showing = false
      fail(cleanBridgeError(error, '生意帮手暂时无法启动'))
    }
  }

  function sync() {
    if (!alive || failed) return
    const isUnder = isCovered(mode)
    setCovered(isUnder)
    if (isUnder) {
      // Hides the view only if it may be visible.
      if (shown || showing) hide()
      shown = false
      last = ''
      return
    }
    if (showing) return
    const area = freeArea(element)
    const key = JSON.stringify(area)
    if (!shown) show(area)
    else if (key !== last) bridge.resizeBusinessHelper(area).catch(() => {})
    last = key
  }

  /** Sends the area again, even if unchanged: the main process may have cut it to the window's former size. */
  function resized() {
    last = ''
    sync()
  }

  setFailure('')
  setReady(false)
  const unsubscribe = bridge.onBusinessHelperFailure?.(text => alive && fail(text))
  const sizes = new ResizeObserver(sync)
  sizes.observe(element)
  const tree = new MutationObserver(sync)
  tree.observe(document.documentElement, { childList: true, subtree: true })
  addEventListener('resize', resized)
  sync()
  return () => {
    alive = false
    unsubscribe?.()
    sizes.disconnect()
    tree.disconnect()
    removeEventListener('resize', resized)
    hide()
  }
}

const MentorLoading = () => (
  <section className="helper-loading">
    <PersonaPortrait persona="mentor" size={96} />
    <h2>{names.mentor}</h2>
    <LoadingFace label="正在打开…" />
  </section>
)

const tiles = [MessageCircle, FileSpreadsheet, Store, Sparkles]

const BusinessHelperLoading = () => (
  <section className="helper-loading" role="status" aria-label="生意帮手加载中" aria-busy="true">
    <header>
      <PersonaPortrait persona="business-helper" size={40} />
      <div>
        <b>生意帮手</b>
        <p className="small quiet">陪你把生意，打理得更好</p>
      </div>
    </header>
    <div className="scene" aria-hidden="true">
      <PersonaPortrait persona="business-helper" size={185} />
      {tiles.map((Icon, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the tiles never change
        <span key={place} className="tile">
          <Icon className="icon" />
        </span>
      ))}
    </div>
    <h2>
      你的生意帮手
      <br />
      正在赶来的路上
    </h2>
    <div className="track" aria-hidden="true">
      <span />
    </div>
  </section>
)

const GAP = 8

/**
 * Whether a dialog or menu is open that the view would cover, so that it is hidden meanwhile. The tour's tip doesn't count
 * in helper mode, as it is shown inside the helper's view.
 */
function isCovered(mode: Mode): boolean {
  if (!viewCoversPage()) return false
  const tip = mode === 'helper' ? ':not([data-morvia-onboarding], [data-morvia-onboarding] *)' : ''
  return (
    document.querySelector(`[role="dialog"]${tip}, dialog[open]${tip}, [role="alertdialog"], [role="menu"]`) !== null
  )
}

/** The element's rectangle, without the toasts that the view would cover. */
function freeArea(element: Element): Bounds {
  const { x, y, width, height, bottom } = element.getBoundingClientRect()
  if (!viewCoversPage()) return { x, y, width, height }
  const notices = [...document.querySelectorAll('.toasts > *')].map(notice => notice.getBoundingClientRect().bottom)
  const lowest = Math.max(...notices)
  const top = lowest > y ? Math.min(bottom, lowest + GAP) : y
  return { x, y: top, width, height: height - (top - y) }
}
