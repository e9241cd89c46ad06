import { writeFileSync } from 'node:fs'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import type { Frame, Page } from 'playwright-core'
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
    const helper = await shownHelper(program)
    const faults: string[] = []
    for (const frame of [...(await runningFrames(page)), ...(helper ? [helper.mainFrame()] : [])])
      faults.push(...(await frame.evaluate(audit)), ...(await barriers(frame)))
    const picture = await page.screenshot()
    save(helper ? await withView(page, helper, picture) : picture, size.width, faults)
  }
}

const helperPlace = '.agent-workspace'

/** The business helper's page, if the current screen shows it. */
export async function shownHelper(program: RunningProgram): Promise<Page | null> {
  const place = program.page.locator(helperPlace)
  if ((await place.count()) === 0) return null
  const ready = program.page.locator(`${helperPlace}[data-onboarding-status="ready"]`)
  if (
    !(await ready
      .waitFor({ timeout: 30_000 })
      .then(() => true)
      .catch(() => false))
  )
    return null
  const helper = await program.helperPage()
  await settled(helper)
  return helper
}

/** Draws the helper's page into the screenshot: a headless window doesn't contain its views. */
async function withView(page: Page, helper: Page, picture: Buffer): Promise<Buffer> {
  const box = await page.locator(helperPlace).boundingBox()
  const [window, view] = await Promise.all([loadImage(picture), loadImage(await helper.screenshot())])
  const canvas = createCanvas(window.width, window.height)
  const context = canvas.getContext('2d')
  context.drawImage(window, 0, 0)
  if (box) context.drawImage(view, box.x, box.y, box.width, box.height)
  return canvas.toBuffer('image/png')
}

/** Waits for the end of all requests and animations, at most a few seconds. */
export async function settled(page: RunningProgram['page']) {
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
