/*
 * Takes pictures of the account diagnosis in its states, from busy and cut off to finished, and
 * prints the faults reported with each. There is no `expect`: a state that doesn't appear fails
 * the run through its wait.
 */
import { hurriedJourney, patient } from '../support/journey.ts'
import { openTab, press, said } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('pictures', patient, async ({ program }) => {
  const { page, cloud } = program
  const shot = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/diag-${name}-${width}.png`, picture)
      console.log(name, width, faults.join(' | '))
    })
  await page.evaluate(() => location.assign('#/ip-companion/center'))
  await openTab(program, '账号诊断')
  // Six characters repeated 40 times make a name of 240, which shows how the layout copes with a
  // long one.
  await page.getByLabel('账号 ID 或主页链接').fill('长名字的账号'.repeat(40))
  await press(program, '连接并采集')
  await page.getByText(/本次 40 条作品/).waitFor()
  // The answer stops after one character until `order.end()`, so the busy picture has to be taken
  // before that; ending it there brings up the alert.
  const order = cloud.order({ do: 'say', replies: [{ text: '第', halt: true }] })
  await press(program, '导师深度诊断')
  await said(program, '正在分析…')
  await shot('busy')
  order.end()
  await page.getByRole('alert').waitFor()
  await shot('cut')
  await press(program, '放弃原请求')
  await shot('confirm')
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃原请求' }).click()
  await press(program, '导师深度诊断')
  await said(program, '导师诊断已完成')
  await page.getByRole('heading', { name: '互动结构' }).scrollIntoViewIfNeeded()
  await page.getByText(/导师知识依据/).first().click()
  await shot('done')
  await openTab(program, '已发布作品')
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/ip-companion/snapshots', times: 'all' })
  await press(program, '读取下一页作品')
  await page.getByRole('alert').waitFor()
  await shot('page')
})
