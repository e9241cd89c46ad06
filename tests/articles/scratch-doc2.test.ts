/*
 * Stores one article with many kinds of blocks and opens it 25 times, to see whether its text can
 * be clicked each time. Messages and errors of the page are logged along the way. The first round
 * that fails leaves a picture and ends the run.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { GrowthArticle } from '#common/articles/records.ts'
import { hurriedJourney, patient } from '../support/journey.ts'
import { press } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { savePicture, takePictures } from '../tools/pictures.ts'

hurriedJourney('walk', patient, async ({ program }) => {
  const { page } = program
  // Also limits the click in the loop: a text that can't be clicked within 8 seconds counts as a
  // hang.
  page.setDefaultTimeout(8000)
  page.on('console', m => console.log('C', m.text().slice(0, 300)))
  page.on('pageerror', m => console.log('E', m.message))
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      savePicture(`/tmp/doc/${name}-${width}.png`, picture)
      if (faults.length) console.log([name, width, ...faults].join('\n  '))
    })
  const shop = `data:image/jpeg;base64,${readFileSync(join(samples, 'shop.jpg')).toString('base64')}`
  // Makes one paragraph with a separate text node for each argument.
  const p = (...texts: string[]) => ({ tag: 'p', children: texts.map(text => ({ text })) })
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const { articleId, revisionId } = await ask('create')
  const long = '清早六点，和睦路的灯先亮起来，第一炉可颂刚刚出炉，又香又酥。很多客人问我，到底该买哪一种？'
  // Mixes nested blocks, a list, a quote and a picture with long texts. The quote 趁热吃 is what the
  // loop looks for.
  const blocks = [
    { tag: 'section', variant: 'lead', children: [p(long)] },
    { tag: 'h2', children: [{ text: '先看你怎么吃' }] },
    p(long + long),
    { tag: 'img', src: shop, alt: '店面' },
    { tag: 'ol', children: [{ tag: 'li', children: [{ text: '可颂' }] }, { tag: 'li', children: [{ text: long }] }] },
    { tag: 'blockquote', children: [{ text: '趁热吃。' }] },
    p(long),
  ]
  await ask('save', { articleId, revisionId, patch: { title: '新手怎样挑选适合自己的面包，一篇写给每天早上都在赶时间的人的长长的标题', blocks } })
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  const body = page.frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  // Odd rounds reload the page; even ones go to the list and come back after `i * 10` ms. The stay
  // there grows from 0 to 240 ms, so the return meets the list at different moments of its
  // loading.
  for (let i = 0; i < 25; i++) {
    if (i % 2) await page.reload()
    else { await page.evaluate(() => location.assign('#/wechat-growth/articles')); await page.waitForTimeout(i * 10); await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId) }
    // The error is thrown again after the log and the picture, or the loop would go on and a later
    // hang would overwrite the picture.
    await body.getByText('趁热吃').click().catch(async e => { console.log(i, e.message.slice(0, 900)); await page.screenshot({ path: '/tmp/doc/hang.png' }); throw e })
  }
})
