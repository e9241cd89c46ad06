import type { MentorReceipt } from '#common/agent/receipts.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { askMentorOnce, type MentorBridge, type MentorMatter, type MentorOptions } from './ask-once.ts'

/** A captured account that the mentor is to look at. */
export type Analysis = { id: string; prompt: string; snapshotId: string }

const analyses: MentorMatter = {
  prefix: 'ip-companion-request:',
  begun: ({ fingerprint }, sessionId) => ({ fingerprint, sessionId, phase: 'submitted' }),
  settled: reply => (reply.status === 'succeeded' ? { reply } : {}),
  answered: ({ reply }) => (isRecord(reply) ? (reply as MentorReceipt) : null),
  signedOut: '请在已登录的桌面客户端使用导师',
  changedAccount: '登录账号已变化',
  taken: '请求身份不匹配',
  unclear: cause => new Failure('接纳结果待核对，请查询原请求', { cause }),
  unread: cause => cause,
  unanswered: ({ message }) => new Failure(message || '原请求尚未确认，不会自动重新生成'),
  late: () => new Failure('导师仍在分析，稍后查询原请求'),
}

/** Where the request of an analysis is remembered. */
export const analysisKey = (userId: string, { id }: Pick<Analysis, 'id'>) => `${analyses.prefix}${userId}:${id}`

/** What the mentor says of a captured account, with the knowledge that she has found. */
export const requestMentorAnalysis = (
  bridge: MentorBridge,
  analysis: Analysis,
  options: MentorOptions,
): Promise<MentorReceipt> =>
  askMentorOnce(
    analyses,
    { id: analysis.id, text: analysis.prompt, fingerprint: JSON.stringify(analysis) },
    bridge,
    options,
  )
