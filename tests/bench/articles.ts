/*
 * Measures work on a long article: rendering its text directly in this process, and typing in the
 * running program after pictures were added. The article is created and saved through the
 * program's own call and then opened by its address, so the saving must come before the editor.
 * `rows` renders first, before the program starts, so the two don't compete.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { renderWechat } from '#common/articles/render/index.ts'
import { startHurried } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { median, ms, type Row, type Rows, withinOneFrame } from '../tools/measures.ts'

/** 50 characters with typical markup. */
const paragraph: ArticleBlock = {
  tag: 'p',
  children: [
    { text: '每天早上六点，和睦路第一盏亮起来的灯，就是我们' },
    { tag: 'strong', children: [{ text: '小满面包房' }] },
    { text: '。刚出炉的可颂又香又酥，欢迎你来尝尝。' },
  ],
}
const heading: ArticleBlock = { tag: 'h2', children: [{ text: '先看你怎么吃' }] }
/**
 * A heading stands before paragraph 0, 10, 20 and so on, which makes 110 blocks of 100 paragraphs
 * and 10 headings.
 */
const text = Array.from({ length: 100 }, (_, at) => (at % 10 ? [paragraph] : [heading, paragraph])).flat()

function rendering(): Row {
  // 60 rounds go through the themes 0 to 20; 0 to 17 get a third turn.
  const times = Array.from({ length: 60 }, (_, round) => {
    const start = performance.now()
    renderWechat({ title: '清晨六点的面包香', theme: round % 21, blocks: text })
    return performance.now() - start
  })
  return { measured: ms(median(times)), beside: `${ms(Math.max(...times))} (slowest)`, aim: 'at most 16 ms' }
}

async function typing(): Promise<Row> {
  const program = await startHurried()
  const { page } = program
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const photo = readFileSync(join(samples, 'shop.jpg'))
  // Padding after the end of a JPEG is ignored; it makes each picture a different file.
  const pictures = Array.from({ length: 6 }, (_, at): ArticleBlock => {
    const bytes = Buffer.concat([photo, Buffer.alloc(300_000, at)])
    return { tag: 'img', src: `data:image/jpeg;base64,${bytes.toString('base64')}`, alt: '' }
  })
  // Pictures follow blocks 0, 18, 36, 54, 72 and 90. At 108 none is left, and `splice` then adds
  // nothing.
  const blocks = text.flatMap((block, at) => (at % 18 ? [block] : [block, ...pictures.splice(0, 1)]))
  const { articleId, revisionId } = await ask('create')
  await ask('save', { articleId, revisionId, patch: { blocks } })
  await page.getByRole('navigation', { name: '主导航' }).waitFor()
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  const body = page.frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  await body.getByText('小满面包房').first().click()
  // Scripts are disabled in the frame, so the page around it forwards the keys.
  await page.evaluate(() => {
    // Listening in the capture phase, it hears a key before the editor's own elements do.
    const text = document.querySelector<HTMLIFrameElement>('iframe[title="文章正文编辑器"]')?.contentDocument
    text?.addEventListener('keydown', () => window.dispatchEvent(new Event('article-key')), true)
  })
  // Typing a letter and deleting it in turn keeps the article from growing over the rounds.
  const row = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'), 'article-key')
  await program.stop()
  return row
}

export const rows = async (): Promise<Rows> => ({
  'rendering 5,000 characters in a theme': rendering(),
  'a key in such an article with six pictures': await typing(),
})
