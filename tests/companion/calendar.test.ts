import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney as journey } from '../support/journey.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const openCalendar = async ({ page }: RunningProgram) => {
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  await page.getByRole('heading', { name: /^\d{4}年\d+月/ }).waitFor()
}
const topic = ({ page }: RunningProgram, title: string) =>
  page.getByRole('button', { name: `查看选题：${title}`, exact: true })

/** What lies in the homes of the agent hosts: one that was started leaves its own files there. */
function hostFiles({ userData }: RunningProgram): string[] {
  const accounts = join(userData, 'business-helper/accounts')
  return readdirSync(accounts).flatMap(name => readdirSync(join(accounts, name)))
}

journey('a copy of the library becomes a topic, a copy of its own, and a published one', async ({ program }) => {
  const { page } = program
  await openCalendar(program)
  await press(program, '手动添加')
  await press(program, '保存到日历')
  await said(program, '请填写选题标题')
  await page.getByLabel('选题标题').fill('第一炉面包几点出炉')
  await page.getByRole('checkbox', { name: '创作类型：探店视频' }).check()
  await press(program, '保存到日历')
  await topic(program, '第一炉面包几点出炉').waitFor()

  await goTo(program, '数字人视频')
  await page.getByRole('link', { name: '爆款参考' }).click()
  await press(program, '设置我的行业')
  await page.getByRole('dialog').getByRole('button', { name: '烘焙' }).click()
  await press(program, '保存行业')
  await page.getByRole('button', { name: /^01/ }).click()
  const dialog = page.getByRole('dialog', { name: '复刻爆款文案' })
  const original = await dialog.locator('.spoken-copy').innerText()
  await press(program, '加入日历')
  const title = await page.getByLabel('选题标题').inputValue()
  await page.getByRole('checkbox', { name: '创作类型：文案创作' }).check()
  await press(program, '保存到日历')
  await button(program, '已加入日历').waitFor()

  await openCalendar(program)
  await topic(program, title).click()
  await press(program, '文案创作：去生成')
  await press(program, '仿写')
  expect(await page.getByLabel('参考原文').inputValue()).toBe(original)
  await press(program, '开始创作')
  await page.getByRole('textbox', { name: '文案内容' }).waitFor()

  await openCalendar(program)
  await topic(program, title).click()
  await button(program, '文案创作：查看成果').waitFor()
  await press(program, '关闭弹窗')
  await press(program, '管理选题')
  await page.getByRole('checkbox', { name: '记录已发布 · 文案' }).check()

  await program.restart()
  await openCalendar(program)
  await program.page.getByRole('checkbox', { name: '选题', exact: true }).uncheck()
  await program.page.getByRole('checkbox', { name: '已生成' }).uncheck()
  await topic(program, title).waitFor()
  expect(await topic(program, '第一炉面包几点出炉').count()).toBe(0)
  expect(hostFiles(program)).toEqual(['ip-companion'])
})
