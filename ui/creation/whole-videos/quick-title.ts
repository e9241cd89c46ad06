/*
 * Obtains a title for a whole video from its copy and hands it to the run, which keeps it. The
 * order goes out under a key made from the run's id; if the answer has no usable text, the same
 * key is looked up every 3 seconds until the request has ended. Stops that can go on later are
 * thrown as `QuickVideoWaiting`, final failures as plain errors.
 */
import type { SnapshotSource } from '#common/account.ts'
import { isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import { statusOf } from '#common/failure.ts'
import { createSendOnce, memoryPendingStore } from '#common/send-once.ts'
import { follow } from '#common/waiting.ts'
import { isAccountChangeError, settling } from '../model/requests/settling.ts'
import type { RunHand } from './quick-stages.ts'
import { accountChanged, QuickVideoWaiting } from './quick-stops.ts'

export type QuickTitleNeeds = {
  snapshot: SnapshotSource
  title(copy: string, provider: string, key: string): Promise<{ text?: string }>
  titleRequest(key: string): Promise<{ status: string; result?: unknown; error?: unknown }>
}

/**
 * Blank text counts as missing, so `{ text: ' ' }` gives undefined.
 */
const textIn = (value: unknown, member: 'text' | 'message') => {
  const text = isRecord(value) ? value[member] : undefined
  return typeof text === 'string' && text.trim() ? text : undefined
}

const unclear = () => new QuickVideoWaiting('标题请求结果尚未确认，重新打开一键配置可继续核对同一请求')

/** Writes the title and adds it to the run. When there will be none it fails with a sentence that is no stop. */
export async function makeTitle(hand: RunHand, { snapshot, title, titleRequest }: QuickTitleNeeds): Promise<void> {
  const { id, input, title: written } = hand.run()
  if (written) return
  hand.report('正在生成标题和话题')
  // A later start of the same run builds the same key, so it repeats the earlier request instead
  // of making a different one.
  const key = `${id}-title`
  const orders = createSendOnce<{ text?: string }>({
    snapshot,
    // The stored run is the record: its id gives the key, its settings the text.
    store: memoryPendingStore(),
    newKey: () => key,
    send: () => title(input.copy, input.textProvider, key).catch(failedAnswer),
    settling: settling.generation,
  })
  const outcome = await orders.send('title', input.copy)
  if (outcome.state === 'changed') throw accountChanged()
  hand.guard()
  // A `done` answer without text is no failure yet: the lookup below decides.
  const answered = outcome.state === 'done' ? textIn(outcome.value, 'text') : undefined
  if (answered) return hand.keep({ title: answered })
  const failure = outcome.state === 'done' ? undefined : outcome.error
  if (isAccountChangeError(failure)) throw accountChanged()

  async function look() {
    hand.guard()
    const found = await titleRequest(key).catch(error => {
      // A refused request leaves nothing to find.
      if (outcome.state === 'refused' && statusOf(error) === 404) throw new Error(outcome.error.message)
      throw isAccountChangeError(error) ? accountChanged() : unclear()
    })
    hand.guard()
    if (found.status === 'pending') hand.report('正在查询同一标题请求')
    return found
  }
  const { status, result, error } = await follow({
    read: look,
    ended: found => found.status !== 'pending',
    everyMs: 3000,
    signal: hand.signal,
  })
  if (status === 'failed') throw new Error(textIn(error, 'message') ?? '标题生成失败')
  // A status other than `failed` or `succeeded` proves nothing about the title, so the run waits
  // rather than fails.
  if (status !== 'succeeded') throw unclear()
  const found = textIn(result, 'text')
  if (!found) throw new Error('标题生成没有返回可用文字')
  await hand.keep({ title: found })
}
