import { isHash } from '#common/checks.ts'

/** What the platform's searches must name, and may ask for. */
export const SEARCH_MODEL = 'deepseek-v4-flash'
export const MOST_SEARCH_TOKENS = 4096

/** Where the gateway listens and what opens it; nothing unless both have exactly the form that it gives them. */
export function gatewayOf(environment: NodeJS.ProcessEnv): { url: string; key: string } | null {
  const { MORVIA_PLATFORM_MODEL_URL: url = '', MORVIA_PLATFORM_MODEL_CAP: key } = environment
  return /^http:\/\/127\.0\.0\.1:\d+\/anthropic$/.test(url) && isHash(key) ? { url, key } : null
}
