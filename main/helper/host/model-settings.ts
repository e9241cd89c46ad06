import type { HostContext } from '#platform/agent/contract.ts'

/** The namespace of the model settings, also in stored profiles. */
const MODEL_SETTINGS = 'llm-deepseek'

export const billingModes = { platform: '平台额度', ownKey: '自配 API key' } as const

/** Whether the account's models are used with a key of the user's own; asked anew at every use. */
export function usesOwnKey(ctx: HostContext): boolean {
  const settings = ctx.get('settings')?.describe() ?? []
  const row = settings.find(({ ns, id }) => ns === MODEL_SETTINGS || id === MODEL_SETTINGS)
  return row?.value.billingMode === billingModes.ownKey
}
