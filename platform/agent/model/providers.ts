/*
 * Keeps the model providers that plugins register, picks the one for the next request and limits
 * how many calls run at once. Each caller gets its own service object, but those of one registry
 * share its map and its slots. The choice is worked out anew each time, so a provider that comes
 * or goes counts from the next request. The plugin at the end registers such a provider for an
 * address and key of the user's own.
 */
import { Failure } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import type {
  HostContext,
  HostPlugin,
  HostServices,
  ModelChoice,
  ModelDescription,
  ModelProvider,
} from '../contract.ts'

const CALLS_AT_ONCE = 4

/** The registry of model providers. The chosen model answers, or else the first one that is offered. */
export function createProviders(chosen: () => Partial<ModelChoice>) {
  // A Map keeps the order of registration, which decides both the fallback in choice and the order
  // of offered.
  const providers = new Map<string, ModelProvider>()
  const slots = limiter(CALLS_AT_ONCE)

  const find = (provider: string, model: string) => {
    const found = providers.get(provider)
    // A hidden model is found here too: it can be chosen by name, though offered and the fallback
    // leave it out.
    const description = found?.models().find(({ id }) => id === model)
    return found && description ? { provider: found, model: description } : undefined
  }

  function choice(): { provider: ModelProvider; model: ModelDescription } | undefined {
    const wanted = chosen()
    // A choice with an empty provider or model, or one that is no longer registered, falls through
    // to the first visible model.
    const found = wanted.provider && wanted.model ? find(wanted.provider, wanted.model) : undefined
    if (found) return found
    for (const provider of providers.values()) {
      const model = provider.models().find(({ hidden }) => !hidden)
      if (model) return { provider, model }
    }
    return undefined
  }

  const service = (caller: HostContext): HostServices['llm'] => ({
    registerProvider: provider =>
      caller.effect(() => {
        providers.set(provider.id, provider)
        return () => {
          // Another registration may have taken over the id meanwhile. If A and then B register
          // own-key, undoing A must leave B in place.
          if (providers.get(provider.id) === provider) providers.delete(provider.id)
        }
      }, `model provider ${provider.id}`),
    async resolveModelInfo(provider, model) {
      const found = find(provider, model)
      if (!found) throw new Failure('没有找到这个模型', { code: 'MODEL_NOT_FOUND' })
      return { inputModalities: found.model.input }
    },
    inTurn(signal, call) {
      const run = slots(() => {
        // Runs when the slot is granted, not when the call is queued, so a call aborted while
        // waiting never starts.
        signal?.throwIfAborted()
        return call()
      })
      if (!signal) return run
      // An aborted caller stops waiting for its place in the queue.
      return new Promise((resolve, reject) => {
        const stop = () => reject(signal.reason)
        // A signal that is already aborted fires no further abort event, so a listener alone would
        // miss it.
        if (signal.aborted) stop()
        else signal.addEventListener('abort', stop, { once: true })
        // Without the removal, a signal used for many calls would collect listeners. An abort only
        // ends the waiting; a call that has started must heed the signal itself.
        run.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop))
      })
    },
  })

  return {
    service,
    choice,
    /** Provider and model of the next request; empty names when there is none. */
    names(): ModelChoice {
      const found = choice()
      return { provider: found?.provider.id ?? '', model: found?.model.id ?? '' }
    },
    offered: () =>
      [...providers.values()].flatMap(provider =>
        provider
          .models()
          .filter(({ hidden }) => !hidden)
          .map(({ id, name }) => ({ provider: provider.id, id, name })),
      ),
  }
}

export type Providers = ReturnType<typeof createProviders>

type Config = { baseURL: string; apiKeyEnv: string; model: string; maxTokens: number }

/** Any service with the messages protocol, called with the user's own API key. */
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
      models: () => [
        { id: config.model, name: config.model, contextWindow: 200_000, maxTokens: 16_384, input: ['text', 'image'] },
      ],
      async connection() {
        if (!config.baseURL) throw new Failure('请先在模型设置中填写接口地址')
        // Without a stored key the connection still comes about, with an empty string; only a
        // missing address is refused here.
        const apiKey = (await ctx.use('credentials').resolve(config.apiKeyEnv)) ?? ''
        return { baseURL: config.baseURL, apiKey, maxTokens: config.maxTokens, platform: false }
      },
    })
  },
}
