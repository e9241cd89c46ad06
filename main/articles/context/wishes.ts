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
const limits = [/(?:不超过|最多|上限)[为是]?[\s：:]*(\d{1,5})\s*字/g, /(?<!\d)(\d{1,5})\s*字(?:以内|以下)/g]
const clauseEnd = /[，,。；;！!？?\n]/
const wholeText = /全文|[全整通]篇|正文|文章|推文|总|共/
const partOfText = new RegExp(
  [
    '标题|题目|开头|开篇|开场|导语|引言|前言|结尾|结语|末尾|收尾|摘要|金句|口号|说明文字|图片说明|图注',
    '段落|部分|小节|[这那该首末一]段|第.{1,2}[段句点条章节]|句',
    '每(?![天日周月年次篇位家人])|各(?![位种类地家])',
    '加[一个点些上入句段]|增加|添加|插入|补充(?!要求)',
  ].join('|'),
)
/** A limit up to this many characters still means the part that an earlier clause has named; a higher one, the article. */
const LONGEST_PART = 300

const titleOnly = /[只仅](?:修改|改写|改|优化|调整)标题/
const keepPictures = /(?:保留|(?:不要|不能)[删改]).{0,6}(?:图片|配图)/
/** "不要图片说明文字" and "不要图片太大" speak of something about the pictures, which stay. */
const aboutPictures = '的(?!文章|推文|版|稿)|说明|注|文字|标题|水印|边框|[上下里中内旁太过变重]'
const noPictures = new RegExp(
  `(?<!要)(?:不要|不需|禁止|无需|不)要?(?:配图|插图|图片)(?!${aboutPictures})|(?<![不别][^，。]{0,4})纯文[本字]`,
)

/** Whether a limit is the article's. One for a part of it would cut the whole text down to a line. */
function isForArticle(instruction: string, { 0: words, 1: count, index }: RegExpExecArray): boolean {
  const isShort = Number(count) <= LONGEST_PART
  const [after = ''] = instruction.slice(index + words.length).split(clauseEnd)
  if (isShort && after.startsWith('的') && partOfText.test(after)) return false
  const clauses = instruction.slice(0, index).split(clauseEnd).reverse()
  const at = clauses.findIndex(clause => partOfText.test(clause) || wholeText.test(clause))
  const clause = clauses[at] ?? ''
  return !partOfText.test(clause) || (!isShort && (at > 0 || wholeText.test(clause)))
}

function limitIn(instruction: string, isTitle: boolean): number | undefined {
  const found = limits.flatMap(limit => [...instruction.matchAll(limit)])
  const [, count] = found.find(each => isTitle || isForArticle(instruction, each)) ?? []
  return Number(count) || undefined
}

/** What the user's own words say of the constraints. They weigh more than the switches beside them. */
export function withWishes(
  constraints: GrowthConstraints,
  instruction: string,
  workflow: GrowthWorkflow,
): GrowthConstraints {
  const wished = { ...constraints }
  if (noSearch.test(instruction)) wished.allowSearch = false
  if (titleOnly.test(instruction)) wished.editScope = 'title_only'
  if (keepPictures.test(instruction)) wished.imagePolicy = 'existing_only'
  if (noPictures.test(instruction)) wished.imagePolicy = 'off'
  // A limit beside chosen paragraphs is theirs; the words themselves tell the model.
  if (wished.editScope !== 'block_ids') {
    const isTitle = workflow === 'title' || (workflow !== 'layout' && wished.editScope === 'title_only')
    const limit = limitIn(instruction, isTitle)
    if (limit) wished.maxVisibleChars = Math.min(limit, wished.maxVisibleChars ?? limit)
  }
  return wished
}
