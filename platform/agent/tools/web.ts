/*
 * Gives an agent a web search tool and a page reading tool, and supplies the search service that
 * the first one uses. A search call goes from toolWeb through the webSearch service of
 * webSearchProvider to the model's messages endpoint, and readSearchAnswer turns the reply into
 * text with numbered sources. A page call must first get past the access check; then fetchPage
 * loads, checks, decodes and reduces the page. The two plugins meet only through ctx, so the
 * search tool has to cope with a missing service. Expected problems are thrown as Failure with a
 * text in Chinese.
 */
import { pageAnswer, searchAnswer } from '#common/agent/addresses.ts'
import { webTools } from '#common/agent/names.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { decodeText } from '#common/text-encoding.ts'
import { type PublicNetwork, publicGet } from '#platform/node/index.ts'
import { defineTool, type HostPlugin, type WebAnswer, type WebSource } from '../contract.ts'
import { createAccess } from './access/index.ts'
import { createTaskRunner, type RunTask } from './files/run-task.ts'
import { excerpt } from './text.ts'

const MOST_BYTES = 5 * 1024 * 1024
const SILENCE_MS = 20_000
const MOST_REDIRECTS = 5

/**
 * These texts serve twice: publicGet receives them as its refusal messages, and fail in fetchPage
 * recognises a refusal by finding the same text again. An edit here keeps both in step.
 */
const refusals = {
  text: '这不是一个网页地址',
  form: '只能打开 https 开头的公开网页',
  private: '这个地址不在公开的网络上，不能打开',
  redirects: '这个网页反复跳转，打不开',
  silent: '这个网页太久没有回应，打不开',
}

/** Decodes a page by the charset that it declares. Pages mix up UTF-8 and GB: there the bytes decide. */
function pageText(bytes: Buffer, contentType: string): string {
  // Latin-1 maps each byte to one character, so the ASCII charset name can be found before the
  // encoding is known. The header is asked first, then these first 2048 bytes.
  const near = bytes.subarray(0, 2048).toString('latin1')
  const [, named = ''] = /charset=["']?([\w-]+)/i.exec(contentType) ?? /charset=["']?([\w-]+)/i.exec(near) ?? []
  // A header with charset=big5 is decoded as Big5 here, while utf8, gbk or gb2312 go on to
  // decodeText whatever the page claims.
  if (named && !/^(utf-?8|gb\w*)$/i.test(named)) {
    try {
      // TextDecoder throws on a name it doesn't know; the empty catch then lets decodeText have
      // the bytes.
      return new TextDecoder(named).decode(bytes)
    } catch {}
  }
  return decodeText(bytes)
}

/** Fetches a public page and returns its readable text. */
export async function fetchPage(
  url: string,
  { runTask, signal, network }: { runTask: RunTask; signal: AbortSignal; network?: PublicNetwork },
): Promise<string> {
  const headers = { 'User-Agent': 'Mozilla/5.0', Accept: 'text/html,text/*;q=0.9', 'Accept-Encoding': 'identity' }
  const options = { headers, silenceMs: SILENCE_MS, mostRedirects: MOST_REDIRECTS, refusals, signal }
  // Passes on a cancel and the refusal texts unchanged, and wraps everything else with its cause.
  // The return type never lets it stand in catch without widening the awaited type.
  const fail = (error: Error): never => {
    if (signal.aborted || Object.values(refusals).includes(error.message)) throw error
    throw new Failure('这个网页打不开，可能网络不通或地址有误', { cause: error })
  }
  const answer = await publicGet(url, options, network).catch(fail)
  const type = String(answer.headers['content-type'] ?? 'text/html')
  // Only status 200 counts, so even 204 is turned away. The type is matched by its start:
  // application/xhtml+xml passes, application/pdf doesn't, and a missing header was taken as
  // text/html above.
  if (answer.status !== 200 || !/^(text\/|application\/(json|xml|xhtml))/i.test(type)) {
    answer.drop()
    throw new Failure(answer.status === 200 ? '这个地址不是文字网页，不能读取' : `这个网页打不开（${answer.status}）`)
  }
  const bytes = await answer.read(MOST_BYTES).catch(fail)
  // An empty Buffer is truthy, so an empty page isn't reported as too large but goes on to the
  // check for readable text.
  if (!bytes) throw new Failure('这个网页过大，不能读取')
  const text = pageText(bytes, type)
  const part = { limit: 800 }
  // HTML of either kind, text/html or application/xhtml+xml, goes to the page task under the
  // caller's signal; plain text, JSON and XML are cut directly.
  const readable = /html/i.test(type) ? await runTask('page', { html: text, part }, signal) : excerpt(text, part).text
  if (!readable.trim()) throw new Failure('这个网页没有可以读取的文字')
  return pageAnswer(answer.url, readable)
}

type SearchSettings = { apiKey?: string; baseURL?: string; model?: string; maxTokens?: number; maxUses?: number }

const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
const NOT_DONE = '搜索没有完成。可以先用已知的信息回答，并说明没有查到最新情况'

/**
 * A missing or unparsable address gives null. An empty title falls back to the address, and age is
 * left out unless page_age is a string.
 */
const sourceOf = ({ title, url, page_age: age }: Record<string, unknown>): WebSource | null =>
  typeof url === 'string' && URL.canParse(url)
    ? { title: String(title || url), url, ...(typeof age === 'string' && { age }) }
    : null

/** Parses a search answer: its text with numbered citations, and the sources. */
export function readSearchAnswer(message: unknown): WebAnswer {
  const blocks = isRecord(message) ? records(message.content) : []
  const sources = new Map<string, WebSource>()
  // Returns the source's number counted from 1, or 0 if it can't be used. A repeated address keeps
  // its first entry and number, because a Map keeps insertion order.
  const add = (found: Record<string, unknown>): number => {
    const source = sourceOf(found)
    if (!source) return 0
    if (!sources.has(source.url)) sources.set(source.url, source)
    return [...sources.keys()].indexOf(source.url) + 1
  }
  // Results are numbered before any text is read, so the numbers follow the result list. With
  // results A and B, a passage citing B, A and B again ends in [2][1]; a cited address not among
  // the results would become 3.
  for (const { type, content } of blocks) if (type === 'web_search_tool_result') records(content).forEach(add)
  const text = blocks
    .filter(({ type }) => type === 'text')
    .map(({ text: words, citations }) => {
      const numbers = [...new Set(records(citations).map(add))].filter(number => number > 0)
      return `${words}${numbers.map(number => `[${number}]`).join('')}`
    })
    .join('\n')
    .trim()
  // Either part alone is enough: sources without text are still returned.
  if (!text && !sources.size) throw new Failure(NOT_DONE)
  return { text, sources: [...sources.values()] }
}

/** Web search through the model service. The settings are read at every search, since they may change. */
export const webSearchProvider: HostPlugin<SearchSettings> = {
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
      if (!apiKey || !baseURL || !model) throw new Failure('还没有设置搜索服务，不能联网搜索')
      const tool = { type: 'web_search_20250305', name: 'web_search', max_uses: maxUses }
      const content = `请搜索并用中文简要回答，写明日期和出处：${query}`
      // Trailing slashes are cut, so a base ending in /v1// still gives /v1/messages. A redirect
      // rejects the call, which keeps the key and the query from following it to another address.
      const response = await fetch(`${baseURL.replace(/\/+$/, '')}/messages`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
        body: JSON.stringify({ model, max_tokens: maxTokens, messages: [{ role: 'user', content }], tools: [tool] }),
        redirect: 'error',
        signal,
      })
      // A body that isn't JSON becomes null, and both paths below then end in NOT_DONE.
      const answer: unknown = await response.json().catch(() => null)
      if (response.ok) return readSearchAnswer(answer)
      const said = isRecord(answer) && isRecord(answer.error) ? answer.error.message : undefined
      throw new Failure(typeof said === 'string' && said.trim() ? said : NOT_DONE)
    }
    // No retries: each search costs money.
    ctx.provide('webSearch', () => ({
      search: (query, signal) => ctx.use('llm').inTurn(signal, () => search(query, signal)),
    }))
  },
}

type ToolSettings = { fetch?: boolean; searchTimeoutMs?: number } | undefined

export const toolWeb: HostPlugin<ToolSettings> = {
  name: 'tool-web',
  inject: ['tools', 'environment'],
  apply(ctx, config) {
    const runTask = createTaskRunner(ctx)
    const access = createAccess(ctx)
    ctx.use('tools').register(
      defineTool<{ query: string }, WebAnswer>({
        name: webTools.search,
        label: '联网搜索',
        description:
          '联网搜索最新的信息，例如行情、节日、政策和同行做法。回答时用 Markdown 链接写明出处。搜不到时如实说明。',
        parameters: { query: { type: 'string', required: true, minLength: 2, maxLength: 300, description: '搜索词' } },
        output: { render: (_, answer) => searchAnswer(answer) },
        async execute({ query }, { signal }) {
          // Looked up at each call, since webSearch isn't in inject: the tool is registered even
          // without a provider and says so when used.
          const service = ctx.get('webSearch')
          if (!service) throw new Failure('这里不能联网搜索，请用已知的信息回答，并说明没有查到最新情况')
          // The clock starts before the service is called, so time spent waiting for a turn counts
          // towards the 60 seconds.
          const late = AbortSignal.timeout(config?.searchTimeoutMs ?? 60_000)
          try {
            // The await matters: without it a rejected search would skip the catch below.
            return await service.search(query, AbortSignal.any([signal, late]))
          } catch (error) {
            // The caller's cancel is tested first, so it isn't reported as a timeout or a network
            // problem.
            if (signal.aborted || error instanceof Failure) throw error
            throw new Failure(late.aborted ? '搜索太久没有结果，已停止' : '搜索没有完成，可能网络不通', {
              cause: error,
            })
          }
        },
      }),
    )
    // Only an explicit false leaves out the page tool; missing settings keep it.
    if (config?.fetch === false) return
    ctx.use('tools').register(
      defineTool<{ url: string }, string>({
        name: webTools.fetch,
        label: '打开网页',
        description:
          '读取一个公开网页的文字内容。只支持 https 地址。用户给出的地址和搜索到的来源可以直接打开，要一字不差；其它地址会先问用户。',
        parameters: { url: { type: 'string', required: true, minLength: 8, maxLength: 2000 } },
        async execute({ url }, exec) {
          // Must finish before the fetch: if it throws, no request is made.
          await access.toOpen(url, exec)
          return fetchPage(url, { runTask, signal: exec.signal, network: ctx.get('publicNetwork') })
        },
      }),
    )
  },
}
