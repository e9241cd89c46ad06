/*
 * Keeps a step drawn over a page that goes on changing. Creating an overlay or calling `update`
 * runs `draw`, which rebuilds the tip and then calls `layout`; changes of the page, resizing and
 * scrolling go through `schedule`, which asks for a `layout` alone. Buttons and Escape go through
 * `act`, which waits for the caller and then draws again unless the overlay has been destroyed.
 * The current overlay is held in a global, so that a new one can destroy the old one first.
 */
import { type Box, createShade, holeOf } from '#ui/kit/parts/over/shade.ts'
import { tipPlace } from './tip-place.ts'

/**
 * Shows one step of the tour: a shade with cut-outs around the explained elements, and a tip with buttons. All clicks
 * go to the caller. It is also built as a plain script that runs in the helper's own page.
 */

export type TourAction = 'next' | 'previous' | 'skip' | 'edit'

export type OverlayOptions = {
  title: string
  description: string
  /** Replaces the description. */
  status?: string
  /**
   * With `native`, the first selector that finds something visible is the only one used; otherwise
   * the matches of all selectors are cut out.
   */
  selectors?: readonly string[]
  /**
   * Counted from 0: step 1 of 5 is shown as 2/5.
   */
  step: number
  total: number
  logo?: string
  /** Runs inside the helper's own page. */
  native?: boolean
  /** Shows only the shade around the elements, without the tip. */
  shellOnly?: boolean
}

export type Overlay = { update(options: OverlayOptions): void; destroy(): void }

declare global {
  var __morviaOnboardingOverlay: Overlay | undefined
}

const MARGIN = 4
/** What lies above the tour in the window, and gets the keys. */
const OPEN_ABOVE = ':is([role="dialog"], [role="alertdialog"], [role="menu"])[data-state="open"]'

export function createOnboardingOverlay(first: OverlayOptions, onAction: (action: TourAction) => unknown): Overlay {
  // Has to come before the focus is read below: destroying the old overlay gives the focus back,
  // so that the new one doesn't remember a button of the removed tip.
  globalThis.__morviaOnboardingOverlay?.destroy()
  let options = first
  let destroyed = false
  // The requested animation frame, or 0 if there is none.
  let frame = 0
  let acting = false
  let scrolledTo: Element | null = null
  let tip: HTMLElement | null = null
  const focused = document.activeElement
  // The `inert` value of each element before it was changed here, for `destroy` to put back.
  const made = new Map<HTMLElement, boolean>()

  const root = document.createElement('div')
  root.id = 'morvia-onboarding'
  root.dataset.morviaOnboarding = 'true'
  const shade = createShade(root)
  document.body.append(root)

  function targets(): Element[] {
    // A set, so that an element matched by two selectors gets one cut-out.
    const found = new Set<Element>()
    for (const selector of options.selectors ?? []) {
      for (const element of document.querySelectorAll(selector)) {
        const { width, height } = element.getBoundingClientRect()
        if (width > 0 && height > 0) found.add(element)
      }
      if (options.native && found.size) break
    }
    return [...found]
  }

  function holdBackground() {
    for (const element of document.body.children) {
      if (!(element instanceof HTMLElement) || element === root || element.matches('script, style')) continue
      // Only the first value is recorded. By the next layout the element is inert because of this
      // function, and storing that would leave it inert after the tour.
      if (!made.has(element)) made.set(element, element.inert)
      // Setting it again would count as a change of the page, which is answered by a new layout.
      if (!element.inert) element.inert = true
    }
  }

  function layout() {
    frame = 0
    // `draw` calls `layout` directly, which clears the number of a frame that may still be
    // waiting. `destroy` can't cancel such a frame, so it ends here.
    if (destroyed) return
    if (options.native && !options.shellOnly) holdBackground()
    const area = root.getBoundingClientRect()
    const found = targets()
    const [main] = found
    if (main && main !== scrolledTo) {
      const { top, bottom } = main.getBoundingClientRect()
      if (top < area.top || bottom > area.bottom) {
        // Scrolls only once, so that the user can scroll away.
        scrolledTo = main
        // Must be instant: the rectangles for the cut-outs are read right afterwards, and a smooth
        // scroll would still be moving them.
        main.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' })
      }
    }
    const holes = found
      .map(element => holeOf(element.getBoundingClientRect(), area, options.shellOnly ? 0 : MARGIN))
      .filter((hole): hole is Box => hole !== null)
    shade.draw(area, holes, !options.shellOnly)
    if (!tip) return
    const { x, y } = tipPlace(area, { width: tip.offsetWidth, height: tip.offsetHeight }, holes, options.step === 1)
    tip.style.left = `${x}px`
    tip.style.top = `${y}px`
  }
  const schedule = () => {
    // Several changes before the next frame lead to one layout.
    if (!frame && !destroyed) frame = requestAnimationFrame(layout)
  }

  async function act(action: TourAction) {
    if (acting && action !== 'skip') return
    acting = true
    // Skipping stays possible while the caller is still working, for example on a slow navigation.
    for (const button of tip?.querySelectorAll<HTMLButtonElement>('[data-tour-action]') ?? []) {
      button.disabled = button.dataset.tourAction !== 'skip'
    }
    try {
      await onAction(action)
    } catch {
      // The tip stays open for another attempt.
    }
    if (destroyed) return
    acting = false
    // Replaces the tip whose buttons were disabled, also after a failure.
    draw()
  }

  function button(text: string, action: TourAction, look: string) {
    const element = document.createElement('button')
    element.type = 'button'
    element.className = look
    element.dataset.tourAction = action
    element.textContent = text
    element.onclick = () => act(action)
    return element
  }

  function makeTip(): HTMLElement {
    const { title, description, status, step, total, logo } = options
    const section = document.createElement('section')
    section.className = 'tour-tip'
    section.dataset.step = String(step)
    for (const [name, value] of Object.entries({
      role: 'dialog',
      'aria-modal': 'true',
      'aria-labelledby': 'morvia-onboarding-title',
      'aria-describedby': 'morvia-onboarding-description',
      'data-morvia-onboarding': 'true',
    })) {
      section.setAttribute(name, value)
    }
    const header = document.createElement('header')
    const heading = document.createElement('h2')
    heading.id = 'morvia-onboarding-title'
    heading.textContent = title
    const close = button('×', 'skip', 'close')
    close.ariaLabel = '跳过引导'
    if (step === 0 && logo) header.append(Object.assign(new Image(34, 34), { src: logo, alt: '' }))
    header.append(heading, close)
    const text = document.createElement('p')
    text.id = 'morvia-onboarding-description'
    // An empty status falls back to the description too.
    text.textContent = status || description
    section.append(header, text)
    if (step === 1 && !status) section.append(button('先填写上下文', 'edit', 'link'))

    const footer = document.createElement('footer')
    const place = document.createElement('span')
    place.append(`${step + 1}/${total}`, button('跳过', 'skip', 'quiet'))
    const actions = document.createElement('span')
    if (step > 0) actions.append(button('上一步', 'previous', 'secondary'))
    // Both texts send `next`; the controller completes the tour when it comes from the last step.
    actions.append(button(step === total - 1 ? '完成引导' : '下一步', 'next', 'primary'))
    footer.append(place, actions)
    section.append(footer)
    return section
  }

  function draw() {
    root.dataset.native = String(options.native === true)
    // Without a tip the shade lets clicks through: the helper's view, which shows it, may lie below.
    root.inert = options.shellOnly === true
    tip?.remove()
    tip = options.shellOnly ? null : makeTip()
    if (tip) root.append(tip)
    // The tip must already be in the document, as its measured size would otherwise be 0.
    layout()
    tip?.querySelector<HTMLElement>('[data-tour-action="next"]')?.focus({ preventScroll: true })
  }

  function onKey(event: KeyboardEvent) {
    if (!tip || (!options.native && document.querySelector(OPEN_ABOVE))) return
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopImmediatePropagation()
      act('skip')
    }
    if (event.key !== 'Tab') return
    // During an action only the two skip buttons are enabled, so Tab goes round between them.
    const buttons = [...tip.querySelectorAll<HTMLElement>('button:enabled')]
    // Tab on the last button goes to the first, Shift+Tab the other way. Between the ends the
    // browser moves the focus itself.
    const [from, to] = event.shiftKey ? [buttons[0], buttons.at(-1)] : [buttons.at(-1), buttons[0]]
    if (document.activeElement !== from) return
    event.preventDefault()
    to?.focus()
  }

  const tree = new MutationObserver(records => {
    // Changes inside the overlay are ignored, since a layout sets styles there and would otherwise
    // cause the next one.
    if (records.some(({ target }) => !root.contains(target))) schedule()
  })
  tree.observe(document.body, { childList: true, subtree: true, attributes: true })
  const sizes = new ResizeObserver(schedule)
  sizes.observe(document.documentElement)
  addEventListener('resize', schedule)
  // Scroll events of inner containers don't bubble; capturing makes them arrive here as well.
  document.addEventListener('scroll', schedule, true)
  document.addEventListener('keydown', onKey, true)

  const overlay: Overlay = {
    update(next) {
      options = next
      draw()
    },
    destroy() {
      if (destroyed) return
      destroyed = true
      cancelAnimationFrame(frame)
      tree.disconnect()
      sizes.disconnect()
      removeEventListener('resize', schedule)
      document.removeEventListener('scroll', schedule, true)
      document.removeEventListener('keydown', onKey, true)
      // Comes before the focus is moved, as an inert element can't take it.
      for (const [element, inert] of made) element.inert = inert
      root.remove()
      if (globalThis.__morviaOnboardingOverlay === overlay) globalThis.__morviaOnboardingOverlay = undefined
      // In the helper's page the user goes on in its text field.
      const next = options.native ? targets()[0] : focused
      const mayFocus = next instanceof HTMLElement && next.isConnected && !next.closest('[inert]')
      if (mayFocus) next.focus({ preventScroll: true })
    },
  }
  globalThis.__morviaOnboardingOverlay = overlay
  draw()
  return overlay
}
