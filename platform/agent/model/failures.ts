import { isRecord } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import type { ModelConnection } from '../contract.ts'

/** An error response of a model service. An error event in the middle of an answer has no status. */
export type Refusal = { status?: number; type?: string; message?: string }

type Cause = {
  statuses: readonly number[]
  /** Matches the error's type and message. It counts before the status, which differs from service to service. */
  words?: RegExp
  /** What the user reads: the next step. */
  next: string
  /** The same for users with their own API key. */
  ownKey?: string
}

const IN_TROUBLE = '模型服务暂时出了问题，请过几分钟再试。'

const causes: readonly Cause[] = [
  {
    statuses: [413],
    words:
      /(prompt|input|request|context|message)s?\b.{0,40}too (long|large)|request_too_large|context.(length|window|limit)|too many tokens/i,
    next: '这段对话的内容太多，模型收不下。请新建对话，或少附几张图片。',
  },
  {
    statuses: [402],
    words:
      /billing|(credit|account) balance|insufficient.{0,12}(balance|quota|credit|fund)|exceeded your current quota/i,
    next: '额度不足，请充值后再试。',
    ownKey: 'API key 的账户余额不足。请到模型服务那边充值，或在设置的“模型”里改用平台额度。',
  },
  {
    statuses: [401],
    words: /authentication|(invalid|incorrect|expired).{0,12}api.?key/i,
    next: '登录已经失效，请重新登录后再试。',
    ownKey: '模型服务没有接受当前的 API key，请在设置的“模型”里重新填写。',
  },
  {
    statuses: [403],
    words: /permission_error/,
    next: '当前账号不能使用这个模型，请稍后再试。',
    ownKey: '当前的 API key 不能使用这个模型，请在设置的“模型”里换一个模型或 API key。',
  },
  {
    statuses: [404],
    words: /not_found_error|model.{0,60}not (found|exist)/i,
    next: '当前模型暂时不能使用，请稍后再试。',
    ownKey: '模型服务那边没有这个模型，请在设置的“模型”里检查模型名称和接口地址。',
  },
  {
    statuses: [],
    words: /max_tokens/,
    next: IN_TROUBLE,
    ownKey: '这个模型一次写不了生意帮手要的长度。请在设置的“模型”里换一个模型，或改用平台额度。',
  },
  { statuses: [429], words: /rate.?limit/i, next: '当前模型请求较多，请稍等片刻再试。' },
  { statuses: [503, 529], words: /overloaded/i, next: '模型服务现在很忙，请过几分钟再试。' },
  {
    statuses: [400, 422],
    next: '模型没有接受这次请求。请换个说法再试；还是不行，就新建对话。',
    ownKey: '模型没有接受这次请求。请新建对话再试；还是不行，就在设置的“模型”里检查模型名称和接口地址。',
  },
]

/** The failure for the user: the service's own message when it is Chinese, otherwise the sentence of its cause. */
export function refusedBy({ platform }: Pick<ModelConnection, 'platform'>, refusal: Refusal): Failure {
  const { status = 0, type = '', message = '' } = refusal
  const more = { status: status || undefined, code: type || undefined }
  if (/\p{Script=Han}/u.test(message)) return new Failure(message, more)
  const cause =
    causes.find(({ words }) => words?.test(`${type} ${message}`)) ??
    causes.find(({ statuses }) => statuses.includes(status))
  if (!cause) return new Failure(IN_TROUBLE, more)
  return new Failure(platform ? cause.next : (cause.ownKey ?? cause.next), more)
}

/** Error codes of connections that were never established. */
const neverArrived: readonly unknown[] = [
  ...['ENOTFOUND', 'EAI_AGAIN', 'ECONNREFUSED', 'ENETUNREACH', 'EHOSTUNREACH', 'UND_ERR_CONNECT_TIMEOUT'],
]

/** An established connection can be lost with the same codes; then the request may have arrived. */
const wasOpen = (cause: unknown) => isRecord(cause) && (cause.syscall === 'read' || cause.syscall === 'write')

/**
 * The failure of a request that certainly never reached the service; undefined when it may have. Only for the user's
 * own API key: the program's relay reports its network failures itself.
 */
export const unreachable = ({ platform }: Pick<ModelConnection, 'platform'>, error: unknown): Failure | undefined =>
  !platform && error instanceof Error && neverArrived.includes(codeOf(error.cause)) && !wasOpen(error.cause)
    ? new Failure('连不上模型服务，这次没有发出。请检查网络，以及设置的“模型”里的接口地址。', { cause: error })
    : undefined
