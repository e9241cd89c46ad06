import type { ConfigShape } from '#common/agent/context.ts'
import { isWhole, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { HostContext, ModelConnection, ModelDescription } from '#platform/agent/contract.ts'
import { gatewayOf, SEARCH_MODEL } from '../../gateway/place.ts'
import { billingModes } from '../../model-settings.ts'

const USUAL_TOKENS = 16_384
const MOST_TOKENS = 65_536
const OFFERED = 'deepseek-flash'
const KEY_REFERENCE = 'DEEPSEEK_API_KEY'

export const name = 'llm-deepseek-api-key'
export const inject = ['llm', 'credentials'] as const
export const Config: ConfigShape = {
  billingMode: { type: 'text', enum: Object.values(billingModes), default: billingModes.platform, hidden: true },
  baseURL: { type: 'text', default: '', label: '接口地址' },
  apiKeyEnv: { type: 'credential', default: KEY_REFERENCE, label: 'API key' },
  model: { type: 'text', default: OFFERED, label: '模型' },
  maxTokens: { type: 'number', default: 0, label: '单次回答的最大长度' },
}

const model = (id: string): ModelDescription => ({
  id,
  name: 'DeepSeek Flash',
  contextWindow: 1_000_000,
  maxTokens: USUAL_TOKENS,
  input: ['text', 'image'],
})
/** The second model serves searches by its id and is never offered. */
const platformModels = [model(OFFERED), { ...model(SEARCH_MODEL), hidden: true }]

/** The user's own service may have other model names and lower token limits. */
const ownModel = (id: string): ModelDescription => ({ ...model(id), name: id, contextWindow: 200_000 })

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

async function ownConnection(
  ctx: HostContext,
  { baseURL, apiKeyEnv }: PlainRecord,
  maxTokens: number,
): Promise<ModelConnection> {
  const apiKey = await ctx.use('credentials').resolve(textOf(apiKeyEnv) || KEY_REFERENCE)
  if (!apiKey) throw new Failure('请在模型设置中配置自己的 API key', { code: 'MISSING_CREDENTIAL' })
  if (!/^[\x21-\x7e]+$/.test(apiKey)) throw new Failure('API key 含有空格或其它无效字符，请在模型设置中重新填写')
  const address = textOf(baseURL)
  // The key must not be sent unencrypted, except to a service on this machine.
  if (!URL.canParse(address) || !/^(https:|http:\/\/127\.0\.0\.1[:/])/.test(address))
    throw new Failure('请在模型设置中填写以 https:// 开头的接口地址')
  return { baseURL: address, apiKey, maxTokens, platform: false }
}

function platformConnection(maxTokens: number): ModelConnection {
  const gateway = gatewayOf(process.env)
  if (!gateway) throw new Failure('模型服务连接未准备好')
  return { baseURL: gateway.url, apiKey: gateway.key, maxTokens, platform: true }
}

/**
 * The account's models: on the platform's quota by default, or with the user's own key. The settings change at runtime,
 * so they are read at every use.
 */
export function apply(ctx: HostContext, settings: PlainRecord): void {
  const connection = () => {
    const { maxTokens, billingMode } = settings
    const tokens = Math.min(isWhole(maxTokens, 1) ? maxTokens : USUAL_TOKENS, MOST_TOKENS)
    return billingMode === billingModes.ownKey ? ownConnection(ctx, settings, tokens) : platformConnection(tokens)
  }
  // Fails the start: without the gateway no model call could succeed.
  if (settings.billingMode !== billingModes.ownKey) platformConnection(USUAL_TOKENS)
  const models = () =>
    settings.billingMode === billingModes.ownKey ? [ownModel(textOf(settings.model) || OFFERED)] : platformModels
  ctx.use('llm').registerProvider({ id: 'deepseek-official', name: 'DeepSeek', connection, models })
}
