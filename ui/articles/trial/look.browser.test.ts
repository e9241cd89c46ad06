/*
 * Walks through the writing screens in a real browser and photographs them at two window sizes.
 * The page is driven by clicks, while the answers of the jobs are put in by hand through
 * window.growthTrial, so a typical step presses a button, injects a result, waits and takes shots.
 * The steps share one article and build on each other: topics, draft, pictures, titles, cover, a
 * reviewed and a failed rewrite, then the separate rewriting page. Nothing is compared here; a
 * step fails when an element doesn't turn up or a call throws.
 */
import { readFileSync } from 'node:fs'
import { openTrial, trialAddress } from '../../../tests/support/trial.ts'
import { audit } from '../../../tests/tools/audit.ts'

import { test } from 'vitest'

test('look', async () => {
const page = await openTrial(import.meta.dirname, { width: 1680, height: 978 })
page.on('console', m => console.log('console', m.text()))
page.on('pageerror', e => console.log('pageerror', e.message))
const shop = `data:image/jpeg;base64,${readFileSync('platform/cloud/samples/shop.jpg').toString('base64')}`
const only = process.argv[2]
// Takes the same state at both sizes and prints the audit result beside each, with the name and
// width in the file name: empty gives wr-empty-1680.png and wr-empty-1000.png. The pause lets the
// layout settle after resizing.
const shots = async (name: string) => {
  for (const size of [{ width: 1680, height: 978 }, { width: 1000, height: 700 }]) {
    await page.setViewportSize(size)
    await page.waitForTimeout(900)
    console.log(name, size.width, await page.evaluate(audit))
    await page.screenshot({ path: `/tmp/wr-${name}-${size.width}.png` })
  }
  // Goes back to the wide window, so the next clicks meet the same layout as before.
  await page.setViewportSize({ width: 1680, height: 978 })
}
const p = (text: string) => ({ tag: 'p' as const, children: [{ text }] })
const h = (text: string) => ({ tag: 'h2' as const, children: [{ text }] })
const blocks = [
  p('早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。总有人问我：一只可颂，凭什么卖十八块？'),
  h('它真的很难做'),
  p('面团和黄油要反复折叠二十七层，再发酵十六个小时。哪一步急了，切开都看得出来。好面包不赶时间，赶时间的人才更需要它。'),
  h('怎么挑一只好可颂'),
  p('掂一掂：越轻，层次越分明。看切面：蜂窝要大而均匀。听声音：掰开时有清脆的一声。'),
  p('这个周末，到店说一句“早安小满”，第二只半价。'),
]
// The numbers fall with the position, so the five entries differ: relevance runs from 9 down to 7
// in halves, score from 27 to 23.
const topics = ['一只可颂，凭什么卖十八块？', '早上六点的面包房，都在忙什么', '新手怎么挑一只好面包：看三处就够了', '老顾客从怀孕买到孩子上小学，她说了一句话', '黄油涨价以后，我们没有换配方'].map((title, at) => ({
  ...{ title, angle: '从成本和工艺讲起，让顾客看懂价格背后的功夫', emotion: '安心、被尊重', genre: '故事叙事' },
  ...{ relevance: 9 - at / 2, score: 27 - at, titles: [`${title.slice(0, 8)}（换一种说法）`, '写给每天早起的人', '十八块，贵在哪里？'] },
}))
await page.goto(`${trialAddress}#/wechat-growth/console`)
const article = await page.evaluate(async () => (await window.growthTrial.answer({ operation: 'create' })) as { articleId: string })
// Goes by way of the article list and then to the editor with the new article's id, and returns
// only once the title field is there.
const open = async () => {
  await page.evaluate(() => location.assign('#/wechat-growth/articles'))
  await page.waitForTimeout(200)
  await page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), article.articleId)
  await page.getByLabel('文章标题').waitFor()
  await page.waitForTimeout(300)
}
// The exact name keeps longer labels from matching; of several equal buttons the first is clicked.
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
const advance = (change: object) => page.evaluate(change => void window.growthTrial.advance(change), change)
// Ends a job and adds its conversation to the article. The task is advanced first because its key
// must go on the assistant rows, which ties each answer to its result; user rows stay as they are.
// The article is read after that, and a revision, if given, is applied last, on top of the new
// messages. Everything goes in as arguments, since code run in the page can't see the test's
// variables.
const finish = (change: object, messages: object[], revised?: object) =>
  page.evaluate(
    ([change, messages, revised, id]) => {
      const task = window.growthTrial.advance(change)
      const old = window.growthTrial.articles.get(id)
      const rows = messages.map(row => ({ ...row, ...((row as { role: string }).role === 'assistant' && { resultKey: task.key, theme: 6 }) }))
      if (!old) return
      window.growthTrial.put({ ...old, messages: [...old.messages, ...rows] as never })
      if (revised) window.growthTrial.revise(id, revised)
    },
    [change, messages, revised, article.articleId] as const,
  )
const stages = [
  { id: 'context', label: '理解写作需求', state: 'succeeded', detail: '已整理本轮要求、账号上下文与当前稿件' },
  { id: 's', label: '搜索资料', state: 'succeeded', detail: '可颂 制作工艺 黄油 折叠', url: 'https://example.com/articles/how-to-make-a-croissant' },
  { label: '生成内容', state: 'running' },
]
await open()
await shots('empty')
await press('开始选题')
await page.waitForTimeout(300)
await shots('seeking')
await finish({ status: 'succeeded', result: { topics }, stages }, [{ role: 'user', content: '结合我的业务背景和公众号定位，推荐5个适合公众号的选题。' }, { role: 'assistant', content: '已生成选题' }])
await page.waitForTimeout(1500)
await page.getByText(topics[0]?.title ?? '').first().click()
await page.waitForTimeout(500)
await shots('topics')
await press('开始写作')
await shots('length')
// The dialog's button has the same name as the one that opened it, so the search is limited to the
// dialog.
await page.getByRole('dialog').getByRole('button', { name: '开始写作' }).click()
await page.waitForTimeout(300)
// Imitates a draft that is still being written: the first count blocks, with the last one cut
// short. preview(3, 20) gives two whole blocks and 20 characters of the third. The default of 1000
// is longer than any sample block, so it cuts nothing.
const preview = (count: number, cut = 1000) => ({ title: '一只可颂，凭什么卖十八块？', phase: 'compose', blocks: blocks.slice(0, count).map((b, at) => at === count - 1 ? { ...b, children: [{ text: b.children[0]?.text.slice(0, cut) }] } : b) })
await advance({ stages, plannedStages: ['生成内容', '审稿与发布检查'], preview: preview(3, 20) })
await page.waitForTimeout(1000)
await advance({ preview: preview(3, 40) })
await page.waitForTimeout(850)
// Taken directly, not through shots, whose resizing and longer wait would miss this moment.
await page.screenshot({ path: '/tmp/wr-mid-fade.png' })
await page.getByRole('textbox', { name: '写作指令' }).fill('再短一点')
await advance({ preview: preview(5) })
await shots('stream')
const img = { tag: 'img', src: shop, alt: '小满面包房' }
// One picture is done and the other has failed, while the text is complete. The image goes in
// after the first paragraph, the same place it has in the finished article below.
await advance({ stages: [...stages.slice(0, 2), { label: '生成内容', state: 'succeeded' }, { label: '生成配图', state: 'running' }, { id: 'm0', label: '配图 1/2', state: 'succeeded', detail: '第 1 段后 · 面包房' }, { id: 'm1', label: '配图 2/2', state: 'failed', detail: '图片生成服务繁忙，请稍后重试' }], preview: { ...preview(6), phase: 'media', blocks: [blocks[0], img, ...blocks.slice(1)] } })
await page.waitForTimeout(1000)
await shots('pictures')
const done = [blocks[0], img, ...blocks.slice(1)]
await finish({ status: 'succeeded', message: '部分配图未完成，正文已保存，已完成的图片也已保留。', mediaFailures: 1, preview: null, result: { title: '一只可颂，凭什么卖十八块？', blocks: done, sources: [] } }, [{ role: 'user', content: '一只可颂，凭什么卖十八块？\n切入角度：从成本和工艺讲起' }, { role: 'assistant', content: '一只可颂，凭什么卖十八块？' }], { title: '一只可颂，凭什么卖十八块？', blocks: done, sourceRefs: [{ title: '可颂是怎么做出来的', url: 'https://example.com/a' }] })
await page.waitForTimeout(1500)
await shots('done')
await press('生成爆款标题')
await page.waitForTimeout(200)
// Eight titles come from five topics: the position wraps round with % 5, and from position 5 on a
// suffix keeps the repeated ones distinct.
await finish({ status: 'succeeded', result: { titles: ['故事型', '对比型', '观点型', '数字型', '痛点型', '热点型', '实用型', '悬念型'].map((type, at) => ({ type, title: `${topics[at % 5]?.title}${at > 4 ? '（二）' : ''}` })) } }, [{ role: 'user', content: '基于当前文章生成8类不同的公众号标题。' }, { role: 'assistant', content: '已生成标题' }])
await page.getByRole('radio').nth(1).click()
await shots('titles')
await press('应用标题')
await press('封面生成')
await page.waitForTimeout(200)
// The image itself arrives through the revision in the third argument; the job's result doesn't
// carry it.
await finish({ status: 'succeeded', result: { prompt: '', alt: '' } }, [{ role: 'user', content: '结合这篇文章的主题和品牌背景，生成一张有设计感的公众号封面，不要文字。' }, { role: 'assistant', content: '封面已生成' }], { cover: { src: shop, alt: '面包房', textPolicy: 'none', rendition: 'native-wide-v3' } })
await page.getByRole('dialog').waitFor()
await shots('cover')
await page.getByText('不满意？我要修改').click()
await press('手绘插画')
await shots('cover-open')
await press('关闭')
await page.getByRole('textbox', { name: '写作指令' }).fill('把开头写得更有画面感')
await press('发送写作指令')
await page.waitForTimeout(300)
// No revision is passed, so the new text exists only in the job's result and this helper doesn't
// write it into the article.
await finish({ status: 'review', message: '文章已更新，生成结果已保留', result: { title: '新的开头', blocks } }, [{ role: 'user', content: '把开头写得更有画面感' }, { role: 'assistant', content: '新的开头' }])
await page.waitForTimeout(1200)
await shots('review')
await press('发送写作指令')
await page.waitForTimeout(300)
// A failed job adds no messages, so it is advanced directly.
await advance({ status: 'failed', message: '生成内容格式不完整，请保留当前稿件后重试', stages })
await page.waitForTimeout(1200)
await shots('failed')
// De-AI
await page.evaluate(() => location.assign('#/wechat-growth/deai'))
await page.getByText('降 AI 味').waitFor()
await page.waitForTimeout(500)
await shots('deai-empty')
const source = '在当今快节奏的时代，面包早已不只是填饱肚子。我们用匠心赋能每一个清晨，让美好触手可及。\n\n首先，我们选用优质黄油。其次，我们坚持十六小时发酵。最后，希望能帮到你。'.repeat(3)
const rewrite = '早上六点，面包房的灯就亮了。\n\n黄油用的是一直在用的那款，面团要发酵十六个小时。'.repeat(3)
await page.getByRole('textbox').first().fill(source)
await press('开始改写')
await page.waitForTimeout(300)
await advance({ stages: [{ label: '检测原文表达', state: 'running' }], plannedStages: ['检测原文表达', '生成内容', '复核表达与原意'] })
await page.waitForTimeout(900)
await shots('deai-running')
// Scores are matched to names and evidence by position, so exactly four are needed. They add up to
// the totals given below: 19 + 12 + 15 + 12 is 58, and 3 + 5 + 4 + 2.5 is 14.5.
const dims = (...scores: number[]) => ['套话密度', '句式重复', '空泛表达', '机械衔接'].map((name, at) => ({ name, score: scores[at], evidence: ['“在当今快节奏的时代”“赋能”等套话 4 处', '三段都以“我们”开头', '“美好触手可及”没有说具体是什么', '“首先、其次、最后”逐段排列'][at] }))
// The finish helper is bound to the first article, so this one is looked up by its kind. The draft
// is revised before the job succeeds, and both get the same blocks.
await page.evaluate(([source, rewrite, before, after]) => {
  const draft = [...window.growthTrial.articles.values()].find(a => a.kind === 'deai')
  const blocks = [{ tag: 'p' as const, children: [{ text: rewrite as string }] }]
  if (draft) window.growthTrial.revise(draft.articleId, { blocks })
  window.growthTrial.advance({ status: 'succeeded', result: { blocks, title: '', evaluatedInput: source as string, beforeDetection: before as never, afterDetection: after as never } })
}, [source, rewrite, { score: 58, dimensions: dims(19, 12, 15, 12), summary: '套话和空泛表达较多，建议换成店里真实发生的细节。' }, { score: 14.5, dimensions: dims(3, 5, 4, 2.5), summary: '' }] as const)
await page.waitForTimeout(1500)
await shots('deai-done')
await page.context().browser()?.close()
}, 300_000)
