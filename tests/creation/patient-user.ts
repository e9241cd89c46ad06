import { pause } from '#common/waiting.ts'
import { storageKeys } from '#ui/creation/model/projects/storage.ts'
import type { RunningProgram } from '../support/program.ts'

/** Somebody who waits for something, and presses whatever brings it nearer. Free of the test runner. */

/** What the user waits for. */
export type Sight = {
  /** The address of the screen where it is ordered. */
  screen: string
  /** What leads to it, by the words on it: the first that can be pressed is. */
  buttons: readonly string[]
  /** Where it stands in the draft of the open project, such as "workflow.title". */
  result: string
}

/** `before`: what was there when the user began to wait. Without it nothing is pressed. */
type Glance = Sight & { drafts: string; selected: string; before?: string }

/** Runs in the page at one go: between the look and the press nothing can arrive. */
function glance({ screen, buttons, result, drafts, selected, before }: Glance): string | null {
  function press(name: string): boolean {
    const button = [...document.querySelectorAll<HTMLElement>('button, [role=menuitem]')].find(
      each =>
        [each.textContent?.trim(), each.ariaLabel].includes(name) &&
        each.checkVisibility() &&
        !each.matches(':disabled, [aria-disabled=true]') &&
        !each.closest('[inert], [aria-hidden=true]'),
    )
    // Menus open before the button is let go.
    button?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    button?.click()
    return button !== undefined
  }
  const stored: { draft: unknown } = JSON.parse(localStorage.getItem(drafts + localStorage.getItem(selected)) ?? '{}')
  const found = result
    .split('.')
    .reduce<unknown>((part, name) => (part as Record<string, unknown> | undefined)?.[name], stored.draft)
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

/** The result as the open project's draft has it now; empty where it has none. */
export const storedResult = async (program: RunningProgram, sight: Sight) => (await glanceAt(program, sight)) ?? ''

/** Goes on to the screen, and presses there while the result is no other than `before`. Null: there is nothing to see. */
export const pressOn = (program: RunningProgram, sight: Sight, before: string) => glanceAt(program, sight, before)

/** Goes to a screen, and waits until it has the project that it needs. */
export async function open(program: RunningProgram, screen: string): Promise<void> {
  const nothing = { screen, buttons: [], result: '' }
  const giveUp = Date.now() + 60_000
  for (let calm = 0; calm < 3; await pause(50)) {
    calm = (await pressOn(program, nothing, '')) === null ? 0 : calm + 1
    if (Date.now() > giveUp) throw new Error(`${screen} can't be used`)
  }
}
