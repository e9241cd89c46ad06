import { isHash } from '#common/checks.ts'

/** The model name and the token limit of platform searches. */
export const SEARCH_MODEL = 'deepseek-v4-flash'
export const MOST_SEARCH_TOKENS = 4096

/** The gateway's URL and key from the environment; nothing unless both have exactly the gateway's format. */
export function gatewayOf(environment: NodeJS.ProcessEnv): { url: string; key: string } | null {
  const { MORVIA_PLATFORM_MODEL_URL: url = '', MORVIA_PLATFORM_MODEL_CAP: key } = environment
  return /^http:\/\/127\.0\.0\.1:\d+\/anthropic$/.test(url) && isHash(key) ? { url, key } : null
}
