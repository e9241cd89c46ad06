/*
 * Walks through capture, diagnosis, topics and the mentor's card, and saves pictures with the
 * faults printed beside their names. The stages run inside `step`, which logs a failure and goes
 * on, so a broken stage doesn't fail the test. They share one page, and each begins on the screen
 * that the one before has left.
 */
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
    // The error is cut to 600 characters and not thrown again. An error while taking the failure
    // picture does get out and ends the test.
    try { await work() } catch (error) { console.log('FAILED', name, String(error).slice(0, 600)); await shot(`fail-${name}`) }
  }
  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  await page.evaluate(() => location.assign('#/ip-companion/center'))
  await openTab(program, '账号诊断')
  await shot('empty')
  await step('capture', async () => {
    cloud.order({ do: 'lose', when: 'after', path: '/v1/ip-companion/snapshots' } as never)
    // Fifteen characters repeated eight times add 120 to the address, enough to test the layout
    // with a long account name.
    await page.getByLabel('账号 ID 或主页链接').fill('https://example.com/user/' + 'xiaoman-bakery-'.repeat(8))
    await press(program, '连接并采集')
    await button(program, '查询原采集请求').waitFor()
    await shot('lost')
    await press(program, '查询原采集请求')
    await page.getByText(/本次 40 条作品/).waitFor()
    await shot('captured')
  })
  await step('analyse', async () => {
    cloud.order({ do: 'say', replies: ['好的，我来看看。'] } as never)
    await press(program, '导师深度诊断')
    // An answer without a diagnosis leaves the request open. Giving it up brings the first button
    // back, and the second attempt goes through to the end.
    await button(program, '查询原分析请求').waitFor()
    await shot('broken')
    await press(program, '放弃原请求')
    await shot('giveup')
    await page.getByRole('alertdialog').getByRole('button', { name: '放弃原请求' }).click()
    await button(program, '导师深度诊断').waitFor()
    await press(program, '导师深度诊断')
    await said(program, '导师诊断已完成')
  })
  await step('topics', async () => {
    await openTab(program, '数据与洞察')
    await press(program, '生成 10 条改进选题')
    await press(program, '生成 10 条选题')
    await page.getByRole('checkbox', { name: /^选择选题/ }).first().waitFor()
  })
  await step('week', async () => {
    await shot('mentor0', '/mentor')
    // The mentor has a page of its own, so its buttons are looked for there and not in `page`.
    const mentor = await program.helperPage()
    await mentor.getByRole('button', { name: /^选题文案/ }).click()
    await mentor.getByRole('button', { name: '发送' }).click()
    await mentor.getByRole('button', { name: '选择并排期' }).waitFor()
    await page.waitForTimeout(2000)
    await shot('card')
  })
})
