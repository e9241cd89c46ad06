import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import type { BrandImageCategory, UploadKind } from '#common/bridge/records.ts'
import { type ProgramOptions, type RunningProgram, samples, startProgram } from './program.ts'

/** A user's actions on any screen. Independent of the test runner, since the bench and the tools use them, too. */

/** A clock for the local cloud that runs ten times as fast, so that its jobs finish sooner. */
export function hurriedClock() {
  const start = Date.now()
  return () => start + (Date.now() - start) * 10
}

/** Starts the program with a signed-in user and a cloud with a fast clock. */
export async function startHurried(options: ProgramOptions = {}): Promise<RunningProgram> {
  const program = await startProgram({ ...options, clock: hurriedClock() })
  await program.signIn()
  return program
}

/** Makes the page poll its jobs ten times as often, until it is reloaded. */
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

/** Opens a step of the current digital-human video. */
export async function openStep(program: RunningProgram, step: string): Promise<void> {
  await goTo(program, '数字人视频')
  await program.page.waitForURL(/#\/industry/)
  await goTo(program, step)
}

/** Uploads a sample file to the user's library, and returns its id. */
export const addSample = (program: RunningProgram, kind: UploadKind, sample: string, name = sample): Promise<string> =>
  program.page.evaluate(
    async ([kind, name, text]) => {
      const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
      const asset = await window.dovrelDesktop?.cloudUpload({ kind, name, bytes })
      return (asset as { id: string }).id
    },
    [kind, name, readFileSync(join(samples, sample), 'base64')] as const,
  )

/** Uploads a sample picture to the user's "图片资料". */
export const addBrandImage = (program: RunningProgram, name: string, category: BrandImageCategory, sample: string) =>
  program.page.evaluate(
    async ([name, category, text]) => {
      const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
      const { user, generation = 0 } = (await window.dovrelDesktop?.getSession()) ?? {}
      const expectedSession = { ownerId: user?.id ?? '', generation }
      await window.dovrelDesktop?.cloudUpload({ kind: 'brand_image', name, category, bytes, expectedSession })
    },
    [name, category, readFileSync(join(samples, sample), 'base64')] as const,
  )

/** Chooses an item of the menu "我的", and waits until the menu has closed. */
export async function chooseInMenu(page: Page, name: string): Promise<void> {
  // The frame may remount until the projects are loaded, which would close the menu.
  await page.locator('.side > nav:not([inert])').waitFor()
  await page.getByRole('button', { name: /^我的( |$)/ }).click()
  await page.getByRole('menuitem', { name }).click()
  await page.locator('[role="menu"]').waitFor({ state: 'detached' })
}

/** Ends the session as a sign-in on another computer does: the cloud accepts it no longer. */
export async function expireSession(program: RunningProgram): Promise<void> {
  const { cloud } = program
  cloud.order({ do: 'answer', path: '/v1/auth/refresh', when: 'before', status: 401 })
  cloud.order({ do: 'expire', id: await program.owner() })
  await program.call('getSession')
  await said(program, '账号已在另一台电脑登录，或登录已失效，请重新登录')
}

/** Pastes a picture into a text field, with the text that was copied along with it. */
export const pastePicture = (field: Locator, text = ''): Promise<void> =>
  field.evaluate(
    (element, [photo, text]) => {
      const clipboardData = new DataTransfer()
      const bytes = Uint8Array.from(atob(photo), letter => letter.charCodeAt(0))
      clipboardData.items.add(new File([bytes], 'image.png', { type: 'image/png' }))
      if (text) clipboardData.setData('text/plain', text)
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      // The browser itself pastes only for a real key press.
      if (element.dispatchEvent(event)) document.execCommand('insertText', false, text)
    },
    [readFileSync(join(samples, 'photo.jpg'), 'base64'), text] as const,
  )
