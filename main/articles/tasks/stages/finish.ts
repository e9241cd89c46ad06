/*
 * Prepares the end of a task in two steps. The slow part runs first: it parses the last answer,
 * may take a screenshot and decides whether pictures are still to be made. What comes back is a
 * synchronous function that gets the article as it stands at saving time, compares its revision
 * with the one that the task started from, and changes the article and returns the task record
 * together. Nothing before that function touches the article, so a failure or a newer revision
 * leaves the user's text alone.
 */
import { fallbackMediaPlan } from '#common/articles/method/index.ts'
import type { GrowthResult, StageRow } from '#common/articles/tasks.ts'
import { expressionSource, stageLabels } from '../../method/index.ts'
import type { Capture } from '../../outside/capture.ts'
import type { StoredArticle } from '../../store/records.ts'
import {
  ended,
  failedBy,
  mergeRows,
  resultKept,
  type StagedTask,
  type TaskRecord,
  withoutMaterial,
} from '../../task-records.ts'
import { applyResult, isUnchanged, pictureBlock, recordConversation, replacing } from '../article.ts'
import { checkedResult, checkedText, shownBlocks } from './answers.ts'

/**
 * Without `capture` the screenshot is skipped silently: the task gets neither a row nor a message
 * about it.
 */
export type Surroundings = {
  capture?: Capture
  /** Fails once the account has changed. */
  check(): void
}

/** Ends the task with the current article. The store saves both in one change. */
type Settle = (article: StoredArticle | undefined) => TaskRecord

/** The check found nothing: no rewrite is ordered or paid. */
function nothingToChange(task: StagedTask): Settle {
  const { beforeDetection, input } = task
  const source = expressionSource(task)
  const blocks = shownBlocks(task, source.blocks)
  const result: GrowthResult = {
    title: source.title,
    blocks,
    beforeDetection,
    afterDetection: beforeDetection,
    unchanged: true,
    evaluatedInput: checkedText(task),
  }
  const row: StageRow = { label: stageLabels.detect_input, state: 'succeeded', detail: '已核对原句，无需继续改写' }
  const done = { result, stages: mergeRows(task.stages, [row]) }
  return article => {
    // A deleted article or one with another revision than `baseRevisionId` isn't written to; the
    // result and the new row still go into the record.
    if (!article || !isUnchanged(article, input.baseRevisionId))
      return ended(task, 'review', { ...done, message: '文章已更新，原文检查结果已保留' })
    // Only an article of kind `deai` takes the blocks, which may come from pasted text that it
    // doesn't hold yet. Any other kind already has this text and stays untouched.
    if (article.kind === 'deai') applyResult(article, task.key, { blocks })
    return ended(task, 'succeeded', { ...done, message: '未发现需要调整的表达，已保留原文。' })
  }
}

/** Appends a screenshot of the reference page. A failed one doesn't fail the task. */
async function withScreenshot(
  task: StagedTask,
  { capture, check }: Surroundings,
): Promise<Pick<TaskRecord, 'result' | 'stages' | 'message'>> {
  const { input, result = {}, stages, message } = task
  if (!result.blocks || !input.constraints.screenshot || input.workflow === 'deai' || !capture)
    return { result, stages, message }
  // The user's own reference page comes first. The first source of the answer is used only if
  // search was allowed; an empty string leads to the failed row below.
  const url = input.referenceUrl || (input.constraints.allowSearch && result.sources?.[0]?.url) || ''
  const label = stageLabels.screenshot
  // Keeps the result as it is and makes the reason both the row's detail and the task's message.
  const without = (detail: string, address = '') => ({
    result,
    stages: mergeRows(stages, [{ label, state: 'failed', detail, ...(address && { url: address }) }]),
    message: detail,
  })
  if (!url) return without('没有可截图的参考页面，正文已保留')
  try {
    const shot = await capture(url)
    check()
    return {
      result: { ...result, blocks: [...result.blocks, pictureBlock(shot)] },
      stages: mergeRows(stages, [{ label, state: 'succeeded', detail: '已保存参考页面截图', url }]),
      message,
    }
  } catch {
    return without('参考页面截图失败，正文已保留', url)
  }
}

/** Moves the task on to its pictures; null where it needs none. */
function withPicturesToMake(task: StagedTask): TaskRecord | null {
  const { input, result = {} } = task
  const { title, blocks, design, prompt, alt } = result
  const media: TaskRecord = {
    ...withoutMaterial(task),
    phase: 'media',
    status: 'pending',
    stages: mergeRows(task.stages, [{ label: stageLabels.media, state: 'running' }]),
  }
  // Covers and single images have no text to illustrate, so this case must come before the test
  // for `blocks`, which would end them without a picture.
  if (input.workflow === 'cover' || input.workflow === 'image')
    return { ...media, mediaSpec: { prompt: prompt ?? '', alt: alt ?? '' } }
  if (!blocks || input.constraints.imagePolicy !== 'search_or_generate' || input.workflow === 'deai') return null
  const planned = result.mediaPlan ?? []
  // An empty plan counts like a missing one and gets the fallback. If that is empty too, null lets
  // the text be applied without pictures.
  const plan = planned.length > 0 ? planned : fallbackMediaPlan({ title: title ?? '', blocks }, input.instruction)
  if (plan.length === 0) return null
  // The blocks already include a screenshot, if one was taken, so the pictures are added to that
  // version.
  return {
    ...media,
    mediaBaseBlocks: blocks,
    mediaItems: plan.map(spec => ({ spec, status: 'pending', state: {}, attempt: 0 })),
    preview: { title: title ?? '', blocks, design, phase: 'media' },
  }
}

/** A rewrite whose score isn't better needs the user's consent. */
function noBetter({ result }: TaskRecord, article: StoredArticle): string | null {
  const { beforeDetection, afterDetection } = result ?? {}
  if (!beforeDetection || !afterDetection || article.kind !== 'article' || article.blocks.length === 0) return null
  // A tie is no improvement: 40 before and 40 after needs consent, 40 and 39 doesn't.
  if (afterDetection.score < beforeDetection.score) return null
  return `本次机械表达评分未降低（原文 ${beforeDetection.score}，改写 ${afterDetection.score}），已保留原文。请对比后决定是否使用改写稿。`
}

function applied(task: StagedTask, article: StoredArticle | undefined): TaskRecord {
  const { result = {}, input } = task
  const { blocks, sources = [] } = result
  if (!blocks || !article) return ended(task, 'succeeded')
  // The revision is compared before the score, so that a rewrite is never applied over text that
  // the user has changed since.
  if (!isUnchanged(article, input.baseRevisionId)) return ended(task, 'review', { message: resultKept })
  const message = noBetter(task, article)
  if (message) return ended(task, 'review', { message })
  // Has to run before `applyResult`, while the article still holds the content that is about to be
  // replaced.
  const replaced = replacing(task, article)
  applyResult(article, task.key, { ...result, sources })
  return ended(task, 'succeeded', replaced)
}

/**
 * Handles the answer of the last stage: validates the text, then applies it, keeps it for review or goes on to the
 * pictures. The article is read last, since the user goes on writing during the seconds that a screenshot takes.
 */
export async function finish(task: StagedTask, answer: string, around: Surroundings): Promise<Settle> {
  try {
    if (task.phase === 'detect_input') {
      const settle = nothingToChange(task)
      return article => recordConversation(article, settle(article))
    }
    const checked = { ...task, ...checkedResult(task, answer) }
    const validation: StageRow = {
      id: 'validation',
      label: '校验内容',
      state: 'succeeded',
      detail: '已校验内容结构、篇幅与修改范围',
    }
    const valid = { ...checked, stages: mergeRows(checked.stages, [validation]) }
    const whole = { ...valid, ...(await withScreenshot(valid, around)) }
    const illustrated = withPicturesToMake(whole)
    // With pictures still to make, the article is neither changed nor given a conversation entry
    // here; the record just moves on to the `media` phase.
    return article => illustrated ?? recordConversation(article, applied(whole, article))
  } catch (error) {
    // Covers parsing, validation and scope errors from above. The article is ignored, so it keeps
    // its text.
    return () => failedBy(task, error)
  }
}
