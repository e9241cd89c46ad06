/*
 * Walks through the article screens in unusual states, such as a missing article, a lost
 * connection and open dialogs, and takes pictures of them for a person to look at. The only checks
 * are the waits for texts and elements. The article written in the middle is the one that the
 * later steps preview and give a theme.
 */
import { hurriedJourney, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('walk', patient, async ({ program }) => {
  const { cloud } = program
  // A function, so that each use gets the page the program has at that moment.
  const page = () => program.page
  page().setDefaultTimeout(15_000)
  const go = async (route: string) => {
    await page().evaluate(to => location.assign(to), `#/wechat-growth/${route}`)
    // A fixed pause, as the routes have no common element to wait for.
    await page().waitForTimeout(700)
  }
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/artpage/${name}-${width}.png`, picture)
      if (faults.length) console.log([name, width, ...faults].join('\n  '))
    })
  await go('write?article=11111111-1111-1111-1111-111111111111')
  await said(program, '文章不存在')
  await shot('write-missing')
  await press(program, '开始写作')
  await page().getByPlaceholder('文章标题').fill('小满')
  const body = page().frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  await body.click()
  await page().keyboard.type('没有网络也能写。')
  // Loses every request under this path until `silence.end()`, so that the sync fails and shows
  // its error message.
  const silence = cloud.order({ do: 'lose', when: 'before', times: 'all', path: '/v1/*' })
  await press(program, '同步到微信')
  await page().locator('.toast.danger').first().waitFor()
  console.log(await page().locator('.toast').allTextContents())
  await page().screenshot({ path: '/tmp/artpage/offline-toast.png' })
  silence.end()
  await press(program, '复制全文')
  await said(program, '已复制')
  await press(program, '◉ 预览')
  await press(program, '整文预览')
  await page().waitForTimeout(500)
  await shot('theme-preview')
  await page().keyboard.press('Escape')
  await page().getByRole('button', { name: /选择锋芒/ }).click()
  await page().waitForTimeout(500)
  await shot('theme-confirm')
  await press(program, '应用主题')
  await page().waitForTimeout(500)
  // Logs which element has the focus once the dialog is closed, cut to 80 characters.
  console.log('focus', await page().evaluate(() => document.activeElement?.outerHTML.slice(0, 80)))
  await go('deai')
  await shot('deai')
  await go('console')
  await shot('console-one')
})
