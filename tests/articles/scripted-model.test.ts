/*
 * Runs article tasks against a fake host whose answers come from the scripted model, and examines
 * the articles and results that come out. setUp joins the two: an ask is stored, and a later
 * request with the same key is played to its end by turn. The receipt goes back to the task code,
 * which may ask again. Each call of setUp builds its own host, so articles and recorded asks don't
 * leak from one to the next.
 */
import { expect, test } from 'vitest'
import type { GrowthHostAsk, GrowthHostReceipt } from '#common/agent/article-request.ts'
import { type ArticleBlock, isText, plainText, visibleChars, walkBlocks } from '#common/articles/blocks.ts'
import { requestedImageCount } from '#common/articles/method/index.ts'
import type { GrowthConstraints, GrowthTaskRequest } from '#common/articles/tasks.ts'
import { messageOf } from '#common/failure.ts'
import { fakeHost, fakeMedia, paragraph, picture, setUpTasks } from '#main/articles/tasks/fixture.ts'
import { checkContent, checkExpression } from '#main/helper/host/plugins/wechat-growth/check.ts'
import type { TakeFault } from '#platform/cloud/core/scripted-replies.ts'
import { articles } from '#platform/cloud/model/roles/articles/index.ts'
import type { ToolCall } from '#platform/cloud/model/talk.ts'

/** A turn of the scripted model as the agent host would run it, with the host's own checks. */
function turn(request: GrowthHostAsk, takeFault: TakeFault): GrowthHostReceipt {
  const done: ToolCall[] = []
  const { instruction: words, context: system } = request
  const tools = ['web_search', 'web_fetch', 'submit_content', 'submit_expression']
  let answer: string | undefined
  // Eight steps are the limit. Each step hands the model all calls made so far with their results,
  // so it can answer a failed one with another try.
  for (let step = 0; step < 8; step++) {
    const { text, calls = [] } = articles.next(
      { system, words, tools, done, said: [words], serverTool: null },
      takeFault,
    )
    // A step without calls ends the turn. The last accepted submission wins over the closing text,
    // which counts only when nothing was accepted.
    if (!calls.length) return { status: 'succeeded', answer: answer ?? text }
    for (const { name, input } of calls) {
      const row = { name, input, result: '', failed: false }
      try {
        if (name === 'web_fetch') throw new Error('这个网页打不开')
        if (name === 'web_search')
          row.result = '三家店都先做小份。[1]\n来源：\n[1] 小店经验（2026-01-02） https://a.example.com/1'
        // The check throws before the answer is set. A refused submission therefore leaves an
        // earlier accepted answer in place, and the model sees the reason in a failed row.
        if (name === 'submit_content') checkContent(String(input.result), request)
        if (name === 'submit_expression') checkExpression(input.result, request)
        if (name.startsWith('submit_'))
          answer = typeof input.result === 'string' ? input.result : JSON.stringify(input.result)
      } catch (error) {
        Object.assign(row, { result: messageOf(error), failed: true })
      }
      done.push(row)
    }
  }
  throw new Error('The model goes on and on')
}

async function setUp(blocks: ArticleBlock[] = [], theme = 6, takeFault: TakeFault = () => null) {
  const host = fakeHost()
  const tasks = await setUpTasks(host, { blocks, media: fakeMedia().media })
  // An ask gets 'pending', so the task has to come back with a request for the same key to receive
  // a result. The turn runs only then, and a key that was never asked stays pending.
  host.agent = async request => {
    if (request.operation === 'ask') host.asked.push(request)
    const asked = host.asked.find(({ key }) => key === request.key)
    return request.operation === 'request' && asked ? turn(asked, takeFault) : { status: 'pending' }
  }
  const { articleId, revisionId } = await tasks.article()
  await tasks.run('save', { articleId, revisionId, patch: { theme } })
  return { ...tasks, asked: host.asked }
}

/**
 * Text blocks and blocks without a source add nothing, so the length of the list is the number of
 * pictures with a source.
 */
const picturesOf = (blocks: ArticleBlock[]) =>
  [...walkBlocks(blocks)].flatMap(block => (isText(block) ? [] : (block.src ?? [])))

test.each<[limit: number, theme: number, wish: string, constraints: Partial<GrowthConstraints>]>([
  [100, 6, '春季养花，配6张图', {}],
  [1000, 17, '新手怎样挑选适合自己的茶', { engine: '深度', allowSearch: true }],
  [1500, 19, '母亲节花束预订\n切入角度：早两天准备', { aiLayout: true }],
  [1500, 13, '写一篇关于生日蛋糕的文章', {}],
  [8000, 20, '写一篇早餐店的日常，配三张图', { aiLayout: true }],
  [9, 14, '早餐', { imagePolicy: 'off' }],
])('an article of at most %i characters in theme %i: %s', async (limit, theme, instruction, constraints) => {
  const { made, article } = await setUp([], theme)
  const wish: Partial<GrowthTaskRequest> = { workflow: 'write', inputMode: 'custom', instruction }
  const { status, message } = await made({
    ...wish,
    constraints: { imagePolicy: 'search_or_generate', maxVisibleChars: limit, ...constraints },
  })
  expect([status, message]).toEqual(['succeeded', ''])
  const { blocks, title } = await article()
  const length = visibleChars(blocks)
  // The length must stay a tenth below the limit and above three tenths of it. A limit of 100
  // allows 31 to 90 characters, 9 allows 3 to 8, and 8000 allows 2401 to 7200.
  expect(length).toBeLessThanOrEqual(limit * 0.9)
  expect(length).toBeGreaterThan(Math.min(limit * 0.3, 2500))
  expect(title).not.toBe('原题')
  // A wish in which no number of pictures is found gets two, unless pictures are switched off.
  expect(picturesOf(blocks)).toHaveLength(
    constraints.imagePolicy === 'off' ? 0 : (requestedImageCount(instruction) ?? 2),
  )
  // Only sentences with at least eight characters before their end mark are compared, so a short
  // phrase may occur twice. The set is smaller than the list as soon as one of them is repeated.
  const sentences = plainText(blocks).match(/[^。！？\n]{8,}[。！？]/g) ?? []
  expect(new Set(sentences).size).toBe(sentences.length)
})

const img = picture('A')
const body = [
  paragraph('买花回家，先剪根。'),
  img,
  paragraph('水装三分之一就够，别放在水果旁边。'),
  paragraph('两天换一次水。'),
]

test.each<[string, Partial<GrowthTaskRequest>]>([
  ['写得更好读', {}],
  ['短一点', { constraints: { mode: '原生' } }],
  ['接着写', { workflow: 'continue' }],
])('"%s" changes the article and keeps its picture', async (instruction, task) => {
  const { made, article } = await setUp(body)
  expect(await made({ instruction, ...task })).toMatchObject({ status: 'succeeded', message: '' })
  const { blocks } = await article()
  expect(plainText(blocks)).not.toBe(plainText(body))
  // The picture must survive exactly once and with the same source, whichever wish changes the
  // text around it.
  expect(picturesOf(blocks)).toEqual([img.src])
})

test('a wish for the title changes the title and nothing else', async () => {
  const { made, article } = await setUp(body)
  const before = await article()
  await made({ instruction: '标题改得更吸引人，标题不超过20字', constraints: { imagePolicy: 'existing_only' } })
  const after = await article()
  expect(after.title).not.toBe(before.title)
  expect(after.blocks).toEqual(before.blocks)
})

test('changes only the paragraph that is meant, and no word where only the look is', async () => {
  const { made, article } = await setUp(body)
  const before = await article()
  await made({ instruction: '这段再具体一点', constraints: { editScope: 'block_ids', blockIds: ['block-2'] } })
  const { blocks } = await article()
  // Block ids count from 0 here: 'block-2' is the third block, the paragraph after the picture,
  // and the comparison gives false at that place alone.
  expect(blocks.map((block, at) => JSON.stringify(block) === JSON.stringify(before.blocks[at]))).toEqual([
    true,
    true,
    false,
    true,
  ])
  expect(await made({ workflow: 'layout', instruction: '只调整排版' })).toMatchObject({ status: 'succeeded' })
  const after = await article()
  // Compared with the state after the first change: the layout must alter the blocks, but not a
  // character of their text.
  expect(plainText(after.blocks)).toBe(plainText(blocks))
  expect(after.blocks).not.toEqual(blocks)
})

test('suggests topics and titles, and describes a cover', async () => {
  const { made } = await setUp(body)
  const topic = await made({ workflow: 'topic', instruction: '产品知识' })
  expect(topic.result?.topics?.map(({ titles }) => titles.length)).toEqual([3, 3, 3, 3, 3])
  const title = await made({ workflow: 'title', instruction: '给正文起标题', constraints: { editScope: 'title_only' } })
  // The set drops repeated types, so eight different types of title are needed, not just eight
  // titles.
  expect(new Set(title.result?.titles?.map(({ type }) => type)).size).toBe(8)
  expect(await made({ workflow: 'cover', instruction: '做封面', coverFeedback: '亮一点' })).toMatchObject({
    status: 'succeeded',
    result: { prompt: expect.stringContaining('亮一点') },
  })
})

test('finds stock phrases, and the score falls when they are gone', async () => {
  const referenceText =
    '在当今快节奏的时代，鲜花能够赋能生活。\n“赋能”这个词，店主说过3次。\n两天换一次水。\n希望能帮到你。'
  const { made } = await setUp()
  const { result, message } = await made({ workflow: 'deai', instruction: '改得自然', referenceText })
  // A missing first score becomes 0 and so fails the test for at least 25.
  const [before = 0, after = 0] = [result?.beforeDetection?.score, result?.afterDetection?.score]
  expect([message, before >= 25, after]).toEqual(['', true, 0])
  // The quoted “赋能” and the count of 3 stay as they are, while the same word without quotation
  // marks becomes “帮助”. The opening and closing phrases are replaced too, and single line breaks
  // come back as separate paragraphs.
  expect(plainText(result?.blocks ?? [])).toBe(
    ['现在，鲜花能够帮助生活。', '“赋能”这个词，店主说过3次。', '两天换一次水。', '供你参考。'].join('\n\n'),
  )
  const clean = await made({ workflow: 'detect', instruction: '检测', referenceText: '两天换一次水。' })
  expect(clean.result).toMatchObject({ score: 0, issues: [] })
})

test('imitates what it can’t open, from a long text too, and does on order what goes wrong', async () => {
  // How many times each fault is still handed out. The number is compared before it falls, so 1
  // gives one fault and after that null.
  const left = { repair: 1, invalid: 1, halt: 0 }
  const { made, asked } = await setUp([], 6, twist => (left[twist]-- > 0 ? Promise.resolve() : null))
  const link = { inputMode: 'remix_url', referenceUrl: 'https://a.example.com/1' } as const
  const constraints = { allowSearch: true, maxVisibleChars: 1000 }
  const first = await made({ workflow: 'remix', instruction: '照着写', ...link, constraints })
  expect(first).toMatchObject({ status: 'succeeded', message: '' })
  // The count covers the whole task: with one repair and one invalid answer on order, three asks
  // reach the host.
  expect(asked).toHaveLength(3)

  // With two repairs on order the task fails and says that the original is kept, whereas a single
  // one was made good above.
  left.repair = 2
  const second = await made({ workflow: 'write', instruction: '写早餐', constraints })
  expect(second).toMatchObject({ status: 'failed', message: '修订后仍有内容问题，原稿已保留' })

  // The sentence has 14 characters, so 400 paragraphs with three of them make 16,800, and the
  // number at the end keeps the paragraphs different. The new setUp below has no faults on order.
  const long = Array.from({ length: 400 }, (_, at) => paragraph(`${'先剪根再插瓶，两天换一次水。'.repeat(3)}${at}`))
  const rewritten = await (await setUp(long)).made({ instruction: '改得好读一点', constraints: { mode: '原生' } })
  expect(rewritten).toMatchObject({ status: 'succeeded', message: '' })
})
