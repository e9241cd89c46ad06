import { isRecord } from '#common/checks.ts'
import { type CloudErrorEnvelope, cloudError } from '#common/cloud/exchange.ts'
import { withSafeAddress } from './addresses.ts'

/** Undefined, which JSON can't express, stands for a body that is cut off or no JSON. */
const parsed = (response: Response): Promise<unknown> => response.json().catch(() => undefined)

/** The value of a successful answer, or an envelope with a sentence for the user. */
export async function responseJSON(response: Response, requestPath: string, apiOrigin: string): Promise<unknown> {
  if (response.status === 204) return undefined
  const answer = await parsed(response)
  if (!response.ok || answer === undefined) return failureOf(response.status, answer)
  return withSafeAddress(answer, requestPath, apiOrigin)
}

/** The envelope of an answer that is known to have failed. */
export const readFailure = async (response: Response) => failureOf(response.status, await parsed(response))

function failureOf(status: number, answer: unknown): CloudErrorEnvelope {
  if (answer === undefined) {
    if (status === 503) return cloudError(status, '云端服务维护中，请稍后重试')
    if (status === 404) return cloudError(status, '请求接口尚未发布，请稍后重试')
    if (status >= 500) return cloudError(status, '云端服务暂不可用，请核对原请求结果')
    return cloudError(502, '云端返回格式无效，请核对原请求结果')
  }
  const detail = isRecord(answer) ? answer.detail : undefined
  if (typeof detail === 'string') return cloudError(status, detail)
  const code = isRecord(detail) && typeof detail.code === 'string' ? detail.code : ''
  if (code === 'PORTRAIT_PREP_REQUIRED')
    return cloudError(status, '请先完成本地人像美化', status === 422 ? code : undefined)
  // No other code passes: pages take some of them for a change of account.
  return cloudError(status, '请求失败，请检查输入后重试', code.startsWith('TEXT_REQUEST_') ? code : undefined)
}
