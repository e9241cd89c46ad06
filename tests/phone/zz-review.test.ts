/*
 * Walks one phone session through sign-in, an offline computer, lost answers, a cut and a silent
 * connection, a long name and a beautified video, with a numbered screenshot along the way.
 * Progress is asserted mostly by waiting for texts and buttons, while prompt counts, bubbles and
 * widths are only logged for a person to read. The stages share one page and one conversation, so
 * the positions of the answers depend on their order.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey.ts'
import { addSample } from '../support/samples.ts'
import { isOnline, openPhone } from './phone.ts'

journey('review', patient, async ({ program }) => {
  const { cloud } = program
  const phone = await openPhone(program, program.codeOf)
  const { page, press, shown, home } = phone
  let n = 0
  // The counter is raised first and padded to two digits, so the files sort in the order they were
  // taken: 01-sign-in, 02-offline-sent and so on.
  const shot = async (name: string, full = false) => {
    await page.waitForTimeout(400)
    await page.screenshot({ path: `/tmp/rvp-${String(++n).padStart(2, '0')}-${name}.png`, fullPage: full })
    const wide = await page.evaluate(() => document.documentElement.scrollWidth)
    // A page wider than 390 pixels is logged but doesn't stop the run.
    if (wide > 390) console.log('WIDE', name, wide)
  }
  // Counts what reached the cloud, so a message that was passed on twice shows as one prompt too
  // many.
  const prompts = () => cloud.requests.filter(({ path }) => path === '/v1/assistant/messages').length
  try {
    await home()
    await page.getByLabel('手机号').waitFor()
    await shot('sign-in')
    await page.getByLabel('手机号').fill('13800000001')
    await press('获取验证码')
    await page.getByLabel('验证码').fill(program.codeOf('13800000001'))
    await press('登录')
    await shown('电脑不在线，请在电脑上打开 Morvia AI 并登录')
    await phone.send('离线时写的任务')
    await page.waitForTimeout(1000)
    await shot('offline-sent')
    // The text stays in its field while the computer is offline, so it can be sent below without
    // being typed again.
    expect(await page.getByLabel('任务').inputValue()).toBe('离线时写的任务')

    await program.signIn()
    await isOnline(program)
    await page.getByText('在线', { exact: true }).waitFor()
    await shot('online-cold')
    // the answers get lost; given up; sent again
    let lost = cloud.order({ do: 'lose', when: 'after', times: 'all', path: '/v1/desktop-relay/rpc' })
    await press('发送')
    await shown('结果待确认，正在向电脑查询…')
    await page.waitForTimeout(7000)
    await shot('unclear')
    await press('不再查询')
    // Has to end before the next sending, or that answer would be lost, too.
    lost.end()
    await press('发送')
    await page.getByLabel('消息').waitFor()
    await page.getByRole('button', { name: '复制回答' }).waitFor()
    await shot('helper')
    console.log('PROMPTS', prompts(), await page.locator('.bubble.ours').allInnerTexts())

    // offline while typing in the helper's page
    cloud.order({ do: 'desktop', code: 1011 })
    await page.getByLabel('消息').fill('断线时发的话')
    await press('发送')
    await page.waitForTimeout(600)
    await shot('helper-cut')
    await isOnline(program)
    // nth(1) is the second answer: the message sent during the cut gets it without another press.
    await page.getByRole('button', { name: '复制回答' }).nth(1).waitFor()
    await page.waitForTimeout(1500)
    console.log('PROMPTS', prompts(), await page.locator('.bubble.ours').allInnerTexts())

    // the line falls silent
    const t = Date.now()
    cloud.order({ do: 'desktop' })
    await page.getByLabel('消息').fill('静默时发的话')
    await press('发送')
    await page.waitForTimeout(30000)
    await shot('helper-silent')
    // The silence may last long: after the 30 seconds above, the third answer has up to 150 more.
    await page.getByRole('button', { name: '复制回答' }).nth(2).waitFor({ timeout: 150000 })
    console.log('SILENT back after', Date.now() - t, await page.locator('.bubble.ours').allInnerTexts(), prompts())
    await shot('helper-back')

    await home()
    await page.getByRole('link').first().waitFor()
    await page.getByRole('button', { name: /^管理/ }).first().tap()
    // Eight characters, nine times, make a name of 72.
    await page.getByLabel('名称').fill('一个特别长的名字'.repeat(9))
    await press('重命名')
    await page.waitForTimeout(1500)
    await shot('home-long', true)

    await addSample(program, 'live_video', 'shop.mp4', '门店口播名字很长很长很长很长很长')
    await press('人像美化')
    await page.getByRole('button', { name: /^门店口播/ }).tap()
    await press('查看效果')
    await page.locator('figure img').nth(1).waitFor()
    await shot('portrait', true)
    lost = cloud.order({ do: 'lose', when: 'after', path: '/v1/desktop-relay/rpc' })
    await press('开始美化')
    await page.waitForTimeout(300)
    await shot('portrait-lost', true)
    await shown('美化完成，新视频已在素材里。')
    await shot('portrait-done', true)
    console.log('VIDEOS', await page.locator('.videos .choice').allInnerTexts())
  } catch (error) {
    // Taken here because the finally block closes the phone.
    await shot('failed', true)
    throw error
  } finally {
    await phone.close()
  }
})
