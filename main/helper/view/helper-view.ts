/*
 * Lays the page that a running host serves over a rectangle of the main window. `onReady` comes
 * first for a host: it records the origin and signs in. `show` then waits for the host and for its
 * loaded view before placing it, and the mentor and helper variants send the page a session to
 * open after that. The last rectangle and a counter of shows are shared by the closures here,
 * while the view, its load promise and the tour token are kept on the host's state. Hosts can be
 * replaced during a wait, so `verify` is asked again after many awaits.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { helperStep, onboardingSteps, presentation } from '#common/agent/tour.ts'
import { isId, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { isRailLabel } from '#common/navigation-labels.ts'
import type { Ask, Rect } from '#platform/shell/index.ts'
import { outsideAddress } from '../../window/page-policy.ts'
import { harnessVersion, partitionName } from '../runtime.ts'
import type { AgentHostOptions, HostState } from '../state.ts'
import type { Supervisor } from '../supervisor.ts'

const TITLE_BAR = 44

/**
 * The lower limit wins when the limits cross, because `Math.max` is applied last: `within(50, 20,
 * 10)` gives 20.
 */
const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

/** A rectangle of the window below its title bar, in CSS pixels of the window's page, as all lengths of this file. */
function normalizedBounds(input: unknown, size: { width: number; height: number }): Rect {
  // Input that is no record leaves four undefined values, which the finite check below refuses.
  // That check converts nothing, so the string "10" is refused as well.
  const { x, y, width, height } = isRecord(input) ? input : {}
  const values = [x, y, width, height]
  if (!values.every(value => Number.isFinite(value))) throw new Failure('生意帮手窗口尺寸无效')
  const [left = 0, top = 0, wide = 0, high = 0] = values.map(value => Math.round(Number(value)))
  // The corner is limited first because the size left depends on it. In a window of 1000 by 700, x
  // 200, y 0, width 900 and height 800 become x 200, y 44, width 800 and height 656.
  const at = { x: within(left, 0, size.width), y: within(top, TITLE_BAR, Math.max(TITLE_BAR, size.height)) }
  return {
    ...at,
    width: within(wide, 0, size.width - at.x),
    height: within(high, 0, Math.max(0, size.height - at.y)),
  }
}

/**
 * The state 'hidden' is also the answer to a show that was overtaken or found no window. It is a
 * normal result, not a failure.
 */
export type HelperPresentation = { version: string; storage: 'local'; state: 'ready' | 'hidden' }

/**
 * An address that can't be parsed gives undefined instead of an exception.
 */
const originOf = (url: string) => URL.parse(url)?.origin

/** The running host's page in a view over a rectangle of the main window. */
export function createHelperView(
  options: AgentHostOptions,
  supervisor: Pick<Supervisor, 'active' | 'ensure' | 'verify' | 'reset'>,
  mentor: (input: unknown) => Promise<unknown>,
) {
  const { shell, window, hostRoot } = options
  const { ensure, verify } = supervisor
  // The last rectangle asked for, kept while the view is hidden. `show` reads it again after its
  // waits, so a resize during loading still takes effect, and the tooltips need it to convert
  // their coordinates.
  let bounds: Rect | null = null
  /** Counts shows and hides: the latest call wins. */
  let shows = 0

  // Gives null for a host that `verify` no longer accepts, so callers treat an outdated host like
  // none.
  const current = () => {
    const state = supervisor.active
    return state && verify(state) ? state : null
  }
  const livePage = (state: HostState | null) => (state?.view && !state.view.page.closed ? state.view.page : null)

  async function onReady(state: HostState, url: unknown): Promise<void> {
    const address = URL.parse(String(url))
    const isOwn =
      address?.protocol === 'http:' &&
      address.hostname === '127.0.0.1' &&
      address.port !== '' &&
      address.pathname === '/' &&
      verify(state)
    if (!isOwn) throw new Failure('生意帮手界面加载失败，请重试')
    // Both values must be set before the next steps: the permission rule compares with `origin`,
    // and `signIn` fetches `entrance`.
    state.origin = address.origin
    state.entrance = address.href
    state.partition.allow(ask => allows(state, ask))
    await signIn(state)
    // Stopped only after the sign-in has succeeded, so a failed one leaves the startup time limit
    // running.
    state.watchdog?.stop()
  }

  async function signIn(state: HostState): Promise<void> {
    const response = await state.partition.fetch(state.entrance)
    // Only the status of the answer counts, so its body is dropped unread.
    await response.body?.cancel()
    if (!response.ok || !verify(state)) throw new Failure('生意帮手界面加载失败，请重试')
  }

  async function allows(state: HostState, ask: Ask): Promise<boolean> {
    // A function rather than a value, because it is asked twice: the page may have navigated or
    // the host may have changed while the microphone request was waiting.
    const isOwn = () =>
      verify(state) && ask.mainFrame && ask.page === state.view?.page && originOf(ask.url) === state.origin
    if (!isOwn()) return false
    if (ask.name === 'clipboard-write') return true
    // Exactly one medium, audio, is accepted. A request for audio and video together is refused as
    // a whole.
    if (ask.name !== 'media' || ask.media?.length !== 1 || ask.media[0] !== 'audio') return false
    const access = await shell.microphone(true).catch(() => 'denied')
    return access === 'granted' && isOwn()
  }

  async function createView(state: HostState): Promise<void> {
    if (!verify(state)) throw new Failure('账号已变化')
    const view = await shell.createView({
      partition: partitionName(state.key),
      bridge: join(hostRoot, 'view-bridge.js'),
      args: { 'morvia-harness-origin': state.origin },
    })
    // The host may have been replaced during the wait. The new view isn't stored on the state yet,
    // so it has to be destroyed here.
    if (!verify(state)) {
      view.destroy()
      throw new Failure('账号已切换')
    }
    // Stored before the page loads, so that `allows` recognises requests made during loading and a
    // retry finds this view.
    state.view = view
    const { page } = view
    page.onNewWindow(url => {
      const address = outsideAddress(url)
      if (address && verify(state)) shell.openAddress(address).catch(() => {})
    })
    // The whole origin is compared, so another port of the same address doesn't match.
    page.mayNavigate(url => originOf(url) === state.origin)
    // `basename` drops folders from the suggested name: "../a.png" is placed in the download
    // folder as "a.png".
    page.onDownload(
      async name => (verify(state) ? join(await options.downloadFolder(), basename(name)) : null),
      // The view would cover the window's own notices.
      path => {
        // JSON turns the file name into a valid literal for the script, also when it contains
        // quotes. A null path is passed on as a null name.
        const detail = JSON.stringify({ name: path && basename(path) })
        page.run(`dispatchEvent(new CustomEvent('morvia:download', { detail: ${detail} }))`).catch(() => {})
      },
    )
    const stopped = () => {
      // `reset` names no host, so a late crash event of a replaced host must end here, or it would
      // reset the successor.
      if (!verify(state)) return
      options.onFailure('生意帮手界面已停止，请重新打开')
      supervisor.reset().catch(() => {})
    }
    page.on('crashed', stopped)
    // It goes with the window's page, as when that is reloaded. The next show opens another.
    page.on('closed', () => {
      // A view that has been replaced in the meantime must not clear its successor. With
      // `viewReady` gone, the next `ensureView` starts anew, and the tour style has to be added
      // again to the new page.
      if (state.view === view) Object.assign(state, { view: null, viewReady: null, hasTourStyle: false })
    })
    page.on('loaded', async () => {
      // Read again on each load, since a loaded document starts without the added style. A missing
      // theme file leaves the page usable without it.
      const theme = await readFile(join(hostRoot, 'theme.css'), 'utf8').catch(() => '')
      await page.addStyle(theme).catch(() => {})
    })
  }

  async function load(state: HostState): Promise<void> {
    const loading = state.view?.page.load(`${state.origin}/`)
    // Replaces the browser's technical message.
    await loading?.catch(cause => {
      throw new Failure('生意帮手界面加载失败，请重试', { cause })
    })
    if (!verify(state)) throw new Failure('账号已切换')
  }

  /** Once per host; after a failed load it is retried in the same view. */
  function ensureView(state: HostState): Promise<void> {
    // Calls at the same time share one promise, so they can't create two views. A failure clears
    // the promise but leaves `state.view`, which makes the next call take the shorter branch that
    // only loads.
    state.viewReady ??= (state.view ? load(state) : createView(state).then(() => load(state))).catch(error => {
      state.viewReady = null
      throw error
    })
    return state.viewReady
  }

  async function show(rect: unknown): Promise<HelperPresentation> {
    // Taken before the first wait. If this show gets 1 and a hide then counts to 2, the comparison
    // below fails and the view isn't put back over the window.
    const mine = ++shows
    const owner = window()
    bounds = normalizedBounds(rect, owner?.contentSize() ?? { width: 0, height: 0 })
    const state = await ensure()
    await ensureView(state)
    if (!verify(state)) throw new Failure('账号已变化，请重新进入生意帮手')
    const answer = { version: harnessVersion, storage: 'local' } as const
    // Asked again, because the window may have closed while the host was starting.
    const target = window()
    if (mine !== shows || !state.view || !target || target.closed) return { ...answer, state: 'hidden' }
    state.view.place(bounds)
    target.add(state.view)
    state.view.show(true)
    // Only an explicit opening moves the keyboard to the view. Showing it again, as after a
    // dialog, leaves the focus where it is.
    if (isRecord(rect) && rect.opening === true) state.view.takeKeyboard()
    return { ...answer, state: 'ready' }
  }

  async function showHelper(rect: unknown): Promise<HelperPresentation> {
    const shown = await show(rect)
    if (shown.state === 'ready') openSession({ mode: 'helper' })
    return shown
  }

  // The new `deliveryId` sets two requests with the same content apart. The bridge repeats a
  // request under its old id, so listeners can recognise the repetition.
  const openSession = (request: object) =>
    livePage(current())?.send('morvia-harness:open-session', { ...request, deliveryId: randomUUID() })

  async function showMentor(input: unknown): Promise<HelperPresentation> {
    // Counts before the mentor is asked, so that a newer call also overtakes this wait. `show`
    // below then counts once more for itself.
    const mine = ++shows
    const { identity, snapshot } = options
    const id = identity()?.id
    const generation = snapshot()?.generation
    if (!isRecord(input)) throw new Failure('导师窗口参数无效')
    // What remains in `rect` still includes `opening`, which `show` reads.
    const { sessionId, prompt, ...rect } = input
    if (sessionId !== undefined && !isId(sessionId)) throw new Failure('导师会话无效')
    const isPrompt = typeof prompt === 'string' && prompt.length <= 16_000 && !prompt.includes('\0')
    if (prompt !== undefined && !isPrompt) throw new Failure('导师预设问题无效')
    // Back from below a menu or a dialog, the view shows what the user has opened in it.
    if (rect.opening !== true && sessionId === undefined) return show(rect)
    const session = await mentor(sessionId ? { operation: 'read', id: sessionId } : { operation: 'workspace' })
    // The session was fetched for the account known at the start. A changed account or generation
    // makes it worthless, so nothing is shown.
    if (identity()?.id !== id || snapshot()?.generation !== generation) throw new Failure('账号已变化')
    if (mine !== shows) return { version: harnessVersion, storage: 'local', state: 'hidden' }
    const shown = await show(rect)
    const found = isRecord(session) ? session.id : undefined
    // Checked after `show`, which may have started a host: it must belong to the account that
    // asked for the session.
    if (current()?.owner !== id || !isId(found)) throw new Failure('导师会话无效')
    if (shown.state === 'ready') {
      // `forceSession` is true only if the caller named a session, not for the one that the
      // workspace request has returned.
      openSession({ mode: 'mentor', sessionId: found, prompt, forceSession: sessionId !== undefined })
    }
    return shown
  }

  function removeView(state: HostState | null): void {
    if (!state) return
    // Cleared first, so that an `onboarding` still waiting for its files finds its token gone and
    // adds no overlay. The view itself is kept, and the next show reuses its page.
    state.tourToken = null
    const page = livePage(state)
    if (page) {
      endTour(state)
      page.send('morvia-harness:navigation-tooltip', null)
      // A hidden film would go on sounding, without a player in sight.
      page.run("for (const media of document.querySelectorAll('video, audio')) media.pause()").catch(() => {})
    }
    const owner = window()
    if (state.view && owner && !owner.closed) owner.remove(state.view)
    state.view?.show(false)
  }

  // The optional call covers a page in which no overlay has been created.
  const endTour = (state: HostState) =>
    livePage(state)
      ?.run('globalThis.__morviaOnboardingOverlay?.destroy()')
      .catch(() => {})

  function navigationTooltip(input: unknown): void {
    const isValid = isRecord(input) && isRailLabel(input.label) && Number.isFinite(input.x) && Number.isFinite(input.y)
    if (input !== null && !isValid) throw new Failure('菜单提示无效')
    // Converts from the window to the view. With the view at x 200, y 44 and 800 by 656 in size,
    // the point 190, 300 becomes 0, 256. The limit of width minus 200 leaves room for the label,
    // which the bridge draws at most 200px wide.
    const shown = isValid &&
      bounds && {
        label: input.label,
        x: within(Number(input.x) - bounds.x, 0, bounds.width - 200),
        y: within(Number(input.y) - bounds.y, 20, bounds.height - 20),
        width: bounds.width,
      }
    livePage(current())?.send('morvia-harness:navigation-tooltip', shown || null)
  }

  async function onboarding(input: unknown): Promise<boolean> {
    const { token, active } = presentation(input)
    const state = current()
    const page = livePage(state)
    if (!state || !page) return false
    if (!active) {
      // A late request to end an earlier tour must not end the one that runs now.
      if (state.tourToken !== token) return false
      state.tourToken = null
      await endTour(state)
      return true
    }
    state.tourToken = token
    // Asked after each of the waits below, because a hide, a newer tour or another host may have
    // come in between.
    const isCurrent = () => verify(state) && state.tourToken === token
    const [overlay, style] = await Promise.all(
      ['onboarding-overlay.js', 'onboarding.css'].map(name => readFile(join(hostRoot, name), 'utf8')),
    )
    if (!isCurrent()) return false
    // Once per page; the 'closed' handler resets the mark.
    if (!state.hasTourStyle) await page.addStyle(style ?? '')
    state.hasTourStyle = true
    if (!isCurrent()) return false
    const step = {
      ...onboardingSteps[helperStep],
      step: helperStep,
      total: onboardingSteps.length,
      native: true,
      selectors: ['[contenteditable="true"][role="textbox"]', '[contenteditable="true"]', 'textarea'],
    }
    // The function around the script keeps its declarations out of the page's globals. The token
    // travels with each action, so the main process learns which tour it comes from.
    await page.run(`(() => {${overlay}
      createOnboardingOverlay(${JSON.stringify(step)}, action => morviaTour.action({ token: '${token}', action }))
    })()`)
    if (!isCurrent()) return false
    page.focus()
    return true
  }

  return {
    onReady,
    showHelper,
    showMentor,
    show,
    removeView,
    navigationTooltip,
    onboarding,
    // Makes a pending show end as 'hidden' without removing a view that is already visible.
    overtake: () => void shows++,
    hide() {
      shows++
      removeView(supervisor.active)
    },
    resize(rect: unknown) {
      bounds = normalizedBounds(rect, window()?.contentSize() ?? { width: 0, height: 0 })
      current()?.view?.place(bounds)
    },
  }
}
