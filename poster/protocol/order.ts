import { messageOf } from '#common/failure.ts'
import { type Api, isRefused } from '../frame/request.ts'
import type { Item } from '../state/records.ts'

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
