/*
 * Opens a saved article in the editor four times, in turn with one line of text and with six huge
 * pictures added to it, and clicks that line. Times are printed in milliseconds since just before
 * the article is created. A failing click prints the address and the message and takes a
 * screenshot before the error goes on.
 */
import type { GrowthArticle } from '#common/articles/records.ts'
import { hurriedJourney, patient } from '../support/journey.ts'

for (const big of [0, 1, 0, 1])
hurriedJourney('walk', patient, async ({ program }) => {
  const { page } = program
  page.setDefaultTimeout(8000)
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const p = { tag: 'p', children: [{ text: '趁热吃' }] }
  // Each source repeats one letter from A to F, so the six pictures differ and together hold 7.2
  // million characters.
  const pics = Array.from({ length: 6 }, (_, i) => ({ tag: 'img', alt: '', src: `data:image/jpeg;base64,${String.fromCharCode(65 + i).repeat(1_200_000)}` }))
  const t = Date.now()
  const { articleId, revisionId } = await ask('create')
  console.log('created', Date.now() - t)
  await ask('save', { articleId, revisionId, patch: { blocks: big ? [p, ...pics] : [p] } })
  console.log('saved', Date.now() - t)
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  const body = page.frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  await body.getByText('趁热吃').click().catch(async e => { console.log(page.url(), e.message.slice(0, 900)); await page.screenshot({ path: '/tmp/doc/hang.png', timeout: 5000 }); throw e })
})
