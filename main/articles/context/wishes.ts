import type { GrowthConstraints, GrowthWorkflow } from '#common/articles/tasks.ts'

const refusal = '(?:不(?:要|用|需要)?|无需|别)[再去]{0,2}'
const noSearch = new RegExp(
  [
    '禁搜',
    '(?:禁止|不允许)(?:联网|搜索|检索)',
    `${refusal}(?:联网|上网|搜索|检索)`,
    `${refusal}查(?:网页|网络|外部资料|资料|信息)`,
  ].join('|'),
)
/** The lookbehind skips the end of a longer number: "1,500字以内" isn't a limit of 500, "买2送1，1000字以内" is one. */
const limits = [
  /(?:不超过|最多|上限)[为是]?[\s：:]*(\d{1,5})\s*字/g,
  /(?<!\d|\d[,，](?=\d{3}\D))(\d{1,5})\s*字(?:以内|以下)/g,
]
const clauseEnd = /[，,、。；;！!？?\n]/
const wholeText = /全文|[全整通]篇|正文|文章|推文|篇幅|字数|整体|总共?|一?共/
/** Filler words around a length limit that name nothing but the article's length. */
const aboutLength = new RegExp(
  [
    wholeText.source,
    '内容|有点长|太长|精简|压缩|缩短|缩减|删减|控制|限制|短[点些]?|改写|重写|改|写|[这一]篇|一[点些下]|尽量|最好|大概',
    '请|帮我|把|将|再|都|到|在|至|成|为|得|要|了|的|就?[好行]|就?可以|吧|以内|以下|[\\s：:（）()]',
  ].join('|'),
  'g',
)
const partOfText = new RegExp(
  [
    '标题|开头|开篇|引言|前言|结尾|结语|段落|部分|小节|[这那该首末一]段|第.{1,2}[段句点条章节]',
    '每(?![天日周月年次篇位家人])|各(?![位种类地家])',
    '加[一个点些上入句段]|增加|添加|插入|补充(?!要求)',
  ].join('|'),
)
/** Limits up to this many characters usually mean a line or a paragraph. */
const LONGEST_PART = 300
/** Separates the form's fields from the user's own wish in an instruction. */
const wishLabel = '补充要求：'

const titleOnly = /[只仅](?:修改|改写|改|优化|调整)标题/
const keepPictures = /(?:保留|(?:不要|不能)[删改]).{0,6}(?:图片|配图)/
/** Not matched are "不要图片说明文字" and "不要图片挤在一起": they ask for another look of the pictures, which stay. */
const noMore = '(?=$|[\\s，,、。；;！!？?）)了啦吧哦就也即只版稿]|[和与或](?:表|视频|插图|配图)|的(?:文章|推文|版|稿))'
const noPictures = new RegExp(
  `(?<!要)(?:不要|不需|禁止|无需|不)要?(?:配图|插图|图片)${noMore}|(?<![不别是][^，。]{0,4})纯文[本字]`,
  'g',
)

/**
 * The same where pictures would still be made, and charged: there the sentence may go on as it likes. Not matched are
 * "分别配图", "要不要配图都行", "不要图片上的文字", "不要图文混排" and "不图便宜".
 */
const noNewPictures = new RegExp(
  [
    '(?:(?<![要用需配加放带])不(?:需要|想要|[要用需必想])?|无需|禁止|(?<![分识区特级类性鉴辨个差告送离])别)',
    '(?:再|有|用|加|放|带|配|找|插入|添加|生成|任何|给我|帮我|你|AI|自动|智能|额外){0,3}',
    '(?:(?:配图|插图|图片|照片)(?![上里中内太过]|说明|描述|文字|水印|的(?!文章|推文|版|稿))',
    '|(?<![不别])图(?=$|[\\s，,、。；;！!？?）)了啦吧哦就也即只我]|直接))',
    '|(?<!的)(?:配图|插图|图片|照片)[都就也]{0,2}不(?:需要|[要用])了?(?=$|[\\s，,、。；;！!？?）)])',
  ].join(''),
  'g',
)

/** Whether words name a part of the article: "文章开头" does, "标题和正文一共" doesn't. */
const namesPart = (words = '') => partOfText.test(words.split(wholeText).at(-1) ?? '')

/**
 * Whether a length limit means the whole article. Taken for it by mistake, a limit for one part would cut the text down
 * to a line; a limit that is missed here still reaches the model in the user's words. So a low limit counts only where
 * no part is named.
 */
function isForArticle(instruction: string, { 0: words, 1: count, index }: RegExpExecArray): boolean {
  const [own = '', ...earlier] = (instruction.slice(0, index).split(wishLabel).at(-1) ?? '').split(clauseEnd).reverse()
  if (Number(count) > LONGEST_PART) return !namesPart(own)
  const [after = ''] = instruction.slice(index + words.length).split(clauseEnd)
  const clauses = [own + after, ...earlier]
  const named = clauses.findIndex(clause => wholeText.test(clause))
  return clauses.slice(0, named < 0 ? undefined : named + 1).every(clause => !clause.replace(aboutLength, ''))
}

function limitIn(instruction: string, isTitle: boolean): number | undefined {
  const found = limits.flatMap(limit => [...instruction.matchAll(limit)])
  const [, count] = found.find(each => isTitle || isForArticle(instruction, each)) ?? []
  return Number(count) || undefined
}

/** "开头不要图片" doesn't forbid pictures further down. */
const refuses = (instruction: string, pictures: RegExp) =>
  [...instruction.matchAll(pictures)].some(
    ({ index }) => !namesPart(instruction.slice(0, index).split(clauseEnd).at(-1)),
  )

/** Reads constraints from the user's own words. They override the switches of the form. */
export function withWishes(
  constraints: GrowthConstraints,
  instruction: string,
  workflow: GrowthWorkflow,
): GrowthConstraints {
  const wished = { ...constraints }
  if (noSearch.test(instruction)) wished.allowSearch = false
  if (titleOnly.test(instruction)) wished.editScope = 'title_only'
  if (keepPictures.test(instruction)) wished.imagePolicy = 'existing_only'
  const makesPictures = wished.imagePolicy === 'search_or_generate'
  if (refuses(instruction, noPictures) || (makesPictures && refuses(instruction, noNewPictures)))
    wished.imagePolicy = 'off'
  // With chosen paragraphs the limit is meant for them; the model reads it in the instruction.
  if (wished.editScope !== 'block_ids') {
    const isTitle = workflow === 'title' || (workflow !== 'layout' && wished.editScope === 'title_only')
    const limit = limitIn(instruction, isTitle)
    if (limit) wished.maxVisibleChars = Math.min(limit, wished.maxVisibleChars ?? limit)
  }
  return wished
}
