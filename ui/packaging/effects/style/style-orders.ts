/*
 * Checks the form's texts and turns them into a finished style in the cloud. `make` looks for an
 * open job of the same order, has `begin` send the order if there is none, waits for the job and
 * then finds the style in the account's list. `openJobs` decides what a repeated press does: an
 * entry that stays is resumed, a deleted one makes way for a new order.
 */
import type { SnapshotSource } from '#common/account.ts'
import type { Listed } from '#common/cloud/answers/works.ts'
import type { GenerationJob, JobLookup } from '#common/creation/jobs.ts'
import type { CustomStyle } from '#common/creation/templates.ts'
import { cleanBridgeError, Failure, isGone, statusOf } from '#common/failure.ts'
import { createSendOnce, memoryPendingStore } from '#common/send-once.ts'
import { isUnclearJobOutcome } from '#ui/creation/model/requests/settling.ts'
import { waitForJob } from '#ui/creation/model/requests/waiting.ts'

export type StyleTexts = { name: string; description: string }

export const STYLE_TEXT_LIMITS = { name: 30, description: 500 }
const fieldNames = { name: '风格名称', description: '风格包装描述' }

/** What is wrong with one field of the form; undefined when nothing is. */
export function styleTextTrouble(field: keyof StyleTexts, value: string): string | undefined {
  const { length } = value.trim()
  if (length === 0) return `请填写${fieldNames[field]}`
  const most = STYLE_TEXT_LIMITS[field]
  return length > most ? `${fieldNames[field]}不能超过 ${most} 个字符` : undefined
}

const FAILED = '风格生成失败，请重试'

/**
 * A 404 gets its own message here, which is why `begin` has to carry the status along in its
 * `Failure`.
 */
export const styleFailureMessage = (error: unknown) =>
  statusOf(error) === 404 ? '风格生成服务尚未发布，请稍后重试' : cleanBridgeError(error, FAILED)

type StyleCloud = {
  createCustomStyle(name: string, description: string, key: string): Promise<GenerationJob>
  jobByKey(key: string): Promise<JobLookup>
  job(id: string): Promise<GenerationJob>
  customStyles(): Promise<Listed<CustomStyle>>
}

/**
 * Orders custom styles, which cost money. An order stays open until its style was returned or can't come any more: the
 * same texts resume it, from whichever dialog.
 */
export function createStyleOrders(cloud: StyleCloud) {
  const store = memoryPendingStore()
  // Job ids by order. It lives in memory only, so it is gone after a reload.
  const openJobs = new Map<string, string>()

  async function begin(texts: StyleTexts, order: string, snapshot: SnapshotSource): Promise<string> {
    const outcome = await createSendOnce<GenerationJob>({
      store,
      snapshot,
      send: (_, key) => cloud.createCustomStyle(texts.name, texts.description, key),
      // Looks up what became of an earlier request by its key, so that an order whose answer was
      // lost need not be placed twice.
      async find(key) {
        const job = await cloud.jobByKey(key)
        return job.status === 'unknown' ? { state: 'none' } : { state: 'found', value: job }
      },
      keep: job => void openJobs.set(order, job.id),
    }).send(order, texts)
    if (outcome.state === 'done') return outcome.value.id
    if (outcome.state === 'changed') throw new Error('登录账号已变化')
    throw new Failure(outcome.error.message, { status: outcome.error.status })
  }

  /** Resolves with the finished style. `signal` ends the waiting, not the order. */
  return async function make(texts: StyleTexts, snapshot: SnapshotSource, signal: AbortSignal): Promise<CustomStyle> {
    // JSON keeps the borders between the parts: name "a" with description "b c" differs from "a b"
    // with "c". The user's id keeps another account from resuming this order.
    const order = JSON.stringify([snapshot()?.user?.id, texts.name, texts.description])
    let job: GenerationJob
    try {
      const known = openJobs.get(order)
      const id = known ?? (await begin(texts, order, snapshot))
      job = await waitForJob({
        read: () => cloud.job(id),
        everyMs: 3000,
        remembered: known !== undefined,
        late: '风格还在生成，完成后会出现在风格列表；也可再次点击“生成风格”查看',
        signal,
      })
    } catch (error) {
      // A job that is gone can't finish, so its entry is dropped. Other errors, such as a lost
      // connection or the end of waiting, leave it for the next press.
      if (isGone(error)) openJobs.delete(order)
      throw error
    }
    const { status, artifact_id: picture, error } = job
    if (status !== 'succeeded' || !picture) {
      // An unclear outcome may still turn into a style, so only a clear failure closes the order.
      if (!isUnclearJobOutcome('effects', job)) openJobs.delete(order)
      throw new Error(error ? `风格生成失败：${error}` : FAILED)
    }
    // The job yields a picture, not a style id; the style is the one with that picture as its
    // cover.
    const style = (await cloud.customStyles()).items.find(({ cover_asset_id }) => cover_asset_id === picture)
    // Has to come before the entry is deleted: when nobody is waiting any more, the order stays
    // open and the same texts can still fetch the style.
    signal.throwIfAborted()
    if (!style) throw new Error('风格已生成，但目录尚未刷新，请重新打开风格选择页')
    openJobs.delete(order)
    return style
  }
}
