import { type Browser, chromium, type Page } from 'playwright-core'
import { pause } from '#common/waiting.ts'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { letters } from '#platform/shell/systems/linux.ts'
import type { RunningProgram } from '../support/program.ts'

/**
 * A phone with the web page that replaces the app here. Independent of the test runner, since the tools use it, too.
 */
export async function openPhone({ cloud, codeOf }: RunningProgram) {
  const browser: Browser = await chromium.launch({
    executablePath: findChromium(),
    env: { ...process.env, ...letters },
  })
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    acceptDownloads: true,
    locale: 'zh-CN',
  })
  // Calls go through the cloud to the computer and back, which takes long on a busy machine.
  context.setDefaultTimeout(120_000)
  const page: Page = await context.newPage()
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().tap()
  return {
    page,
    press,
    home: () => page.goto(`${cloud.origin}/~phone`),
    shown: (text: string | RegExp) => page.getByText(text).last().waitFor(),
    async signIn(number = '13800000001') {
      await page.goto(`${cloud.origin}/~phone`)
      await page.getByLabel('手机号').fill(number)
      await press('获取验证码')
      await page.getByLabel('验证码').waitFor()
      await page.getByLabel('验证码').fill(codeOf(number))
      await press('登录')
      await page.getByRole('heading', { name: '最近对话' }).waitFor()
    },
    async send(text: string) {
      await page.getByLabel('任务').fill(text)
      await press('发送')
    },
    close: () => browser.close(),
  }
}

export type Phone = Awaited<ReturnType<typeof openPhone>>

/** Waits until the phone can reach the computer. */
export async function isOnline(program: RunningProgram) {
  const late = Date.now() + 120_000
  while ((await program.call('getDesktopRelayState')).state !== 'online') {
    if (Date.now() > late) throw new Error('The computer has not come online')
    await pause(50)
  }
}
