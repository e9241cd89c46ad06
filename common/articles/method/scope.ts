import { pageOf } from '../../agent/addresses.ts'
import { Failure } from '../../failure.ts'
import { type ArticleBlock, isText } from '../blocks.ts'
import { picturesOf } from '../stored-pictures.ts'
import { sameText } from './unchanged.ts'

type Text = { title: string; blocks: ArticleBlock[] }

/** What an answer may change. Pictures are references, as the model sees them. */
export type AnswerScope = {
  workflow: string
  constraints: { editScope?: string; blockIds?: readonly string[]; imagePolicy?: string }
  /** The article as the task found it. */
  article: Text
  /** The text whose layout alone may change. */
  previous?: Text
  /** The URLs in the user's own request, as `addressesIn` gives them: the answer may use their pictures. */
  requestUrls: readonly string[]
}

/** A refusal for the user; its cause tells the model what to do. */
const refuse = (sentence: string, advice: string) => new Failure(sentence, { cause: new Error(advice) })

const withoutImages = (blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  blocks.flatMap((block): ArticleBlock[] => {
    if (isText(block)) return [block]
    if (block.tag === 'img') return []
    return [block.children ? { ...block, children: withoutImages(block.children) } : block]
  })

/** The indices of the paragraphs that may change. */
export const selectedPlaces = ({ blockIds = [] }: AnswerScope['constraints']): number[] =>
  blockIds.map(id => Number(id.replace('block-', '')))

/** The article with the chosen paragraphs of the answer. */
function editedParagraphs(blocks: ArticleBlock[], { article, constraints }: AnswerScope, wordsOnly: boolean): Text {
  const { length } = article.blocks
  if (blocks.length !== length)
    throw refuse('局部修改改变了段落数量，原稿已保留', `blocks须包含全部${length}个顶层段落，未选中的原样返回`)
  const places = selectedPlaces(constraints)
  const edited = article.blocks.flatMap((block, place) => {
    const change = places.includes(place) && blocks[place]
    if (!change) return [block]
    return wordsOnly ? withoutImages([change]) : [change]
  })
  return { title: article.title, blocks: edited }
}

function checkPictures(blocks: ArticleBlock[], { article, constraints, requestUrls }: AnswerScope): void {
  const own = picturesOf(article.blocks)
  const isRequested = (src: string) => requestUrls.includes(pageOf(src) ?? '')
  const shown = picturesOf(blocks).filter(src => own.includes(src) || !isRequested(src))
  // Pictures are made for an article, never taken from a URL that the model names.
  const invented = shown.filter(src => !own.includes(src))
  if (invented.length)
    throw refuse(
      '生成结果包含来源不明的图片，原稿已保留',
      `图片只能沿用资料中给出的引用，请去掉：${invented.join('、')}`,
    )
  if (constraints.imagePolicy === 'existing_only' && own.sort().join('\n') !== shown.sort().join('\n'))
    throw refuse('生成结果未保留原有图片，原稿已保留', `原有图片须各保留一次：${own.join('、')}`)
}

/** Returns the article that comes of an answer; throws if the answer changes more than was asked for. */
export function withinScope<Answer extends Text>(answer: Answer, scope: AnswerScope): Answer {
  const { workflow, constraints, previous } = scope
  if (previous?.blocks.length && (answer.title !== previous.title || !sameText(previous.blocks, answer.blocks)))
    throw refuse('排版改变了正文内容，原稿已保留', '标题、文字、段落划分、图片和链接必须与给定稿件完全一致')

  const wordsOnly = constraints.imagePolicy === 'off' && workflow !== 'deai'
  // "不要配图" is said of the chosen paragraphs: the pictures elsewhere stay.
  if (constraints.editScope === 'block_ids')
    answer = { ...answer, ...editedParagraphs(answer.blocks, scope, wordsOnly) }
  else if (wordsOnly) answer = { ...answer, blocks: withoutImages(answer.blocks) }
  if (constraints.imagePolicy !== 'off') checkPictures(answer.blocks, scope)
  return answer
}
