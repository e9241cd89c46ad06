import { hurriedJourney, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('walk', patient, async ({ program }) => {
  const { page, cloud } = program
  page.setDefaultTimeout(15_000)
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/artpage/${name}-${width}.png`, picture)
      if (faults.length) console.log([name, width, ...faults].join('\n  '))
    })
  const go = async (route: string) => {
    await page.evaluate(to => location.assign(to), `#/wechat-growth/${route}`)
    await page.waitForTimeout(700)
  }
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<{ articleId: string; revisionId: string }>
  page.on('console', m => m.type() === 'error' && console.log('CONSOLE', m.text()))
  let last = ''
  for (let i = 0; i < 30; i++) {
    const { articleId, revisionId } = await ask('create')
    last = articleId
    const title = i % 3 ? `第${i}篇：小满面包房的早晨` : '小满面包房'.repeat(39)
    const blocks = [{ tag: 'h2', children: [{ text: '三种面粉' }] }, ...Array.from({ length: 30 }, () => ({ tag: 'p', children: [{ text: '清早六点，店里的第一炉吐司出炉，热气里有麦子的味道。'.repeat(3) }] }))]
    await ask('save', { articleId, revisionId, patch: { title, blocks } })
  }
  await go('console')
  await shot('console-full')
  await go('articles')
  await shot('articles-full')
  cloud.order({ do: 'hold-jobs' } as never)
  await go('accounts')
  await page.getByRole('button', { name: '绑定公众号' }).first().click()
  await page.getByAltText('微信官方公众号授权二维码').waitFor()
  await shot('bind')
  await page.keyboard.press('Escape')
  await go(`write?article=${last}`)
  await shot('write-long')
  await press(program, '◉ 预览')
  await page.waitForTimeout(1500)
  await shot('themes')
  await press(program, '整文预览')
  await page.waitForTimeout(500)
  await shot('theme-preview')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /选择锋芒/ }).click()
  await page.waitForTimeout(500)
  await shot('theme-confirm')
  await press(program, '应用主题')
  await page.waitForTimeout(300)
  await press(program, '同步到微信')
  await page.waitForTimeout(1500)
  await shot('target')
})
