import { messageOf, statusOf } from '#common/failure.ts'
import { isUnfetched, type PosterJob } from '#common/posters/orders.ts'
import { type Api, isRefused } from '../host.ts'
import type { Item, Result, TextLayer } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { current, state } from '../state/state.ts'
import { typesetLayers } from './base-layers.ts'
import { countStatus, isOpen, saveHistory } from './history.ts'
import { interrupted, type Page } from './page.ts'

/** Sends an item's order and stores the outcome. */
export async function sendOrder(api: Api, item: Item): Promise<void> {
  const { key, order, isLost } = item
  if (!key || !order) return
  item.status = 'submitting'
  item.isLost = undefined
  try {
    const job = await api({ action: 'generate', key, body: order, ...(isLost && { resend: true }) })
    item.job_id = job.id
    item.status = job.status === 'succeeded' ? 'loading' : 'running'
    item.error = undefined
  } catch (error) {
    item.status = isRefused(error) ? 'failed' : 'unknown'
    item.error = messageOf(error)
  }
}

const ended = ['failed', 'cancelled', 'rejected']

/** Whether the quality check is still running, which only its note says. */
const isChecking = ({ receipt }: Item) =>
  receipt?.quality?.status === 'not_evaluated' && !!receipt.quality.user_note?.includes('进行中')

function isSettled(item: Item): boolean {
  const { status, key, job_id, receipt, src, previewAttempts = 0 } = item
  if (status === 'submitting' || !key) return true
  if (status === 'failed') return (!job_id && !receipt) || previewAttempts >= limits.previewAttempts
  return status === 'ready' && !!src && receipt?.quality?.status !== 'not_evaluated'
}

/** Polls the jobs of the current result until their pictures have loaded. */
export function createJobs({ api, render }: Pick<Page, 'api' | 'render'>, copyLayers: (item: Item) => TextLayer[]) {
  let timer: ReturnType<typeof setTimeout> | undefined

  async function takePicture(item: Item, job: PosterJob, isStale: () => boolean): Promise<void> {
    item.artifact_id = job.artifact_id ?? undefined
    if (typesetLayers(item)) item.baseLayers = copyLayers(item)
    const asset = item.receipt?.background_asset_id || job.artifact_id
    if (!asset || item.src === undefined || item.shownAsset !== asset) {
      item.status = 'loading'
      const { dataUrl } = await api({ action: 'image', asset_id: asset ?? '' })
      if (isStale()) return
      if (typeof dataUrl !== 'string' || !dataUrl.startsWith('data:image/')) throw new Error('海报图片尚未载入')
      item.src = dataUrl
      item.shownAsset = asset ?? undefined
    }
    item.status = 'ready'
    item.error = undefined
    item.previewAttempts = 0
  }

  async function query(item: Item, result: Result): Promise<void> {
    const { key = '' } = item
    // The answer is stale if the user has ordered the picture again meanwhile, under a new key.
    const isStale = () => item.key !== key
    const isWanted = () => result.items.includes(item) && Object.values(state.results).includes(result)
    try {
      const job = await api({ action: 'status', ...(item.job_id ? { job_id: item.job_id } : { key }) })
      if (isStale()) return
      item.job_id = job.id
      item.receipt = job.receipt ?? undefined
      if (job.status === 'succeeded') return await takePicture(item, job, isStale)
      if (isUnfetched(job)) {
        await api({ action: 'recover', job_id: job.id }).catch(error => {
          if (isRefused(error)) throw error
        })
        // Counted as a failed attempt to load the picture; the next poll checks again.
        throw new Error(job.error ?? '海报图片尚未载入')
      }
      if (item.receipt?.status === 'unknown') item.status = 'unknown'
      else item.status = ended.includes(job.status) ? 'failed' : 'running'
      item.error = item.status === 'running' ? undefined : (job.error ?? undefined)
    } catch (error) {
      // A finished poster stays visible, even if polling its quality check fails.
      if (isStale() || item.status === 'ready' || item.status === 'submitting') return
      // Sends a lost order again, unless the session was interrupted after the press: then it waits for another one.
      if (statusOf(error) === 404 && !item.job_id && isWanted()) {
        item.isLost = true
        if (item.session === state.session) return sendOrder(api, item)
        item.status = 'failed'
        item.error = item.session === undefined ? undefined : interrupted
        return
      }
      item.error = messageOf(error)
      item.status = 'unknown'
      if (item.receipt?.status !== 'succeeded') return
      item.previewAttempts = (item.previewAttempts ?? 0) + 1
      item.status = item.previewAttempts >= limits.previewAttempts ? 'failed' : 'loading'
    }
  }

  function pollAgain(result: Result): void {
    if (current() !== result) return
    clearTimeout(timer)
    if (isOpen(result) || result.items.some(isChecking))
      timer = setTimeout(() => current() === result && queryJobs(), limits.pollMs)
  }

  /** Polls the open jobs once and loads finished pictures. Only repeats orders that never arrived. */
  async function queryJobs(): Promise<void> {
    clearTimeout(timer)
    const [result, scene, mode] = [current(), state.route, state.mode]
    if (!result) return
    for (const item of result.items) {
      if (isSettled(item)) continue
      const { status } = item
      await query(item, result)
      if (item.status === 'ready' && status !== 'ready' && current() === result) render()
    }
    countStatus(result)
    if (result.status === 'ready' || result.status === 'partial') saveHistory(result, scene, mode)
    if (current() === result) render()
    pollAgain(result)
  }

  /** Resumes polling when the user returns to a result; it stops when the result is left. */
  function followAgain(): void {
    const result = current()
    if (result && (isOpen(result) || result.items.some(item => item.artifact_id && !item.src))) void queryJobs()
  }

  return { queryJobs, followAgain, stopPolling: () => clearTimeout(timer) }
}
