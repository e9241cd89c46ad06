import { type ProgramOptions, type RunningProgram, startProgram } from './program.ts'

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
