import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { UploadKind } from '#common/bridge/records.ts'
import { type ProgramOptions, type RunningProgram, samples, startProgram } from './program.ts'

/** What a user does on any screen. Free of the test runner: the bench and the tools go this way, too. */

/** A clock for the cloud that runs ten times as fast: what takes it seconds is there at once. */
export function hurriedClock() {
  const start = Date.now()
  return () => start + (Date.now() - start) * 10
}

/** The program with a signed-in user, and a cloud in which time flies. */
export async function startHurried(options: ProgramOptions = {}): Promise<RunningProgram> {
  const program = await startProgram({ ...options, clock: hurriedClock() })
  await program.signIn()
  return program
}

/** The page asks how its work stands every one to three seconds; from now until it is loaded again, ten times as often. */
export const hurryPage = ({ page }: RunningProgram) =>
  page.evaluate(() => {
    const isAsking = (ms: number) => ms >= 1000 && ms <= 3000
    const { setTimeout: wait } = window
    Object.assign(window, { setTimeout: (work: () => void, ms = 0) => wait(work, isAsking(ms) ? ms / 10 : ms) })
  })

export const button = ({ page }: RunningProgram, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true })
export const press = (program: RunningProgram, name: string | RegExp) => button(program, name).first().click()
export const said = ({ page }: RunningProgram, text: string) => page.getByText(text, { exact: true }).first().waitFor()
export const goTo = ({ page }: RunningProgram, step: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByText(step, { exact: true }).click()
export const openTab = ({ page }: RunningProgram, name: string) => page.getByRole('tab', { name }).click()

/** Goes to a step of the digital-human video that is open. */
export async function openStep(program: RunningProgram, step: string): Promise<void> {
  await goTo(program, '数字人视频')
  await program.page.waitForURL(/#\/industry/)
  await goTo(program, step)
}

/** Adds a sample to the user's library and answers its id. */
export const addSample = (program: RunningProgram, kind: UploadKind, sample: string, name = sample): Promise<string> =>
  program.page.evaluate(
    async ([kind, name, text]) => {
      const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
      const asset = await window.dovrelDesktop?.cloudUpload({ kind, name, bytes })
      return (asset as { id: string }).id
    },
    [kind, name, readFileSync(join(samples, sample), 'base64')] as const,
  )

/** Chooses an entry of the menu "我的", and waits for the menu to be gone. */
export async function chooseInMenu(page: Page, name: string): Promise<void> {
  // Until the projects are read the frame may be mounted anew, and an open menu would go with it.
  await page.locator('.side > nav:not([inert])').waitFor()
  await page.getByRole('button', { name: /^我的( |$)/ }).click()
  await page.getByRole('menuitem', { name }).click()
  await page.locator('[role="menu"]').waitFor({ state: 'detached' })
}
