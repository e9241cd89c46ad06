/*
 * Opens the editor's trial page in a browser and measures how soon it shows a preview that is one
 * sentence longer than the last.
 */
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type {} from '../../ui/articles/editor/trial/held.ts'
import { openTrial, trialAddress } from '../support/trial.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房。刚出炉的可颂又香又酥，欢迎来尝尝。'
/**
 * 110 sentences of 46 characters make 5,060.
 */
const written: ArticleBlock[] = Array.from({ length: 110 }, () => ({ tag: 'p', children: [{ text: sentence }] }))

/** The editor receives the preview of a running generation and shows its new sentence. */
export async function rows(): Promise<Rows> {
  const page = await openTrial('ui/articles/editor/trial')
  await page.goto(trialAddress)
  await page.frameLocator('iframe').getByRole('textbox').waitFor()
  // The listener keeps the growing text in the page, so a tick sends just an event and the article
  // isn't carried over each time.
  await page.evaluate(blocks => {
    let text = ''
    addEventListener('written', () => {
      text += '又写了一句。'
      window.articleTrial.preview({ title: '清晨', blocks: [...blocks, { tag: 'p', children: [{ text }] }] })
    })
  }, written)
  const tick = () => page.evaluate(() => void dispatchEvent(new Event('written')))
  const row = await withinOneFrame(page, tick, 'written')
  await page.context().browser()?.close()
  return { 'a look at an article of 5,000 characters that is being written': row }
}
