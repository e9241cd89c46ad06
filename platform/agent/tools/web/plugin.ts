/*
 * Registers the search tool and, unless switched off, the page tool. Searches go to whatever
 * webSearch service ctx holds at that moment, and pages go through the access check before
 * fetchPage.
 */
import { Failure } from '#common/failure.ts'
import type { HostPlugin, WebAnswer } from '../../contract.ts'
import { defineTool } from '../../tool.ts'
import { createAccess } from '../access/index.ts'
import { createAside } from '../files/aside.ts'
import { fetchPage } from './fetch.ts'

type Settings = { fetch?: boolean; searchTimeoutMs?: number } | undefined

/**
 * Sources are numbered from 1 in list order, which matches the [1], [2] marks that
 * readSearchAnswer puts in the text. An empty text or an empty list leaves no blank paragraph
 * behind.
 */
const sourcesText = ({ text, sources }: WebAnswer) =>
  [
    text,
    sources.length
      ? `来源：\n${sources.map(({ title, url, age }, at) => `[${at + 1}] ${title}${age ? `（${age}）` : ''} ${url}`).join('\n')}`
      : '',
  ]
    .filter(Boolean)
    .join('\n\n')

export const toolWeb: HostPlugin<Settings> = {
  name: 'tool-web',
  inject: ['tools', 'environment'],
  apply(ctx, config) {
    const aside = createAside(ctx)
    const access = createAccess(ctx)
    ctx.use('tools').register(
      defineTool<{ query: string }, WebAnswer>({
        name: 'web_search',
        label: '联网搜索',
        description:
          '联网搜索最新的信息，例如行情、节日、政策和同行做法。回答时用 Markdown 链接写明出处。搜不到时如实说明。',
        parameters: { query: { type: 'string', required: true, minLength: 2, maxLength: 300, description: '搜索词' } },
        output: { render: (_, answer) => sourcesText(answer) },
        async execute({ query }, { signal }) {
          const service = ctx.get('webSearch')
          if (!service) throw new Failure('这里不能联网搜索，请用已知的信息回答，并说明没有查到最新情况')
          // Falls back to 60 seconds; joined with the caller's signal below, so whichever fires
          // first stops the search.
          const late = AbortSignal.timeout(config?.searchTimeoutMs ?? 60_000)
          try {
            return await service.search(query, AbortSignal.any([signal, late]))
          } catch (error) {
            // A Failure already has its message and a cancel belongs to the caller; only other
            // errors get one of the two texts below.
            if (signal.aborted || error instanceof Failure) throw error
            throw new Failure(late.aborted ? '搜索太久没有结果，已停止' : '搜索没有完成，可能网络不通', {
              cause: error,
            })
          }
        },
      }),
    )
    if (config?.fetch === false) return
    ctx.use('tools').register(
      defineTool<{ url: string }, string>({
        name: 'web_fetch',
        label: '打开网页',
        description: '读取一个公开网页的文字内容。只支持 https 地址。',
        parameters: { url: { type: 'string', required: true, minLength: 8, maxLength: 2000 } },
        async execute({ url }, exec) {
          // Throws to stop the tool before any request goes out.
          await access.toOpen(url, exec)
          return fetchPage(url, { aside, signal: exec.signal })
        },
      }),
    )
  },
}
