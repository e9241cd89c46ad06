/*
 * Has a text full of stock phrases rewritten, waits for the score of the result, and saves
 * pictures of the page while printing the faults reported with them.
 */
import { writeFileSync } from 'node:fs'
import { hurriedJourney, patient } from '../support/journey.ts'
import { press as pressIn } from '../support/moves.ts'
import { takePictures } from '../tools/pictures.ts'
hurriedJourney('look', patient, async ({ program }) => {
  const { page } = program
  const press = (n: string) => pressIn(program, n)
  const take = (name: string) => takePictures(program, undefined, (picture, width, faults) => {
    writeFileSync(`/tmp/wr-p-${name}-${width}.png`, picture)
    console.log('PIC', name, width, JSON.stringify(faults))
  })
  await page.evaluate(() => location.assign('#/wechat-growth/deai'))
  await page.getByRole('textbox', { name: '原文' }).waitFor()
  // The copies are joined without a blank line, so the last sentence of one runs into the first of
  // the next. Three copies of three paragraphs therefore give seven paragraphs, not nine.
  await page.getByRole('textbox', { name: '原文' }).fill(['在当今快节奏的时代，一只好面包赋能每一个清晨。小满面包房的可颂要折叠二十七层，再发酵十六个小时。',
  '我们每天六点开炉，全方位打造新鲜的味道。一只十八块，这个周末第二只半价。',
  '希望能帮到你。'].join('\n\n').repeat(3))
  await press('开始改写')
  await page.getByText('改写后表达评分').waitFor({ timeout: 90_000 })
  await take('deai')
})
