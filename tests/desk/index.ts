import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { hurriedClock } from '../support/moves.ts'
import { dist, type RunningProgram, startProgram } from '../support/program.ts'
import { addSample } from '../support/samples.ts'

/** A copy of the built program whose page has the desk among its screens. What is built for users never has it. */
async function buildDesk(): Promise<string> {
  const root = process.cwd()
  mkdirSync(join(root, '.cache'), { recursive: true })
  const folder = mkdtempSync(join(root, '.cache/desk-'))
  for (const part of ['package.json', 'icons', dist]) cpSync(join(root, part), join(folder, part), { recursive: true })
  // The bundler follows this variable, which the test runner has set: the page would get its libraries' debugging builds.
  const { NODE_ENV = 'production' } = process.env
  process.env.NODE_ENV = 'production'
  await build({
    ...{ configFile: false, logLevel: 'error', publicDir: false, root: join(root, 'tests/desk'), base: './' },
    build: {
      outDir: join(folder, dist, 'ui'),
      emptyOutDir: true,
      target: 'es2023',
      modulePreload: { polyfill: false },
    },
  }).finally(() => Object.assign(process.env, { NODE_ENV }))
  return folder
}

/** The program with its desk, and a cloud in which time flies. */
export async function startDesk(): Promise<RunningProgram> {
  const folder = await buildDesk()
  const program = await startProgram({ folder, clock: hurriedClock() })
  const stop = async () => {
    const code = await program.stop()
    rmSync(folder, { recursive: true, force: true })
    return code
  }
  return Object.create(program, { stop: { value: stop } })
}

/** Goes to the desk once a project is open. */
export async function openDesk({ page }: RunningProgram): Promise<void> {
  await page.evaluate(() => {
    location.hash = '#/desk'
  })
  await page.waitForFunction(() => window.desk?.workspace.active && window.desk.workflow.hydrated)
}

export const press = ({ page }: RunningProgram, name: string) => page.getByRole('button', { name, exact: true }).click()

/** A digital human that only has to speak. */
export async function beginVideo(program: RunningProgram, copy: string): Promise<void> {
  await openDesk(program)
  const voiceId = await addSample(program, 'voice', 'voice.wav')
  const avatarId = await addSample(program, 'avatar', 'talk.mp4')
  await program.page.evaluate(settings => window.desk.workflow.update(settings), { copy, voiceId, avatarId })
}

/** The open project's workflow. */
export const workflow = ({ page }: RunningProgram) => page.evaluate(() => window.desk.workflow.state)
export const change = ({ page }: RunningProgram, settings: Partial<WorkflowState>) =>
  page.evaluate(settings => window.desk.workflow.update(settings), settings)
