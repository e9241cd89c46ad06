import { hurriedJourney, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('close', patient, async ({ program }) => {
  const { cloud } = program
  const page = () => program.page
  const go = async (route: string) => {
    await page().evaluate(to => location.assign(to), `#/wechat-growth/${route}`)
    await page().waitForTimeout(700)
  }
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/artpage/${name}-${width}.png`, picture)
      if (faults.length) console.log([name, width, ...faults].join('\n  '))
    })
  await go('console')
  await press(program, '开始写作')
  await page().getByPlaceholder('文章标题').fill('马上关窗')
  await program.restart()
  await go('articles')
  await page().locator('.article-row').waitFor()
  console.log('AFTER', await page().locator('.growth-articles h2').allTextContents())

  const silence = cloud.order({ do: 'lose', when: 'before', times: 'all', path: '/v1/*' })
  await go('accounts')
  await page().getByRole('button', { name: '绑定公众号' }).first().click()
  await page().waitForTimeout(3000)
  await shot('offline')
  await go('articles')
  await press(program, '编辑')
  const body = page().frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  await body.click()
  await page().keyboard.type('没有网络也能写。')
  await page().waitForTimeout(1000)
  await press(program, '同步到微信')
  await page().waitForTimeout(3000)
  await shot('offline-write')
  silence.end()
  cloud.order({ do: 'hold-jobs', kind: 'wechat_authorization', stage: 'scanning' })
  await go('accounts')
  await page().getByRole('button', { name: '绑定公众号' }).first().click()
  await page().getByAltText('微信官方公众号授权二维码').waitFor()
  await shot('bind')
  await go('deai')
  await shot('deai')
  await go('write')
  await shot('write-none')
  await go('write?article=11111111-1111-1111-1111-111111111111')
  await shot('write-missing')
  await go('constructor')
  await said(program, '创作公号文章')
})
