/*
 * Reports how a plan's tasks or a single job stand, and fetches what finished ones produced.
 * `result` starts from `status`, so both accept the same identifiers and work on the same task
 * list. For each finished task it then asks the cloud for a link and, unless told otherwise, saves
 * a copy. A link or download that fails becomes a field of that task's output, while an answer for
 * the wrong asset or an unsupported kind rejects the whole call.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { GeneratedDownloads } from '../../../media/downloads.ts'
import { downloadKindOf, type JobView, type MediaCall, type PublicError, ToolFailure } from '../frame/index.ts'
import { assetView, invalidReceipt, jobView, rules } from '../rules.ts'
import { recovered } from './orders.ts'
import { type MediaPlanTask, plans } from './records.ts'

type TaskState = { project_id: unknown; job: JobView; type: MediaPlanTask['type'] }

const shownKinds: readonly unknown[] = ['video_generate', 'avatar', 'effects', 'subtitles', 'cover', 'outfit']
/**
 * Needed for single jobs only: a plan's tasks carry their type themselves.
 */
const isPicture = ({ kind }: JobView) => kind === 'outfit' || kind === 'cover'

/** The states of a plan's tasks, or of any single job of the account. */
export async function status(
  call: MediaCall,
  { plan_id, job_id }: PlainRecord,
): Promise<{ plan_id?: string; tasks: TaskState[] }> {
  // Equal when both identifiers are given or both are missing, so exactly one has to be there.
  if ((plan_id === undefined) === (job_id === undefined)) throw new ToolFailure('请提供一个方案ID或任务ID')
  if (plan_id === undefined) {
    const job = jobView(await call.request('GET', `/v1/jobs/${rules.id(job_id)}`))
    // Without a plan there is no record of the project or the type. The kind decides: `cover`
    // gives `image_edit`, and everything that isn't a picture, even an absent kind, counts as
    // `video`.
    return { tasks: [{ project_id: null, job, type: isPicture(job) ? 'image_edit' : 'video' }] }
  }
  const { id, tasks } = await recovered(call, await plans.load(call.context, rules.id(plan_id)))
  // A task that has no job yet shows its own state as the job's status, so that `result` can read
  // `task.job.status` either way.
  return {
    plan_id: id,
    tasks: tasks.map(({ type, body, job, state }) => ({
      project_id: type === 'video' ? body.project_id : null,
      job: job ?? { status: state },
      type,
    })),
  }
}

type Link = { asset: PlainRecord; url: unknown; expires_at: unknown }

/** A result's current download URL, or why there is none. */
async function linkOf(call: MediaCall, artifactId: string): Promise<{ link?: Link; error: PublicError | null }> {
  let answer: unknown
  try {
    answer = await call.request('GET', `/v1/assets/${artifactId}/media`)
  } catch (error) {
    // Comes before the error is turned into data, so that a call that is no longer valid ends here
    // and isn't reported as a missing link.
    call.check()
    const otherwise = { code: 'MEDIA_ERROR', message: '生成成果暂时无法获取，请稍后重取' }
    return { error: error instanceof ToolFailure ? error.shown : otherwise }
  }
  const { asset, url, expires_at } = isRecord(answer) ? answer : {}
  // An answer that is no record has become `{}` and fails here too. This stands outside the `try`,
  // so it isn't softened into an error field.
  if (!isRecord(asset) || asset.id !== artifactId) throw invalidReceipt('生成结果素材编号不匹配')
  return { link: { asset, url, expires_at }, error: null }
}

/** The results of finished tasks, with their URLs and, by default, copies in the download folder. */
export async function result(call: MediaCall, args: PlainRecord, downloads: Pick<GeneratedDownloads, 'save'>) {
  const { save_local = true } = args
  if (typeof save_local !== 'boolean') throw new ToolFailure('保存选项无效')
  const { plan_id = null, tasks } = await status(call, args)
  const outputs: PlainRecord[] = []
  // One after another, which keeps the outputs in the order of the tasks.
  for (const task of tasks) outputs.push(await outputOf(task))
  return { plan_id, outputs }

  async function outputOf(task: TaskState): Promise<PlainRecord> {
    const { status: state, kind, artifact_id } = task.job
    // An unfinished or failed task is no error here: the other tasks of the plan still deliver
    // their results.
    if (state !== 'succeeded' || !artifact_id) return { ...task, ready: false }
    if (!shownKinds.includes(kind)) throw new ToolFailure('此任务不是图片或视频成果')
    const artifactId = rules.id(artifact_id)
    const { link, error: media_error } = await linkOf(call, artifactId)
    const shown = { asset: link ? assetView(link.asset) : { id: artifactId }, url: link?.url ?? null }
    const ready = link !== undefined
    const found = { ...task, ready, ...shown }
    if (!save_local)
      return {
        ...found,
        media_expires_at: link?.expires_at ?? null,
        local_path: null,
        already_saved: false,
        media_error,
      }

    // The fallback when there is no link, or when its asset's kind maps to no download kind.
    const usual = task.type === 'image_edit' ? 'image' : 'video'
    const saveAs = downloadKindOf(link?.asset.kind) ?? usual
    const { ownerId } = call.expected
    // Tried even without a link, and a failure only yields null, so one bad download doesn't lose
    // the outputs of the other tasks.
    const saved = await downloads.save({ ownerId, artifactId, kind: saveAs, automatic: false }).catch(() => null)
    // The `catch` above also swallows failures caused by the call's own end, so this has to be
    // checked again.
    call.check()
    if (!saved) return { ...found, download_error: '生成成果下载失败，请重取已有成果', media_error }
    // `ready` comes after the spread and overrides it: with a local copy the result is usable even
    // if `url` is null and `media_error` is set.
    return {
      ...found,
      ready: true,
      media_expires_at: link?.expires_at ?? null,
      local_path: saved.path,
      already_saved: saved.alreadySaved,
      media_error,
    }
  }
}
