import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { UpdateState } from '#common/bridge/index.ts'
import { address, browserJourney } from './browser.ts'

/** Stands in for the program, which has no updates to offer: the test sends its events through `program`. */
function pretendProgram() {
  const program = new EventTarget()
  const user = { id: 'a'.repeat(32), phone_masked: '138****0001' }
  const answers: Record<string, unknown> = {
    getSession: { generation: 1, user, reason: 'login' },
    getUpdateState: { status: 'idle', currentVersion: '2.3.0' },
    checkForUpdate: { status: 'checking' },
    cloudRequest: { cloudError: { status: 503, message: '云端连接中断' } },
  }
  const asked: string[] = []
  const answer = (name: string) => (listener: (value: unknown) => void) => {
    asked.push(name)
    if (!name.startsWith('on')) return Promise.resolve(answers[name] ?? null)
    program.addEventListener(name, event => listener((event as CustomEvent).detail))
    return () => {}
  }
  const dovrelDesktop = new Proxy({}, { get: (_, name: string) => answer(name) })
  Object.assign(window, { dovrelDesktop, program, asked })
}

const tell = (page: Page, event: string, detail: object) =>
  page.evaluate(
    ([name, sent]) =>
      (window as unknown as { program: EventTarget }).program.dispatchEvent(new CustomEvent(name, { detail: sent })),
    [event, detail] as const,
  )
const asked = (page: Page) => page.evaluate(() => (window as unknown as { asked: string[] }).asked)

browserJourney('an update is put off, asked for, and followed to its end', async ({ page }) => {
  await page.addInitScript(pretendProgram)
  await page.goto(`${address}index.html`)
  await page.getByText('今天，想创作什么内容？').waitFor()
  const dialog = page.getByRole('dialog', { name: '版本更新' })
  const publish = (state: Partial<UpdateState>) => tell(page, 'onUpdateState', { currentVersion: '2.3.0', ...state })
  const press = (name: string) => dialog.getByRole('button', { name }).click()

  await publish({ status: 'available', version: '2.4.0' })
  await dialog.getByText('Morvia AI 有新版本').waitFor()
  await press('稍后')
  await publish({ status: 'available', version: '2.4.0' })
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('menuitem', { name: '检查更新' }).click()
  expect(await dialog.count()).toBe(0)
  expect(await asked(page)).toContain('checkForUpdate')
  await publish({ status: 'available', version: '2.4.0', manual: true })
  await dialog.waitFor()

  await tell(page, 'onSessionChanged', { generation: 2, user: null, reason: 'logout' })
  await page.getByRole('button', { name: '我已知晓，继续' }).click()
  await press('立即更新')
  expect(await asked(page)).toContain('installUpdate')
  for (const [state, sentence] of [
    [{ status: 'downloading', progress: 41.6 }, '42%'],
    [{ status: 'preparing' }, '正在准备安装'],
    [{ status: 'saving' }, '正在保存当前工作'],
    [{ status: 'installing' }, '完成后会自动打开客户端。'],
  ] as const) {
    await publish(state)
    await page.keyboard.press('Escape')
    await dialog.getByText(sentence).waitFor()
    expect(await dialog.getByRole('button').count()).toBe(0)
  }

  for (const [state, sentence, button] of [
    [{ status: 'error', errorPhase: 'install', error: '当前工作未能保存，请先保存后重试' }, '更新暂未完成', '重新检查'],
    [{ status: 'unavailable' }, '当前设备暂无可用更新', '我知道了'],
    [{ status: 'current' }, '当前已是最新版本', '我知道了'],
  ] as const) {
    await publish({ ...state, manual: true })
    await dialog.getByText(sentence).waitFor()
    await press(button)
  }
  await dialog.waitFor({ state: 'detached' })
})
