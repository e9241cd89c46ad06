/*
 * Follows one account from its capture through the mentor's diagnosis to topics in the calendar,
 * with a lost request and a look at a competitor on the way. `asked` counts the questions put to
 * the mentor, so that the last check can tell whether any step paid for one too many.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { accountHome, ownerKey } from '#main/helper/runtime.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, openTab, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** The number of questions to the mentor so far. */
async function asked(program: RunningProgram): Promise<number> {
  // Reads the index in the signed-in user's folder and counts the keys of `requests`. It throws if
  // that file doesn't exist yet.
  const home = accountHome(program.userData, ownerKey(await program.owner()))
  const { requests } = JSON.parse(readFileSync(join(home, 'mentor-agent-index-v1.json'), 'utf8'))
  return Object.keys(requests).length
}

hurriedJourney('an account is captured, understood, and turned into new topics', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  await page.evaluate(() => location.assign('#/ip-companion/center'))
  await openTab(program, '账号诊断')
  const account = page.getByLabel('账号 ID 或主页链接')
  await account.fill('https://example.com/user/xiaoman-bakery')
  // The first capture request gets lost, so the screen offers to look up the original one, and
  // that brings the first 40 works.
  cloud.order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/ip-companion/snapshots' })
  await press(program, '连接并采集')
  await press(program, '查询原采集请求')
  await page.getByText(/本次 40 条作品/).waitFor()
  await openTab(program, '已发布作品')
  await press(program, '读取下一页作品')
  await page.getByText(/本次 60 条作品/).waitFor()

  await press(program, '导师深度诊断')
  await said(program, '导师诊断已完成')
  await openTab(program, '行动建议')
  await page.getByRole('checkbox').first().check()
  await openTab(program, '数据与洞察')
  // A look at a competitor takes no paid diagnosis away.
  await account.fill('https://example.com/user/next-door')
  await press(program, '连接并采集')
  await page.getByRole('heading', { name: 'next-door' }).waitFor()
  await account.fill('https://example.com/user/xiaoman-bakery')
  const advice = page.getByRole('listitem').filter({ hasText: '数据事实' }).first()
  // 60 of 60 are the 40 works of the first page and the 20 of the next. The `s` flag lets `.*` run
  // across the line breaks of `innerText`.
  expect(await advice.innerText()).toMatch(/60\/60 条返回有效值.*导师知识依据 · /s)
  await advice.getByRole('button', { name: '生成 10 条改进选题' }).click()

  await press(program, '生成 10 条选题')
  const [first, second] = [0, 1].map(place => page.getByRole('checkbox', { name: /^选择选题/ }).nth(place))
  await first?.check()
  await second?.check()
  const title = (await first?.getAttribute('aria-label'))?.replace('选择选题 ', '') ?? ''
  await press(program, '添加到内容日历')
  await button(program, title).waitFor()
  expect(await button(program, '周').getAttribute('aria-pressed')).toBe('true')
  // One question for the diagnosis and one for the topics; capturing the competitor and coming
  // back added none.
  expect(await asked(program)).toBe(2)
})
