/*
 * Wraps the runtime's built-in web search so that, on the platform route, its key, address, limits
 * and model come from the gateway. The runtime module is loaded while this one is evaluated, and
 * its name and settings shape are passed on unchanged. The settings reach the search through a
 * proxy that picks the route at each read of a field.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { builtIn } from '#common/agent/names.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { AgentRuntime, HostContext } from '#platform/agent/contract.ts'
import { gatewayOf, MOST_SEARCH_TOKENS, SEARCH_MODEL } from '../../gateway/place.ts'
import { usesOwnKey } from '../../model-settings.ts'

const MOST_USES = 5

// This plugin replaces the profile's package of the same name; the search itself is the runtime's.
const runtimeFile = join(process.env.MORVIA_HARNESS_RUNTIME ?? '', 'vav/runtime.mjs')
/**
 * Importers wait for this load, and a failing import fails this module too. The file URL is needed
 * because import() does not take a Windows drive path.
 */
const runtime: AgentRuntime = await import(pathToFileURL(runtimeFile).href)
const provider = runtime.builtInPlugin(builtIn('vav-web-search-deepseek'))

export const { name, Config } = provider
export const inject = [...(provider.inject ?? []), 'settings'] as const

/**
 * A lower setting is kept: of at most 5 uses, 3 stays 3, while 9 or a missing value gives 5.
 */
const atMost = (most: number, value: unknown) => (typeof value === 'number' ? Math.min(value, most) : most)

/**
 * Overrides the search's settings with the gateway's URL while the platform route is active. Nothing stored
 * changes.
 */
export function platformSearchConfig(
  config: PlainRecord,
  isPlatform: () => boolean,
  environment: NodeJS.ProcessEnv = process.env,
): PlainRecord {
  const platform: Record<string, (gateway: { url: string; key: string }) => unknown> = {
    apiKey: ({ key }) => key,
    baseURL: ({ url }) => `${url}/v1/search`,
    maxTokens: () => atMost(MOST_SEARCH_TOKENS, config.maxTokens),
    maxUses: () => atMost(MOST_USES, config.maxUses),
    model: () => SEARCH_MODEL,
  }
  return new Proxy(config, {
    get(target, field) {
      // The own-property test keeps inherited names such as toString from passing for overrides.
      const onPlatform = typeof field === 'string' && Object.hasOwn(platform, field) ? platform[field] : undefined
      if (!onPlatform || !isPlatform()) return Reflect.get(target, field)
      const gateway = gatewayOf(environment)
      if (!gateway) throw new Failure('搜索服务尚未准备好')
      return onPlatform(gateway)
    },
  })
}

export const apply = (ctx: HostContext, config: unknown): unknown =>
  provider.apply(
    ctx,
    platformSearchConfig(isRecord(config) ? config : {}, () => !usesOwnKey(ctx)),
  )
