import { type ArticleBlock, isText } from '#common/articles/blocks.ts'
import { QUALITY_CHECKS } from '#common/articles/method/index.ts'
import {
  type GrowthImage,
  type GrowthResult,
  type PublicTask,
  readingLabel,
  type StageRow,
} from '#common/articles/tasks.ts'
import { stageLabels } from '../method/index.ts'
import { isActive, mergeRows, type StoredTask } from '../task-records.ts'

/** Matches the tools' technical messages about invalid JSON. */
const aboutJson = /tool input is invalid json|invalid json[\s\S]*tool/i
/** Matches the message for an interrupted stream, which speaks of a conversation that articles don't have. */
const aboutConversation = /回复连接提前结束/

/** Rewords messages of the agent host for articles. */
function readable(message = ''): string {
  if (aboutJson.test(message)) return '本次内容校验未完成，原稿已保留，请重试。'
  if (aboutConversation.test(message))
    return '连接中途断开，这次没有写完，原稿已保留。断开前写的部分可能已计费，请检查网络后再重新生成。'
  return message
}

/** Copies blocks without touching pictures: reading one loads megabytes, and the list of tasks is polled. */
const withoutPictures = (blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  blocks.map(block => {
    if (isText(block)) return block
    const { tag, variant, href, alt, style, children } = block
    return {
      tag,
      ...(variant && { variant }),
      ...(href !== undefined && { href }),
      ...(alt !== undefined && { alt }),
      ...(style && { style }),
      ...(children && { children: withoutPictures(children) }),
    }
  })

const imageDetails = ({ assetId, model, alt, width, height }: GrowthImage) => ({ assetId, model, alt, width, height })

const publicResult = ({ blocks, image, ...result }: GrowthResult): PublicTask['result'] => ({
  ...result,
  ...(blocks && { blocks: withoutPictures(blocks) }),
  ...(image && { image: imageDetails(image) }),
})

function rowsOf({ stages, quality, status, message }: StoredTask): StageRow[] {
  const checks = quality?.checks.map(
    ({ id, status, note }): StageRow => ({
      id: `quality-${id}`,
      label: QUALITY_CHECKS[id],
      detail: note,
      state: status === 'pass' ? 'succeeded' : 'failed',
    }),
  )
  return mergeRows(stages, checks ?? []).map(row => {
    const stopped = status === 'failed' && row.state === 'running'
    const detail = readable((stopped && message) || row.detail)
    return { ...row, ...(stopped && { state: 'failed' }), ...(detail && { detail }) }
  })
}

export const unfinishedMedia = ({ mediaItems = [] }: Pick<StoredTask, 'mediaItems'>) =>
  mediaItems.filter(({ status }) => status !== 'succeeded').length

/** Warns when the original of an imitation could not be read: the article would look like any other. */
function unreadReference({ input, status, stages }: StoredTask): string {
  const readings = stages.filter(({ label }) => label === readingLabel)
  const isUnread = readings.length > 0 && readings.every(({ state }) => state === 'failed')
  if (input.inputMode !== 'remix_url' || status !== 'succeeded' || !isUnread) return ''
  return '参考链接没有读到，文章按你的业务资料写成。可以改用“直接粘贴文本”再仿写。'
}

/** A task as the page sees it. */
export function publicTask(task: StoredTask): PublicTask {
  const { key, articleId, status, createdAt, input, message, result, pipeline, preview } = task
  const { replacedRevisionId, withdrawn } = task
  const { workflow, referenceText, baseRevisionId } = input
  return {
    key,
    articleId,
    status,
    createdAt,
    workflow,
    message: readable(message) + unreadReference(task),
    ...((workflow === 'deai' || workflow === 'detect') && { sourceText: referenceText }),
    result: result ? publicResult(result) : null,
    mediaFailures: unfinishedMedia(task),
    stages: rowsOf(task),
    plannedStages: pipeline.map(stage => stageLabels[stage]),
    preview: isActive(task) && preview ? preview : null,
    baseRevisionId: task.mediaBaseRevisionId ?? baseRevisionId,
    ...(replacedRevisionId && { replacedRevisionId }),
    ...(withdrawn && { withdrawn }),
  }
}
