/*
 * Creates an article through the program's own call, fills it with fixed content and shows it in
 * the editor. The steps depend on each other: saving needs both ids from the creation, and the
 * editor is opened by the article's id once the content is stored.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ArticleBlock, ArticleTag } from '#common/articles/blocks.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { type RunningProgram, samples } from '../support/program.ts'

const lines = (tag: ArticleTag, ...texts: string[]): ArticleBlock[] =>
  texts.map(text => ({ tag, children: [{ text }] }))

/** An article as a shop owner writes it; opens it in the editor. */
export async function openDemoArticle({ call, page }: Pick<RunningProgram, 'call' | 'page'>): Promise<void> {
  const ask = (operation: string, fields: object) =>
    call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const { articleId, revisionId } = await ask('create', {})
  // Embeds the picture in the article, so that the page needn't reach the samples folder.
  const src = `data:image/jpeg;base64,${readFileSync(join(samples, 'shop.jpg')).toString('base64')}`
  const blocks: ArticleBlock[] = [
    ...lines('p', '早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。', '总有人问我：一只可颂，凭什么卖十八块？'),
    ...lines('h2', '它真的很难做'),
    ...lines('p', '面团和黄油要反复折叠二十七层，再发酵十六个小时。哪一步急了，切开都看得出来。'),
    ...lines('blockquote', '好面包不赶时间，赶时间的人才更需要它。'),
    ...lines('h2', '怎么挑一只好可颂'),
    {
      tag: 'ul',
      children: lines('li', '掂一掂：越轻，层次越分明', '看切面：蜂窝要大而均匀', '听声音：掰开时有清脆的一声'),
    },
    ...lines('p', '这个周末，到店说一句“早安小满”，第二只半价。'),
    { tag: 'img', src, alt: '小满面包房' },
  ]
  await ask('save', { articleId, revisionId, patch: { title: '一只可颂，凭什么卖十八块？', blocks, theme: 4 } })
  // Only the part after # changes, so the document isn't loaded anew and there is no page load to
  // wait for. The wait for a heading inside the editor's frame takes its place.
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  await page.frameLocator('iframe[title="文章正文编辑器"]').getByText('怎么挑一只好可颂').waitFor()
}
