/*
 * Plays the writer in a staged article task: it recognises the stage by fixed words in the
 * instruction and hands the answer to a submit tool. A turn runs in a set order: stop if a
 * submission succeeded or three were made, look something up if the stage needs it, otherwise
 * build the answer. The talk and the parsed order travel together to the stage's function, and
 * those that return a full article pass through one helper that adds design and picture plan.
 * Progress is read from the talk's finished calls, so the module keeps no state between turns.
 */
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { type QUALITY_CHECKS, requestedImageCount } from '#common/articles/method/index.ts'
import type { PlainRecord } from '#common/checks.ts'
import { call, lastCall, mayCall, type Role, type Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { newArticle, withPlaces } from './compose.ts'
import { checkOf, plainBlocks } from './expression.ts'
import {
  type ArticleOrder,
  contextRecord,
  embeddedRecord,
  named,
  orderOf,
  type Subject,
  subjectOf,
  topicOf,
} from './order.ts'
import { coverPicture, designFor, mediaPlan } from './pictures.ts'
import { continued, laidOut, revised, revisedParts } from './revise.ts'
import { titlesOf, topicsOf } from './suggestions.ts'

/**
 * What each stage function receives. isOpen can be true in the review stage alone.
 */
type Given = { talk: Talk; order: ArticleOrder; values: Subject; isOpen: boolean }
/**
 * The sources key is left out unless the context holds an array, so that the default of an empty
 * list applies in the answer.
 */
type Text = { title: string; blocks: ArticleBlock[]; sources?: unknown }

/**
 * The keys are tied to QUALITY_CHECKS, so a new check there fails to compile until it has a note
 * here. Their order is the order of the checks in a review.
 */
const quality: Record<keyof typeof QUALITY_CHECKS, string> = {
  brand: '称呼、语气和店铺资料一致。',
  request: '主题、篇幅和补充要求都已对照。',
  facts: '没有写资料以外的价格、销量和客人经历。',
  expression: '删去了套话，每节只讲一件事。',
  publication: '没有绝对化用语，也没有私人信息。',
}
/**
 * Takes the place of the passing check with the same id, so the id must stay one of the keys
 * above.
 */
const openFact = { id: 'facts', status: 'revise', note: '有一处说法缺少依据，需要改成资料里有的做法。' }

/** An article from the program's context. Its blocks are valid. */
const textOf = ({ title, blocks, sources }: PlainRecord): Text => ({
  title: String(title ?? ''),
  blocks: Array.isArray(blocks) ? (blocks as ArticleBlock[]) : [],
  ...(Array.isArray(sources) && { sources }),
})

/** The answer with an article, and with a design and picture plan where the instruction asks for them. */
function article({ title, blocks, sources = [] }: Text, { order, values }: Given): PlainRecord {
  // Without a requested number there are two pictures. The fallback covers null and undefined
  // only, so a count of 0 would remain 0.
  const pictures = requestedImageCount(order.wish) ?? 2
  return {
    title,
    blocks,
    sources,
    ...(order.text.includes('同时返回design') && { design: designFor(values) }),
    ...(order.text.includes('同时返回mediaPlan数组') && { mediaPlan: mediaPlan(blocks, pictures, values) }),
  }
}

/** The sources of the article: the page that was fetched and the search results. */
function found(talk: Talk): { title: string; url: string }[] {
  const search = lastCall(talk, 'web_search')
  // A failed or absent search, or a result without the marker line, gives an empty list and so no
  // sources.
  const [, list = ''] = search && !search.failed ? search.result.split('\n来源：\n') : []
  // Each row is a number in brackets, a title and an address up to the end of the line. A title
  // such as 春茶（3-8） loses the bracketed digits in the next step and becomes 春茶.
  const rows = [...list.matchAll(/^\[\d+\] (.+?) (https:\/\/\S+)$/gm)]
  const sources = rows.map(([, title = '', url = '']) => ({ title: title.replace(/（[\d-]+）$/, ''), url }))
  const page = lastCall(talk, 'web_fetch')
  // The fetched page goes before the search results. Its address comes from the call's input, and
  // a page without a readable title gets a general one.
  if (page && !page.failed) sources.unshift({ title: pageTitle(talk) || '参考文章', url: String(page.input.url) })
  return sources
}

/** The title of the fetched page. */
function pageTitle(talk: Talk): string {
  const page = lastCall(talk, 'web_fetch')
  // The capturing group makes split return the first line after a blank line as the second item.
  // For "head\n\n# 春茶\n\n正文" that is "# 春茶", which becomes 春茶 once the heading marks are gone.
  const [, text = ''] = page && !page.failed ? page.result.split(/\n\n(.+)/) : []
  return text
    .replace(/^#+\s*/, '')
    .trim()
    .slice(0, 60)
}

function outline({ talk, order, values }: Given): PlainRecord {
  // A whole article is composed just to read its section headings; its title and text are
  // discarded.
  const { blocks } = newArticle(values, 0, order.limit)
  // Takes the direct children of h2 blocks. Children that are elements instead of text are skipped
  // when the outline is put together.
  const headings = blocks.flatMap(block => ('tag' in block && block.tag === 'h2' ? (block.children ?? []) : []))
  const { business } = order
  return {
    outline: [
      `开头：直接说“${values.subject}”，讲清这篇能帮上什么`,
      ...headings.flatMap(leaf => ('text' in leaf ? [leaf.text] : [])),
      '收尾：停在读者下一步能做的事上',
    ],
    facts: [
      ...(business.trade ? [`${business.trade}（我的上下文）`] : []),
      ...(business.products ? [`${business.products}（我的上下文）`] : []),
      '资料里没有价格和销量，正文不写数字',
    ],
    sources: found(talk),
  }
}

function review(given: Given): PlainRecord {
  // The draft may stand in the instruction itself or in the context under a name; embeddedRecord
  // handles both.
  const draft = embeddedRecord(given.talk.system, given.order.text, '审查并修订下面初稿')
  const text = textOf(draft)
  const checks = Object.entries(quality).map(([id, note]) =>
    given.isOpen && id === openFact.id ? openFact : { id, status: 'pass', note },
  )
  // The blocks are made plain before article() runs, so a picture plan refers to positions in the
  // revised text. The spread keeps the draft's own sources.
  return { ...article({ ...text, blocks: plainBlocks(text.blocks) }, given), quality: { checks } }
}

function layout(given: Given): PlainRecord {
  const { system } = given.talk
  const text = textOf(embeddedRecord(system, given.order.text, '只调整下面稿件的视觉结构'))
  return article({ ...text, blocks: laidOut(text.blocks, themeOf(given.order)) }, given)
}

/**
 * Theme 0 is a number and is kept; the default applies when the article's theme is missing or not
 * a number.
 */
const themeOf = ({ article: { theme } }: ArticleOrder) => (typeof theme === 'number' ? theme : 6)

function parts(given: Given): PlainRecord {
  const { order } = given
  // The list ends at the first character that is no word character, comma or hyphen:
  // "block-2,block-5。" gives block-2 and block-5. Without ids the blocks come back unchanged.
  const ids = /仅修改指定段落：([\w,-]+)/.exec(order.text)?.[1]?.split(',') ?? []
  const text = textOf(order.article)
  return article({ title: text.title, blocks: revisedParts(text.blocks, ids, order.wish, order.limit) }, given)
}

/**
 * The title must be named in the first clause, and nothing may point to the body. "标题换一个" counts,
 * but "小标题换一个" does not, nor does "标题换一个，正文不变", because it mentions the body.
 */
const isAboutTitle = (wish: string) =>
  /^[^，。；\n]*(?<!小)标题/.test(wish) && !/正文|内容|文章|全文|段|不[变动改]/.test(wish)

/** Another title that begins with the subject, so that the next change finds it again. */
function anotherTitle(title: string): string {
  // For "春茶，合适比贵更重要" the subject is 春茶, and the first other title that starts with it is
  // "春茶：凭感觉和照步骤，差在哪里". If none fits, the old title stays.
  const subject = topicOf(named(title)) || '小店日常'
  return titlesOf(subject, 20).find(each => each.title.startsWith(subject) && each.title !== title)?.title ?? title
}

/**
 * Runs when no stage matches. Continuing and rewriting need existing blocks; without them, or with
 * another workflow, a new article is written.
 */
function written(given: Given): PlainRecord {
  const { order, talk, values } = given
  const theme = themeOf(order)
  const { title, blocks } = textOf(order.article)
  if (blocks.length && order.workflow === 'continue')
    return article({ title, blocks: continued(blocks, values, theme, order.limit) }, given)
  // Has to come before the general rewrite, which would change the text although the user asked
  // for another title.
  if (blocks.length && order.workflow === 'rewrite' && isAboutTitle(order.wish))
    return article({ title: anotherTitle(title), blocks }, given)
  if (blocks.length && order.workflow === 'rewrite')
    return article({ title, blocks: revised(blocks, order.wish, values, theme, order.limit) }, given)
  const own = newArticle(values, theme, order.limit)
  // The same count and fallback as in article(), so that the places in the text and the picture
  // plan start from one number.
  const pictures = requestedImageCount(order.wish) ?? 2
  return article({ title: own.title, blocks: withPlaces(own.blocks, pictures), sources: found(talk) }, given)
}

/**
 * Returns title and blocks alone, without passing through article(), so the answer has no sources,
 * design or picture plan.
 */
function rewritten({ talk: { system } }: Given): PlainRecord {
  const { title, blocks } = textOf(contextRecord(system, 'expressionBaseline'))
  return { title, blocks: plainBlocks(blocks) }
}

const documentsOf = ({ talk: { system } }: Given) => contextRecord(system, 'expressionDocuments')

/** The answers by the words that identify a stage in the instruction; the first match counts. */
const stages: readonly [words: string, answer: (given: Given) => PlainRecord][] = [
  ['只检查 expressionDocuments.A', given => checkOf(documentsOf(given).A)],
  [
    '对 expressionDocuments.A、B',
    given => {
      const { A, B } = documentsOf(given)
      // A constant verdict: A and B are each checked on their own and not compared.
      const fidelity = { status: 'pass', note: '说的是同样的事情，数字、时间和引语都在。' }
      return { samples: { A: checkOf(A), B: checkOf(B) }, fidelity }
    },
  ],
  ['只改写 expressionBaseline', rewritten],
  ['整理创作提纲', outline],
  ['审查并修订下面初稿', review],
  ['只调整下面稿件的视觉结构', layout],
  ['必须5个选题', ({ values }) => ({ topics: topicsOf(values) })],
  ['共8项', ({ values, order }) => ({ titles: titlesOf(values.subject, order.limit) })],
  ['完整绘图描述', ({ values, order }) => coverPicture(values, order.feedback)],
  ['仅修改指定段落：', parts],
]

/** The stages for titles and pictures, whose subject is the article's title, not the user's wish. */
const aboutArticle = /共8项|完整绘图描述/

/** Answers a stage. If `isOpen` returns true, a review leaves one of its checks open. */
function stageAnswer(talk: Talk, order: ArticleOrder, isOpen: () => boolean): PlainRecord {
  // Without a match the words are empty and the answer is written by default.
  const [words = '', answer = written] = stages.find(([known]) => order.text.includes(known)) ?? []
  const title = topicOf(named(order.article.title))
  // The pattern is tested on the stage's words, not on the whole instruction. An empty result lets
  // subjectOf go on to the wish and its other fallbacks.
  const own = aboutArticle.test(words) && title ? title : topicOf(pageTitle(talk))
  // The comparison stands first, so isOpen() is called in a review only and other stages do not
  // take the repair fault.
  return answer({ talk, order, values: subjectOf(order, own), isOpen: words === '审查并修订下面初稿' && isOpen() })
}

const submissions = ['submit_content', 'submit_expression']

/** The look-up before writing: the page to imitate, or a web search for an outline. */
function lookUp(talk: Talk, order: ArticleOrder): Answer | null {
  const plans = order.text.includes('整理创作提纲')
  // A remix needs its page for the first writing. Words of a later stage in the instruction mean
  // that the text or its outline exists already.
  const writes = plans || (order.workflow === 'remix' && !/创作提纲（参考数据）|审查并修订|视觉结构/.test(order.text))
  // The page comes before the search. When mayCall refuses the fetch, an outline can still go on
  // to search.
  if (writes && order.referenceUrl && mayCall(talk, 'web_fetch')) return call('web_fetch', { url: order.referenceUrl })
  if (!plans || !order.allowSearch || !mayCall(talk, 'web_search')) return null
  return call('web_search', { query: subjectOf(order).subject })
}

/** Writes articles stage by stage, and submits each answer by the tool that the instruction names. */
export const articles: Role = {
  fits: ({ tools }) => submissions.some(name => tools.includes(name)),
  next(talk, takeFault) {
    // Failed submissions count too; the limit of three below depends on them.
    const handedIn = talk.done.filter(({ name }) => submissions.includes(name))
    if (handedIn.some(({ failed }) => !failed)) return { text: '已完成。' }
    if (handedIn.length >= 3) return { text: '这份内容几次都没有通过检查，先停在这里。' }
    const order = orderOf(talk)
    const looked = lookUp(talk, order)
    if (looked) return looked

    const isCheck = order.text.includes('完成后调用 submit_expression')
    // Built before the invalid fault is asked for, so a review can take its repair fault even if
    // the result is then replaced.
    const answer = stageAnswer(talk, order, () => takeFault('repair') !== null)
    const result = takeFault('invalid') ? { title: '没有正文' } : answer
    const halfway = takeFault('halt') ?? undefined
    // The two tools take different forms: submit_expression gets the record itself, submit_content
    // gets it as a JSON string.
    return isCheck
      ? { ...call('submit_expression', { result }), halfway }
      : { ...call('submit_content', { result: JSON.stringify(result) }), halfway }
  },
}
