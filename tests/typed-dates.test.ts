/*
 * Types dates key by key on four screens and checks that the program goes on with exactly those
 * dates. For the poster, the mass message and the comment search, `bodies` picks the matching
 * requests from `cloud.requests` and the latest one is compared; the calendar is checked through
 * `said`. The parts share one program and run in order.
 */
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import { beginMassMessage, openConsole } from './console/moves.ts'
import { openPosters, poster, pressPoster } from './posters/moves.ts'
import { hurriedJourney, patient } from './support/journey-shared.ts'
import { press, said } from './support/moves.ts'
import type { RunningProgram } from './support/program.ts'

/** Types a date over the one that stands in the field, from its year on. */
async function typeDate(field: Locator, text: string) {
  // Leaving the field first makes the typing start at the year again, not at the part where it
  // last stopped.
  await field.blur()
  await field.pressSequentially(text)
}
/** The second date is impossible for a moment, as the first one's day is still there when its month is typed. */
async function typePastMonthEnd(field: Locator) {
  // The field goes from 2026-12-31 over 2027-12-31 and the impossible 2027-02-31 to 2027-02-01.
  await typeDate(field, '20261231')
  await typeDate(field, '20270201')
}
const bodies = ({ cloud }: RunningProgram, path: string) =>
  cloud.requests.flatMap(request => (request.method === 'POST' && request.path === path ? [request.body] : []))
/**
 * The times carry no zone and are read as local time, so the expected numbers depend on the time
 * zone of the test process.
 */
const seconds = (time: string) => new Date(time).getTime() / 1000

hurriedJourney('typed dates are the ones that are used', patient, async ({ program }) => {
  const { page } = program
  await openPosters(program, 'activity')
  await poster(program).getByLabel('活动主题').fill('小满周年庆')
  await typeDate(poster(program).getByLabel('开始日期'), '2026 12 01')
  await typeDate(poster(program).getByLabel('结束日期'), '20270230')
  await pressPoster(program, '生成 1 张海报')
  await poster(program).getByText('日期不完整或不存在，请重新填写。').waitFor()
  await typePastMonthEnd(poster(program).getByLabel('结束日期'))
  await pressPoster(program, '生成 1 张海报')
  // Polled, since the request may arrive after the click returns; until then `at(-1)` can be
  // undefined.
  await expect
    .poll(() => bodies(program, '/v1/posters/plans').at(-1)?.brief)
    .toMatchObject({ facts: { start: '2026-12-01', end: '2027-02-01' } })

  await beginMassMessage(program, '老顾客的桂花吐司')
  await press(program, '添加条件')
  await page.getByLabel('条件字段 1').selectOption({ label: '顾客创建时间' })
  await typeDate(page.getByLabel('日期 1'), '2026 12 01 0930')
  await typeDate(page.getByLabel('日期 2'), '202702012100')
  // There is no such day, and it doesn't become the third of the month.
  await typeDate(page.getByLabel('日期 2'), '20270230')
  await press(program, '更新预计人数')
  // The second value is still 1 February, 21:00: typing 30 February over it has changed nothing.
  await expect
    .poll(() => bodies(program, '/v1/private-customer/outreach/estimate').at(-1))
    .toMatchObject({ conditions: [{ value: ['2026-12-01T09:30', '2027-02-01T21:00'].map(seconds) }] })

  await openConsole(program)
  await press(program, '评论')
  await press(program, '不保存，继续')
  await typePastMonthEnd(page.getByLabel('评论结束日期'))
  await press(program, '搜索')
  // The end date includes its whole day, up to the last second.
  await expect
    .poll(() => bodies(program, '/v1/private-customer/comments/search').at(-1))
    .toMatchObject({ end: seconds('2027-02-01T23:59:59') })

  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  await press(program, 'AI 选题')
  await press(program, '生成 10 条选题')
  await page
    .getByRole('checkbox', { name: /^选择选题/ })
    .first()
    .check()
  await typePastMonthEnd(page.getByLabel('排期开始日期'))
  await press(program, '添加到内容日历')
  await said(program, '2027-02-01')
})
