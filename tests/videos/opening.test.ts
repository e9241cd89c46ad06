/*
 * Opens projects while the cloud refuses or delays them, and checks which screen the user ends up
 * on after a retry or a cancel. Orders to the cloud set each failure up and `end()` lifts it; the
 * heading, the address and the count of requests then tell the outcome. The last part does the
 * same to the creation of a project.
 */
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { goTo, press } from '../support/moves.ts'

hurriedJourney('a project that can’t be opened is given up, or asked for again', patient, async ({ program }) => {
  const { page, cloud } = program
  const path = '/v1/creation/projects/<id>'
  const opened = (name: string) => page.getByRole('heading', { name, exact: true }).waitFor()
  const asked = () => cloud.requests.filter(request => request.path.startsWith('/v1/creation/projects/')).length
  await goTo(program, '探店引流')
  await opened('探店引流')
  await goTo(program, '商品视频')
  await opened('商品视频')

  const before = asked()
  // The order stands before `goBack()`, because going back is what sends the request it must
  // catch.
  const broken = cloud.order({ do: 'answer', when: 'before', status: 503, path, times: 'all' })
  await page.goBack()
  await opened('创作项目没有打开')
  // The pause gives an automatic repeat time to show up. The count must have grown by exactly one,
  // so a new request waits for the user.
  await page.waitForTimeout(500)
  expect(asked()).toBe(before + 1)
  broken.end()
  await press(program, '重试')
  await opened('探店引流')

  // On a dead line the user gives it up, and is where he was.
  const field = page.getByLabel('描述你的门店服务')
  await field.fill('巷口的面包店')
  const dead = cloud.order({ do: 'delay', path, times: 'all' })
  await goTo(program, '商品视频')
  await dead.met
  await press(program, '取消')
  await opened('探店引流')
  expect([await field.inputValue(), await page.locator('.toast').getByText('取消').count()]).toEqual([
    '巷口的面包店',
    0,
  ])
  // Changes the draft once more after the cancel, while the line is still dead; the other project
  // must open normally all the same once it is back.
  await field.fill('巷口的面包店，早上七点开门')
  dead.end()
  await goTo(program, '商品视频')
  await opened('商品视频')

  // The back button leads to a step of another project: giving that up leads to the present one, also from elsewhere.
  for (const elsewhere of [false, true]) {
    await goTo(program, '数字人视频')
    await page.waitForURL(/#\/industry/)
    await goTo(program, '商品视频')
    await opened('商品视频')
    const lost = cloud.order({ do: 'delay', path, times: 'all' })
    await page.goBack()
    await lost.met
    await page.getByRole('button', { name: '取消' }).waitFor()
    // In the second round the user has already moved to another screen when he cancels, and must
    // stay there instead of being taken to the present project.
    if (elsewhere) await page.getByRole('link', { name: '我的作品', exact: true }).click()
    await press(program, '取消')
    if (elsewhere) await page.waitForURL(/#\/my-videos/)
    else await opened('商品视频')
    await page.getByRole('button', { name: '取消' }).waitFor({ state: 'detached' })
    expect(await page.getByText('项目未能读取').count()).toBe(0)
    lost.end()
  }

  await goTo(program, '走心视频')
  await opened('走心视频')
  const creating = cloud.order({ do: 'delay', method: 'POST', path: '/v1/creation/projects' })
  await press(program, '新建项目')
  await creating.met
  await press(program, '取消')
  await page.getByRole('button', { name: '取消' }).waitFor({ state: 'detached' })
  expect(await page.locator('.toast').getByText('取消').count()).toBe(0)
  creating.end()
})
