import { isRecord } from '#common/checks.ts'
import type { HostContext } from '#platform/agent/contract.ts'

/** The namespace of the model settings, also in stored profiles. */
const MODEL_SETTINGS = 'llm-deepseek'

export const billingModes = { platform: '平台额度', ownKey: '自配 API key' } as const

/** Whether the account uses the models with the user's own key. Evaluated at every use. */
export function usesOwnKey(ctx: HostContext): boolean {
  const settings = ctx.get('settings')?.describe() ?? []
  const row = settings.find(({ ns, id }) => ns === MODEL_SETTINGS || id === MODEL_SETTINGS)
  return row?.value.billingMode === billingModes.ownKey
}

/** Collects every text member named `apiKeyEnv`, at any depth. */
function* keyReferences(value: unknown): Generator<string> {
  if (Array.isArray(value)) for (const entry of value) yield* keyReferences(entry)
  else if (isRecord(value))
    for (const [name, entry] of Object.entries(value)) {
      if (name === 'apiKeyEnv' && typeof entry === 'string') yield entry
      else yield* keyReferences(entry)
    }
}

/** Whether the model route has its key; the platform's route needs none from the user. */
export async function hasModelCredential(ctx: HostContext): Promise<boolean> {
  if (!usesOwnKey(ctx)) return true
  const settings = ctx.use('settings').describe()
  const references = [...new Set(settings.flatMap(({ value }) => [...keyReferences(value)]))]
  const described = await Promise.all(references.map(reference => ctx.use('credentials').describe(reference)))
  return described.some(({ configured }) => configured)
}
