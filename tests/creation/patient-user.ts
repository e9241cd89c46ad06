import { pause } from '#common/waiting.ts'
import { storageKeys } from '#ui/creation/model/projects/storage.ts'
import type { RunningProgram } from '../support/program.ts'

/** A simulated user who keeps pressing the right buttons until a result appears. Independent of the test runner. */

/** A result that the user waits for. */
export type Sight = {
  /** The route of the screen where it is ordered. */
  screen: string
  /** The labels of the buttons that lead to it. The first enabled one is pressed. */
  buttons: readonly (string | RegExp)[]
  /** Its path in the open project's draft, such as "workflow.title", or the element that shows it. */
  result: string | { element: string }
}

/** `before`: the result when the user began to wait. Without it nothing is pressed. */
type Glance = Sight & { drafts: string; selected: string; before?: string }

/** Runs in the page synchronously, so that nothing can change between reading the result and pressing a button. */
function glance({ screen, buttons, result, drafts, selected, before }: Glance): string | null {
  function press(name: string | RegExp): boolean {
    const isMeant = (label: string | null) => (typeof name === 'string' ? label === name : name.test(label ?? ''))
    const button = [...document.querySelectorAll<HTMLElement>('button, [role=menuitem]')].find(
      each =>
        [each.textContent.trim(), each.ariaLabel].some(isMeant) &&
        each.checkVisibility() &&
        !each.matches(':disabled, [aria-disabled=true]') &&
        !each.closest('[inert], [aria-hidden=true]'),
    )
    // Menus open on pointerdown, tabs on mousedown.
    button?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    button?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    button?.click()
    return button !== undefined
  }
  const stored: { draft: unknown } = JSON.parse(localStorage.getItem(drafts + localStorage.getItem(selected)) ?? '{}')
  const inDraft = (path: string) =>
    path.split('.').reduce<unknown>((part, name) => (part as Record<string, unknown> | undefined)?.[name], stored.draft)
  const found = typeof result === 'string' ? inDraft(result) : document.querySelector(result.element)?.textContent
  const seen = String(found ?? '')
  if (before === undefined) return seen

  if (press('重新读取') || !document.querySelector('main')) return null
  if (document.querySelector('main[inert], nav[inert]')) return null
  if (location.hash !== `#${screen}`) {
    location.hash = screen
    return null
  }
  if (seen === '' || seen === before) buttons.some(press)
  return seen
}

async function glanceAt(program: RunningProgram, { screen, buttons, result }: Sight, before?: string) {
  const owner = await program.owner()
  const places = { drafts: storageKeys.projectDraft(owner), selected: storageKeys.selectedProject(owner) }
  return program.page.evaluate(glance, { screen, buttons, result, ...places, before })
}

/** The present result; an empty text when there is none. */
export const storedResult = async (program: RunningProgram, sight: Sight) => (await glanceAt(program, sight)) ?? ''

/** Opens the screen, and presses a button there while the result is still `before`. Null: the screen isn't ready. */
export const pressOn = (program: RunningProgram, sight: Sight, before: string) => glanceAt(program, sight, before)

/** Opens a screen, and waits until its project is loaded. */
export async function open(program: RunningProgram, screen: string): Promise<void> {
  const nothing = { screen, buttons: [], result: '' }
  const giveUp = Date.now() + 60_000
  for (let calm = 0; calm < 3; await pause(50)) {
    calm = (await pressOn(program, nothing, '')) === null ? 0 : calm + 1
    if (Date.now() > giveUp) throw new Error(`${screen} can't be used`)
  }
}
