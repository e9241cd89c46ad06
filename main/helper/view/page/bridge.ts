/*
 * Gives the helper's page a small set of globals, most of which pass a call on to the main
 * process. In the other direction, messages for sessions, browser leases and tooltips are checked
 * here before they reach listeners or the document. The latest session request is remembered,
 * since the page may register its listener after the message has arrived. Tooltips need no help
 * from the page's own code: they are drawn straight into its document.
 */
import { isId } from '#common/checks.ts'
import type { BridgeHost } from '#platform/shell/index.ts'

type Listener<Value> = (value: Value) => void
type OpenSessionRequest = {
  mode: 'helper' | 'mentor'
  sessionId?: string
  prompt?: string
  forceSession?: boolean
  deliveryId: string
}

/** The preload bridge of the helper's page. It is exposed to no other page. */
export default function bridge(host: BridgeHost): void {
  // `createView` passes this origin when it makes the view. On any other page the bridge ends here
  // and exposes nothing.
  if (location.origin !== host.args['morvia-harness-origin']) return
  const { invoke } = host

  /** Adds a listener and returns the function that removes it. */
  const listen = <Value>(group: Set<Listener<Value>>, listener: Listener<Value>) => {
    // A set holds the same function once, so registering it twice gives one call per message, and
    // the first removal ends both.
    group.add(listener)
    return () => void group.delete(listener)
  }

  const conversations = new Set<Listener<OpenSessionRequest>>()
  // The latest accepted request. A refused message leaves it unchanged.
  let last: OpenSessionRequest | null = null
  host.on('morvia-harness:open-session', (input: OpenSessionRequest) => {
    // An empty message leaves `mode` undefined and is refused below like an unknown mode.
    const { mode, deliveryId, sessionId, prompt, forceSession } = input ?? {}
    if (mode === 'helper') last = { mode, deliveryId }
    else {
      const isPrompt = prompt === undefined || (typeof prompt === 'string' && prompt.length <= 16_000)
      if (mode !== 'mentor' || !isId(sessionId) || !isPrompt) return
      // The object is built anew, so unknown members of the message don't reach the page.
      // `forceSession` appears only when it is exactly true.
      last = { mode, deliveryId, sessionId, prompt, ...(forceSession === true && { forceSession }) }
    }
    // Walks over a copy, because a set would also visit listeners that are added during the round.
    for (const listener of [...conversations]) listener(last)
  })
  host.expose('morviaConversation', {
    onOpen(listener: Listener<OpenSessionRequest>) {
      // Gives a late listener the request it has missed. Each new registration gets it again, with
      // the same `deliveryId`.
      if (last) listener(last)
      return listen(conversations, listener)
    },
  })

  host.expose('morviaTour', { action: (input: unknown) => invoke('morvia-harness:tour-action', input) })
  host.expose('morviaContext', { open: () => invoke('morvia-harness:my-context-open') })
  host.expose('morviaCompanion', { open: (input: unknown) => invoke('morvia-harness:companion-open', input) })

  const leases = new Map<string, Set<Listener<string>>>()
  host.on('morvia-harness:browser-open', (notice: { lease?: unknown; url?: unknown }) => {
    if (typeof notice?.lease !== 'string' || typeof notice.url !== 'string') return
    // A notice for a lease without listeners is dropped; unlike session requests, it isn't kept
    // for later.
    for (const listener of [...(leases.get(notice.lease) ?? [])]) listener(notice.url)
  })
  host.expose('vavDesktop', {
    protocolVersion: 1,
    deviceInfo: () => `${host.system.platform}/${host.system.arch}`,
    browser: {
      acquire: (workspace: unknown) => invoke('morvia-harness:browser-acquire', workspace),
      release: (lease: unknown) => invoke('morvia-harness:browser-release', lease),
      onOpenRequested(lease: string, listener: Listener<string>) {
        // The listeners of one lease share a set, which is created with the first of them.
        const group = leases.get(lease) ?? new Set()
        leases.set(lease, group)
        const off = listen(group, listener)
        return () => {
          off()
          // The entry goes with its last listener, so ended leases don't pile up in the map.
          if (group.size === 0) leases.delete(lease)
        }
      },
    },
  })
  host.expose('__VAV_DIRECTORY_PICKER__', { pick: () => invoke('morvia-harness:directory-pick') })
  host.expose('__VAV_HOST_PATHS__', { pathFor: (file: unknown) => host.pathForFile(file) })
  host.expose('vavOnboarding', {
    hasApiKey: () => invoke('morvia-harness:credential-presence'),
    setActive: () => {},
  })
  host.expose('__VAV_LOCALE__', {
    read: () => ({ languages: ['zh-CN'], preference: null }),
    // The locale above is fixed, so the listener is dropped and the returned function has nothing
    // to remove.
    onChange: () => () => {},
  })
  host.expose('vavPlatform', {
    open: (page: unknown, rect: unknown) => invoke('vav-platform:open', page, rect),
    setBounds: (rect: unknown) => invoke('vav-platform:bounds', rect),
    close: () => invoke('vav-platform:close'),
  })

  showNavigationTooltip(host)
}

/** `width`: the view's, in the unit of `x` and `y`. This page may be zoomed otherwise than the window's. */
type Tooltip = { label: string; x: number; y: number; width?: number }

/** The window's sidebar shows its tooltips in this page, because the view would cover them. */
function showNavigationTooltip(host: BridgeHost) {
  const id = 'morvia-shell-navigation-tooltip'
  function draw(tooltip: Tooltip | null) {
    // Removed before anything else, so there is at most one tooltip, and a null clears it.
    document.getElementById(id)?.remove()
    if (!tooltip) return
    // If the view is 800 wide in the window's unit and `innerWidth` is 640, the scale is 0.8 and
    // an x of 100 is drawn at 80px.
    const scale = tooltip.width ? innerWidth / tooltip.width : 1
    const element = document.createElement('div')
    element.id = id
    element.ariaHidden = 'true'
    // Set as text, so markup characters in a label are shown as they are.
    element.textContent = tooltip.label
    element.style.cssText = `position: fixed; left: ${tooltip.x * scale}px; top: ${tooltip.y * scale}px; transform: translateY(-50%);
      z-index: 2147483647; pointer-events: none; max-width: 200px; overflow: hidden; text-overflow: ellipsis;
      white-space: nowrap; padding: 6px 12px; border-radius: 8px; background: #2b2622; color: #fff;
      font: 400 14px/20px system-ui, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif`
    document.body.append(element)
  }
  // After a quick move into this page the window still takes its entry for hovered.
  addEventListener('pointermove', () => draw(null))
  host.on('morvia-harness:navigation-tooltip', (input: Tooltip | null) => {
    const isValid =
      typeof input?.label === 'string' &&
      input.label.length <= 32 &&
      Number.isFinite(input.x) &&
      Number.isFinite(input.y)
    const next = isValid ? input : null
    // `draw` needs `document.body`, which may not exist while the document is still loading.
    // Waiting messages are drawn in their order of arrival, so the latest one remains.
    if (document.readyState !== 'loading') draw(next)
    else addEventListener('DOMContentLoaded', () => draw(next), { once: true })
  })
}
