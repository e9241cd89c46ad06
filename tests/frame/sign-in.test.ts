import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { chooseInMenu, expireSession } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const entries = [
  ['数字人视频', '/industry'],
  ['爆款复刻', '/replica'],
  ['探店引流', '/store-visit'],
  ['走心视频', '/heartfelt'],
  ['商品视频', '/product-video'],
  ['创意视频', '/creative'],
  ['实拍剪辑', '/live'],
  ['直播获客', '/live-acquisition'],
  ['海报获客', '/poster/remake/setup'],
  ['公号获客', '/wechat-growth/console'],
  ['AI客服', '/private-conversion'],
  ['生意帮手', '/business-helper'],
  ['Kessa老师', '/mentor'],
  ['导师陪跑', '/ip-companion/center'],
  ['内容日历', '/ip-companion/calendar'],
  ['我的作品', '/my-videos'],
  ['工作台', '/'],
] as const

async function proveNumber({ page, codeOf }: RunningProgram, phone: string) {
  await page.getByLabel('手机号').fill(phone)
  await page.getByRole('button', { name: '获取验证码' }).click()
  await expect.poll(() => codeOf(phone)).not.toBe('')
  // The field for the code is focused automatically, and submitted with its last digit.
  const field = page.locator('[aria-label^="短信验证码"]:enabled:focus')
  await field.waitFor()
  const mistyped = codeOf(phone).replace(/.$/, last => String((Number(last) + 1) % 10))
  for (const goOn of [() => {}, () => field.click()]) {
    await page.keyboard.type(mistyped)
    await page.getByRole('alert').getByText('验证码').waitFor()
    await field.waitFor()
    expect(await field.inputValue()).toBe(mistyped)
    await goOn()
  }
  await page.keyboard.type(codeOf(phone))
}

/** Skips the tour of a new user. It starts a moment after the first screen, so a later step could get under it. */
async function arriveNew(page: Page) {
  await page.getByRole('button', { name: '跳过引导' }).click()
  await page.getByText('今天，想创作什么内容？').waitFor()
}

journey(
  'a new user signs in by code, opens everything in the sidebar, and comes back by WeChat',
  async ({ program }) => {
    const { page, cloud } = program
    await page.getByText('我已知晓，不再显示').click()
    await page.getByRole('button', { name: '我已知晓，继续' }).click()
    await page.getByRole('tab', { name: '验证码登录' }).click()
    await proveNumber(program, '13800000001')
    await arriveNew(page)

    // A short outage of the cloud during a reload isn't shown to the user.
    const trouble = cloud.order({ do: 'answer', path: '/v1/me', when: 'before', status: 503 })
    await page.reload()
    await trouble.met
    const sidebar = page.getByRole('navigation', { name: '主导航' })
    await sidebar.waitFor()

    for (const [name, path] of entries) {
      if (name === 'Kessa老师') await sidebar.getByRole('button', { name: 'IP 导师菜单组' }).click()
      const entry = page.locator('.side').getByRole('link', { name, exact: true })
      await entry
        .or(sidebar.getByRole('button', { name, exact: true }))
        .first()
        .click()
      await page.waitForURL(({ hash }) => hash === `#${path}`)
      await page.locator('.work :is(h1, h2, iframe)').first().waitFor()
      expect(await page.getByText("This page didn't load").count(), name).toBe(0)
    }

    // The focus moves to the new screen's heading, even when another project has to be opened first.
    for (const [name, heading] of Object.entries({ 创意视频: '灵感创意', 直播获客: '直播获客' })) {
      await sidebar.locator('a, button', { hasText: name }).press('Enter')
      await page.locator('.work :is(h1, h2):focus', { hasText: heading }).waitFor()
    }
    await sidebar.getByRole('link', { name: '工作台' }).focus()
    while (await sidebar.locator(':focus').count()) await page.keyboard.press('Tab')
    await page.locator(':focus', { hasText: '我的作品' }).waitFor()
    expect(await page.getByText("This page didn't load").count()).toBe(0)

    await chooseInMenu(page, '联系客服')
    await page.getByRole('button', { name: '绑定账号' }).click()
    await page.getByRole('button', { name: '复制绑定码' }).click()
    await page.getByText('绑定码已复制', { exact: true }).waitFor()
    // Escape closes the dialog, not the notice above it.
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })

    cloud.order({ do: 'lose', path: '/v1/auth/logout', when: 'before' })
    await chooseInMenu(page, '退出登录')
    const failed = page.locator('.toast', { hasText: '退出失败，请检查网络后重试' })
    await failed.waitFor()
    // Notices don't time out while the window has no focus.
    await page.evaluate(() => dispatchEvent(new Event('blur')))
    await chooseInMenu(page, '退出登录')
    await page.getByAltText('微信登录二维码').waitFor()
    const ended = page.getByRole('alert').getByText('账号已在另一台电脑登录，或登录已失效，请重新登录')
    expect(await ended.count()).toBe(0)
    cloud.order({ do: 'sign-in', status: 'needs_phone' })
    await page.getByRole('heading', { name: '绑定手机号' }).waitFor()
    await proveNumber(program, '13900000002')
    // The next user starts on the start screen, not where the last one has stopped.
    await arriveNew(page)
    await chooseInMenu(page, '账号信息')
    await page.getByRole('main').getByText('139****0002').waitFor()
    // The last user's notices are gone.
    expect(await failed.count()).toBe(0)

    // Only the user's own sign-out needs no explanation.
    await expireSession(program)
    // Also in a low window, where the card scrolls.
    const height = 512
    await page.setViewportSize({ width: 911, height })
    expect((await ended.boundingBox())?.y).toBeLessThan(height / 2)
    await page.getByRole('tab', { name: '验证码登录' }).click()
    await page.getByLabel('手机号').fill('13900000002')
    cloud.order({ do: 'answer', path: '/v1/auth/sms/send', when: 'before', status: 503 })
    await page.getByRole('button', { name: '获取验证码' }).click()
    const unsent = page.locator('.message > [role=alert]')
    await unsent.waitFor()
    expect((await unsent.boundingBox())?.y).toBeLessThan(height - 40)
  },
)
