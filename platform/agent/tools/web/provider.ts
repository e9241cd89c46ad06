/*
 * Provides webSearch by asking a model service that can search by itself and turning its reply
 * into text with numbered sources. Each query waits its turn at llm, is posted once and parsed by
 * readSearchAnswer; an error reply becomes a Failure with the service's own message where it has
 * one.
 */
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { HostPlugin, WebAnswer, WebSource } from '../../contract.ts'

type Settings = { apiKey?: string; baseURL?: string; model?: string; maxTokens?: number; maxUses?: number }

/**
 * Anything but an array counts as empty, and entries that aren't records are skipped, so the
 * parser can walk a malformed reply without checks of its own.
 */
const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
const NOT_DONE = '搜索没有完成。可以先用已知的信息回答，并说明没有查到最新情况'

const sourceOf = ({ title, url, page_age: age }: Record<string, unknown>): WebSource | null =>
  typeof url === 'string' && URL.canParse(url)
    ? { title: String(title || url), url, ...(typeof age === 'string' && { age }) }
    : null

/** The words of a search answer, with the number of its source behind everything that was taken from one. */
export function readSearchAnswer(message: unknown): WebAnswer {
  const blocks = isRecord(message) ? records(message.content) : []
  const sources = new Map<string, WebSource>()
  // Serves both results and citations, so one address has one number wherever it turns up. Zero
  // marks an entry without a usable address and is filtered out before the marks are written.
  const add = (found: Record<string, unknown>): number => {
    const source = sourceOf(found)
    if (!source) return 0
    if (!sources.has(source.url)) sources.set(source.url, source)
    return [...sources.keys()].indexOf(source.url) + 1
  }
  for (const { type, content } of blocks) if (type === 'web_search_tool_result') records(content).forEach(add)
  const text = blocks
    .filter(({ type }) => type === 'text')
    .map(({ text: words, citations }) => {
      // The Set drops repeats within one passage: citations numbered 2, 2 and 1 give [2][1].
      const numbers = [...new Set(records(citations).map(add))].filter(number => number > 0)
      return `${words}${numbers.map(number => `[${number}]`).join('')}`
    })
    .join('\n')
    .trim()
  if (!text && !sources.size) throw new Failure(NOT_DONE)
  return { text, sources: [...sources.values()] }
}

/** The search of the model service. Its settings are read at every search: they may change, or be another's. */
export const webSearchProvider: HostPlugin<Settings> = {
  name: 'web-search-deepseek',
  inject: ['llm'],
  Config: {
    apiKey: { type: 'credential', label: 'API key', hidden: true },
    baseURL: { type: 'text', label: '服务地址', hidden: true },
    model: { type: 'text', label: '模型', hidden: true },
    maxTokens: { type: 'number', default: 4096, hidden: true },
    maxUses: { type: 'number', default: 3, hidden: true },
  },
  apply(ctx, config) {
    const search = async (query: string, signal: AbortSignal): Promise<WebAnswer> => {
      const { apiKey, baseURL, model, maxTokens = 4096, maxUses = 3 } = config
      // The settings type makes these three optional, so they're checked here; an empty string is
      // refused like a missing value.
      if (!apiKey || !baseURL || !model) throw new Failure('还没有设置搜索服务，不能联网搜索')
      const tool = { type: 'web_search_20250305', name: 'web_search', max_uses: maxUses }
      const content = `请搜索并用中文简要回答，写明日期和出处：${query}`
      const response = await fetch(`${baseURL.replace(/\/+$/, '')}/messages`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
        body: JSON.stringify({ model, max_tokens: maxTokens, messages: [{ role: 'user', content }], tools: [tool] }),
        redirect: 'error',
        signal,
      })
      const answer: unknown = await response.json().catch(() => null)
      if (response.ok) return readSearchAnswer(answer)
      // Read only after a failed status. A message that is blank or not a string gives way to
      // NOT_DONE.
      const said = isRecord(answer) && isRecord(answer.error) ? answer.error.message : undefined
      throw new Failure(typeof said === 'string' && said.trim() ? said : NOT_DONE)
    }
    // Each search costs money and is sent once.
    ctx.provide('webSearch', () => ({
      // Signal and query go in together: the signal reaches both the wait for a turn and the
      // request itself.
      search: (query, signal) => ctx.use('llm').inTurn(signal, () => search(query, signal)),
    }))
  },
}
