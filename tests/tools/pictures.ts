import { writeFileSync } from 'node:fs'
import type { Frame } from 'playwright-core'
import { type RunningProgram, startProgram } from '../support/program.ts'
import { audit, barriers } from './audit.ts'

export const sizes = [
  { width: 1680, height: 978 },
  { width: 1000, height: 700 },
] as const

/** Starts the program with a signed-in user. */
export async function startDemo(): Promise<RunningProgram> {
  const program = await startProgram()
  await program.signIn()
  return program
}

/** Opens a route, or keeps the current one, and passes a screenshot and its faults to `save` for each window size. */
export async function takePictures(
  program: RunningProgram,
  route: string | undefined,
  save: (picture: Buffer, width: number, faults: string[]) => void,
): Promise<void> {
  const { page } = program
  if (route !== undefined) await page.evaluate(to => location.assign(to), `#${route}`)
  for (const size of sizes) {
    await page.setViewportSize(size)
    await settled(page)
    const faults: string[] = []
    for (const frame of await runningFrames(page))
      faults.push(...(await frame.evaluate(audit)), ...(await barriers(frame)))
    save(await page.screenshot(), size.width, faults)
  }
}

/** Waits for the business helper, if this is its screen, and for the end of all requests and animations: some seconds. */
export async function settled(page: RunningProgram['page']) {
  const helper = page.locator('.agent-workspace')
  if (await helper.count())
    await helper.and(page.locator('[data-onboarding-status="ready"]')).waitFor({ timeout: 30_000 })
  await page.waitForLoadState('networkidle', { timeout: 5000 }).catch(() => {})
  for (const frame of await runningFrames(page)) await frameSettled(frame)
}

/**
 * The frames in which scripts can be evaluated. Articles are shown in sandboxed ones, where that would never return.
 */
async function runningFrames(page: RunningProgram['page']): Promise<Frame[]> {
  const frames: Frame[] = []
  for (const frame of page.frames()) {
    const sandbox = frame.parentFrame() && (await (await frame.frameElement()).getAttribute('sandbox'))
    if (typeof sandbox !== 'string' || sandbox.includes('allow-scripts')) frames.push(frame)
  }
  return frames
}

async function frameSettled(frame: Frame) {
  await frame.waitForFunction(() => !document.querySelector('.face.loading'), null, { timeout: 5000 }).catch(() => {})
  await frame.evaluate(async () => {
    await document.fonts.ready
    const running = () => document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity)
    await Promise.race([
      Promise.allSettled(running().map(({ finished }) => finished)),
      new Promise(resolve => setTimeout(resolve, 2000)),
    ])
    await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  })
}

export const savePicture = (path: string, picture: Buffer) => writeFileSync(path, picture)
