import { hurriedJourney, patient } from '../support/journey.ts'
import { openTab, press, said, button } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('review', patient, async ({ program }) => {
  const { page, cloud } = program
  const shot = (name: string, route?: string) =>
    takePictures(program, route, (picture, width, faults) => {
      savePicture(`/tmp/rm-${name}-${width}.png`, picture)
      console.log(name, width, faults.join(' | '))
    })
  const step = async (name: string, work: () => Promise<unknown>) => {
    try { await work() } catch (error) { console.log('FAILED', name, String(error).slice(0, 600)); await shot(`fail-${name}`) }
  }
  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  await page.evaluate(() => location.assign('#/ip-companion/center'))
  await openTab(program, '账号诊断')
  await shot('empty')
  await step('capture', async () => {
    cloud.order({ do: 'lose', path: '/v1/ip-companion/snapshots' } as never)
    await page.getByLabel('账号 ID 或主页链接').fill('https://example.com/user/' + 'xiaoman-bakery-'.repeat(8))
    await press(program, '连接并采集')
    await button(program, '查询原采集请求').waitFor()
    await shot('lost')
    await press(program, '查询原采集请求')
    await page.getByText(/本次 40 条作品/).waitFor()
    await shot('captured')
  })
  await step('xhs', async () => {
    await page.getByText('小红书', { exact: true }).first().click()
    await page.getByLabel('账号 ID 或主页链接').fill('xiaoman')
    await press(program, '连接并采集')
    await page.getByText(/本次 40 条作品/).waitFor()
    await press(program, '连接并采集')
    await page.waitForTimeout(1500)
    await shot('xhs')
    await openTab(program, '已发布作品')
    await press(program, '读取下一页作品')
    await page.getByText(/本次 60 条作品/).waitFor()
    await shot('works')
    await press(program, '导师深度诊断')
    await page.waitForTimeout(300)
    await shot('analysing')
    await said(program, '导师诊断已完成')
    await openTab(program, '数据与洞察')
    await page.getByText('待验证原因').first().scrollIntoViewIfNeeded()
    await shot('insights')
    await openTab(program, '行动建议')
    await shot('actions')
  })
  await step('again', async () => {
    await press(program, '导师深度诊断')
    await page.waitForTimeout(300)
    await said(program, '导师诊断已完成')
  })
  await step('channels', async () => {
    await page.getByText('视频号', { exact: true }).first().click()
    await shot('channels')
  })
  await step('mentor', async () => {
    await shot('mentor', '/mentor')
  })
  await step('chat', async () => {
    await page.evaluate(() => location.assign('#/ip-companion/center'))
    await page.getByRole('button', { name: /怎样让客户记住我？/ }).click()
    const mentor = await program.helperPage()
    await mentor.getByLabel('消息').waitFor()
    await page.waitForTimeout(1500)
    await shot('chat')
    await mentor.getByRole('button', { name: '发送' }).click()
    await page.waitForTimeout(5000)
    await shot('answer')
  })
})
