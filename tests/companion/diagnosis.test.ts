import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey.ts'
import { button, openTab, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

const shot = (program: RunningProgram, name: string) =>
  takePictures(program, undefined, (picture, width, faults) => {
    savePicture(`/tmp/diag-${name}-${width}.png`, picture)
    console.log(name, width, faults.join(' | '))
  })

/** The questions that the mentor was ever asked. */
function questionsOf({ userData }: RunningProgram): unknown[] {
  const accounts = join(userData, 'business-helper/accounts')
  const [home = ''] = readdirSync(accounts)
  return Object.keys(JSON.parse(readFileSync(join(accounts, home, 'mentor-agent-index-v1.json'), 'utf8')).requests)
}

hurriedJourney('an account is captured, understood, and turned into next week’s topics', patient, async ({ program }) => {
  const { page } = program
  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  await page.evaluate(() => location.assign('#/ip-companion/center'))
  await openTab(program, '账号诊断')
  await said(program, '了解账号，再决定下一条内容')
  await shot(program, 'empty')
  await page.getByLabel('账号 ID 或主页链接').fill('https://example.com/user/xiaoman-bakery')
  await press(program, '连接并采集')
  await page.getByText(/本次 40 条作品/).waitFor()
  await shot(program, 'captured')
  await openTab(program, '已发布作品')
  await press(program, '读取下一页作品')
  await page.getByText(/本次 60 条作品/).waitFor()
  await shot(program, 'works')
  await openTab(program, '行动建议')
  await press(program, '导师深度诊断')
  await page.getByRole('checkbox').first().check({ timeout: 120000 })
  await shot(program, 'actions')
  await openTab(program, '数据与洞察')
  await shot(program, 'insights')
  await page.getByRole('button', { name: '生成 10 条改进选题' }).first().scrollIntoViewIfNeeded()
  await shot(program, 'insights2')
  await press(program, '生成 10 条改进选题')
  await press(program, '生成 10 条选题')
  await page.getByRole('checkbox', { name: /^选择选题/ }).first().check()
  await page.getByRole('checkbox', { name: /^选择选题/ }).nth(1).check()
  await shot(program, 'candidates')
  await press(program, '添加到内容日历')
  await expect.poll(() => page.getByRole('button', { name: /^查看选题/ }).count()).toBe(2)
  await shot(program, 'week')
  expect(questionsOf(program)).toHaveLength(2)
  expect(await button(program, '周').count()).toBe(1)
})
