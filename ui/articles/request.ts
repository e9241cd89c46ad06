import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import type { GrowthOperations } from './operations.ts'

/** Heard by every open page of the articles, whoever made the change. */
export const growthChange = 'morvia-growth-change'

const changing: readonly (keyof GrowthOperations)[] = ['save', 'rename', 'delete', 'restoreDeleted', 'create']

type Fields<Name extends keyof GrowthOperations> =
  Record<never, never> extends GrowthOperations[Name][0]
    ? [fields?: GrowthOperations[Name][0]]
    : [fields: GrowthOperations[Name][0]]

/** Asks the article service for one operation; a failure carries the sentence that the user reads. */
export async function requestWechatGrowth<Name extends keyof GrowthOperations>(
  operation: Name,
  ...[fields]: Fields<Name>
): Promise<GrowthOperations[Name][1]> {
  const bridge = getDesktopBridge()
  // An ordinary browser has no such method.
  if (!('wechatGrowth' in bridge)) throw new Error('请在Morvia客户端中打开公众号获客')
  let answer: unknown
  try {
    answer = await bridge.wechatGrowth({ operation, ...fields })
  } catch (error) {
    throw new Error(cleanBridgeError(error, '操作未完成，请重试'), { cause: error })
  }
  if (changing.includes(operation)) window.dispatchEvent(new Event(growthChange))
  return answer as GrowthOperations[Name][1]
}
