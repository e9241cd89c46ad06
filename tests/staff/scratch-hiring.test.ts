import { journey, patient } from '../support/journey.ts'
import { press } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

journey('pictures', patient, async ({ program }) => {
  const { page } = program
  const shot = (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/hiring-${name}-${width}.png`, picture)
      console.log([`${name} ${width}`, ...faults.map(fault => `  ${fault}`)].join('\n'))
    })
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await shot('list')
  await press(program, '列表视图')
  await shot('rows')
  await press(program, '新增')
  await page.getByRole('button', { name: '教育培训' }).waitFor()
  await shot('0')
  await press(program, '摄影写真')
  await page.getByRole('group', { name: '场景' }).getByRole('button', { name: '摄影写真' }).click()
  await shot('0b')
  for (const step of ['1', '2', '3', '4', '5', '6']) {
    await press(program, '下一步')
    if (step === '6') await page.getByPlaceholder('给 TA 起个好记的名字').fill('小光')
    if (process.env.ALL) await shot(step)
  }
  await press(program, '马上创建')
  await page.getByRole('heading', { name: '创建成功' }).waitFor()
  await shot('done')
  await press(program, '进入员工详情页')
  await shot('editor')
  await page.getByRole('button', { name: '跳过' }).or(page.getByRole('button', { name: '关闭引导' })).first().click({ timeout: 2000 }).catch(() => {})
  await page.keyboard.press('Escape')
  await press(program, '预览')
  await page.getByText('开始对话').waitFor()
  await shot('preview-setup')
  await page.getByLabel('卡片信息').selectOption('douyin')
  await press(program, '开始对话')
  await page.getByPlaceholder('请输入消息').fill('写真多少钱？')
  await page.keyboard.press('Enter')
  await page.waitForTimeout(800)
  await page.getByPlaceholder('请输入消息').fill('我的电话是13812345678，麻烦联系我')
  await page.keyboard.press('Enter')
  await page.waitForTimeout(800)
  await shot('preview')
  await press(program, '顾客信息')
  await shot('facts')
})
