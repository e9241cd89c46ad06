import { join } from 'node:path'
import type { FrameLocator } from 'playwright-core'
import { type RunningProgram, samples } from '../support/program.ts'

/** User actions in the poster workspace, a page in a frame. Without the test runner, for benchmarks. */

export const poster = ({ page }: RunningProgram): FrameLocator => page.frameLocator('iframe[title="海报获客创作区"]')

export const posterButton = (program: RunningProgram, name: string | RegExp) =>
  poster(program).getByRole('button', { name, exact: true })
export const pressPoster = (program: RunningProgram, name: string | RegExp) => posterButton(program, name).click()

/** Has the workspace poll for its posters every 0.3 seconds instead of 4. */
export const hurryPosters = (program: RunningProgram): Promise<void> =>
  poster(program)
    .getByRole('heading', { level: 1 })
    .evaluate(() => {
      const { setTimeout: wait } = window
      Object.assign(window, { setTimeout: (work: () => void, ms = 0) => wait(work, ms === 4000 ? 300 : ms) })
    })

/** Opens the workspace at a step, without the way that leads there, and hurries it. */
export async function openPosters(program: RunningProgram, scene: string, step = 'setup'): Promise<void> {
  await program.page.evaluate(to => location.assign(to), `#/poster/${scene}/${step}`)
  await hurryPosters(program)
}

/** Fills a slot of the form with a picture from this machine. */
export async function choosePicture(program: RunningProgram, slot: string | RegExp, sample: string): Promise<void> {
  await pressPoster(program, slot)
  const chooser = program.page.waitForEvent('filechooser')
  await pressPoster(program, '选择图片')
  await (await chooser).setFiles(join(samples, sample))
  await pressPoster(program, '添加')
}
