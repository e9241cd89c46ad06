/*
 * Registers a single provider, own-key, whose one model and address come from the plugin's
 * settings. The key itself is not in the config, only the reference under which the credentials
 * service finds it.
 */
import { Failure } from '#common/failure.ts'
import type { HostPlugin } from '../contract.ts'

type Config = { baseURL: string; apiKeyEnv: string; model: string; maxTokens: number }

/** Models of any service that speaks the messages protocol, with a key of the user's own. */
export const ownKeyProvider: HostPlugin<Config> = {
  name: 'llm-own-key',
  inject: ['llm', 'credentials'],
  Config: {
    baseURL: { type: 'text', default: '', label: '接口地址' },
    apiKeyEnv: { type: 'credential', default: 'MODEL_API_KEY', label: 'API key' },
    model: { type: 'text', default: 'default', label: '模型' },
    maxTokens: { type: 'number', default: 16_384, label: '单次回答的最大长度' },
  },
  apply(ctx, config) {
    ctx.use('llm').registerProvider({
      id: 'own-key',
      name: '自配模型',
      // The model is listed even without an address; that gap shows only when a connection is
      // requested.
      models: () => [
        { id: config.model, name: config.model, contextWindow: 200_000, maxTokens: 16_384, input: ['text', 'image'] },
      ],
      async connection() {
        if (!config.baseURL) throw new Failure('请先在模型设置中填写接口地址')
        // Asked for at each connection, so no key is kept here.
        const apiKey = (await ctx.use('credentials').resolve(config.apiKeyEnv)) ?? ''
        return { baseURL: config.baseURL, apiKey, maxTokens: config.maxTokens, platform: false }
      },
    })
  },
}
