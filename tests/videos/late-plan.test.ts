/*
 * Holds back the cloud's answer to the script request and checks that waiting, leaving the screen,
 * and a kill and restart end in a single planning charge. The helpers read the cloud's own
 * records, so the checks on polling and payment don't depend on what the page shows.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, hurryPage, press } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

/**
 * A kind without an entry counts as 0, so the poll further down compares numbers from its first
 * try.
 */
const plans = ({ cloud }: RunningProgram) => cloud.counts.chargesByKind.director_visual ?? 0
const looks = ({ cloud }: RunningProgram) =>
  cloud.requests.filter(({ path }) => path.startsWith('/v1/text/requests/')).length

hurriedJourney('a script that is long in coming is planned once, whatever happens', patient, async ({ program }) => {
  await hurryPage(program)
  await goTo(program, '商品视频')
  await program.page.getByLabel('选择商品图片').setInputFiles(join(samples, 'shop.jpg'))
  await program.page.getByLabel('商品名称').fill('手工可颂')
  const late = program.cloud.order({ do: 'delay', method: 'POST', path: '/v1/text/generate' })
  await press(program, '下一步：AI导演')
  await late.met

  // The cloud doesn't know the request yet: the page keeps polling.
  const before = looks(program)
  await expect.poll(() => looks(program)).toBeGreaterThan(before + 5)
  const progress = () => program.page.getByRole('progressbar', { name: '脚本策划进度' })
  expect([await progress().isVisible(), await button(program, '继续原策划').count()]).toEqual([true, 0])

  // The page also keeps polling while another screen is shown.
  await press(program, '返回素材页，稍后查看')
  expect(await button(program, '新建项目').isEnabled()).toBe(true)
  await program.page.getByRole('link', { name: '查看进度' }).click()
  // Still measured from the first `before`: with 2 looks then, the earlier poll passed at 8 and
  // this one needs 15, so polling that stopped on leaving the screen would fail here.
  await expect.poll(() => looks(program)).toBeGreaterThan(before + 12)
  expect([await progress().isVisible(), await button(program, '继续原策划').count()]).toEqual([true, 0])

  late.end()
  // The charge has to be on record before the kill, so that a second planning after the restart
  // would show as 2.
  await expect.poll(() => plans(program)).toBe(1)
  await program.kill({ browser: true })
  await program.startAgain()
  await goTo(program, '商品视频')
  await press(program, '下一步：AI导演')
  await button(program, '编辑镜头 1 口播台词').waitFor()
  expect(await button(program, '编辑镜头 1 口播台词').textContent()).toContain('手工可颂')
  expect(plans(program)).toBe(1)
})
