/*
 * Stores a batch of topics under its id and gives back what is stored. It reads before it saves,
 * so repeating the call after an interruption returns the first result. Each batch passes the same
 * identity check, whether it was found or just saved.
 */
import type { CompanionState, TopicBatch, TopicInput } from '#common/companion/state.ts'
import { messageOf } from '#common/failure.ts'
import type { CompanionOperation } from '../calendar-request.ts'

function batchIn({ batches }: CompanionState, id: string): TopicBatch | undefined {
  const batch = batches.find(each => each.id === id)
  if (!batch) return undefined
  const ids = new Set(batch.topics.map(topic => topic.id))
  // Ten topics with ten different ids, each starting with the batch id: batch `b1` may hold
  // `b1:0`. A damaged batch throws instead of counting as absent, or the caller would go on to
  // save over it.
  if (batch.topics.length !== 10 || ids.size !== 10 || ![...ids].every(each => each.startsWith(`${id}:`)))
    throw new Error('原批次身份不完整，请保留原结果后核对')
  return batch
}

/** Stores ten candidates once: a batch that is there already wins over what is offered now. */
export async function saveTopicBatch(
  id: string,
  topics: TopicInput[],
  operation: CompanionOperation,
): Promise<TopicBatch> {
  const stored = batchIn(await operation('read'), id)
  if (stored) return stored
  let failure: unknown = new Error('陪跑数据响应无效')
  try {
    const saved = batchIn(await operation('save_batch', { id, topics }), id)
    if (saved) return saved
  } catch (error) {
    // Only this conflict means that another result may have been stored in the meantime, so it
    // leads to a second read; other errors go straight to the caller.
    if (!messageOf(error).includes('批次身份已用于另一份结果')) throw error
    failure = error
  }
  const earlier = batchIn(await operation('read'), id)
  if (earlier) return earlier
  throw failure
}
