import { messageOf, statusOf } from '#common/failure.ts'
import { isUnfetched, type PosterJob } from '#common/posters/orders.ts'
import { type Api, isRefused } from '../host.ts'
import type { Item, Result } from '../state/records.ts'
import { limits } from '../state/scenes.ts'
import { current, state } from '../state/state.ts'
import { layersOfReceipt } from './base-layers.ts'
import { countStatus, isOpen, saveHistory } from './history.ts'
import type { Page } from './page.ts'

/** Sends an item's order and notes what became of it. `resend`: it may have gone out before, and never arrived. */
export async function sendOrder(api: Api, item: Item, resend = false): Promise<void> {
  const { key, order } = item
  if (!key || !order) return
  item.status = 'submitting'
  try {
    const job = await api({ action: 'generate', key, body: order, ...(resend && { resend }) })
    item.job_id = job.id
    item.status = job.status === 'succeeded' ? 'loading' : 'running'
    item.error = undefined
  } catch (error) {
    item.status = isRefused(error) ? 'failed' : 'unknown'
    item.error = messageOf(error)
  }
}

const ended = ['failed', 'cancelled', 'rejected']

/** A quality check that still runs says so in its note. */
const isChecking = ({ receipt }: Item) =>
  receipt?.quality?.status === 'not_evaluated' && !!receipt.quality.user_note?.includes('进行中')

function isSettled(item: Item): boolean {
  const { status, key, job_id, receipt, src, previewAttempts = 0 } = item
  if (status === 'submitting' || !key) return true
  if (status === 'failed') return (!job_id && !receipt) || previewAttempts >= limits.previewAttempts
  return status === 'ready' && !!src && receipt?.quality?.status !== 'not_evaluated'
}

/** Follows the jobs of the shown result until their pictures are there. */
export function createJobs({ api, render }: Pick<Page, 'api' | 'render'>) {
  let timer: ReturnType<typeof setTimeout> | undefined

  async function takePicture(item: Item, job: PosterJob, isStale: () => boolean): Promise<void> {
    const { text_layers: layers, background_asset_id: background } = item.receipt ?? {}
    item.artifact_id = job.artifact_id ?? undefined
    if (!item.copyEdited && Array.isArray(layers) && layers.every(layer => Array.isArray(layer?.lines)))
      item.baseLayers = layersOfReceipt(layers)
    const asset = background || job.artifact_id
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
    // While this waits the user may have ordered the picture anew: the old answer says nothing about that.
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
        // It counts like a picture that can't be read: the next query sees whether it has come.
        throw new Error(job.error ?? '海报图片尚未载入')
      }
      if (item.receipt?.status === 'unknown') item.status = 'unknown'
      else item.status = ended.includes(job.status) ? 'failed' : 'running'
      item.error = item.status === 'running' ? undefined : (job.error ?? undefined)
    } catch (error) {
      // A finished poster stays on the screen, even if its check can't be asked for at the moment.
      if (isStale() || item.status === 'ready' || item.status === 'submitting') return
      // The order never reached the cloud. Under its own key it can't be made twice, even if it is only late.
      if (statusOf(error) === 404 && !item.job_id && isWanted()) return sendOrder(api, item, true)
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

  /** Looks the open jobs up and loads the pictures that are finished. It never orders anything. */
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

  /** Goes on following a result that the user comes back to: whoever leaves one leaves its polling, too. */
  function followAgain(): void {
    const result = current()
    if (result && (isOpen(result) || result.items.some(item => item.artifact_id && !item.src))) void queryJobs()
  }

  return { queryJobs, followAgain, stopPolling: () => clearTimeout(timer) }
}
