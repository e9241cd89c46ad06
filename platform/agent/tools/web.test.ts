/*
 * Checks how a page is fetched and how a web search is asked and read, without touching the real
 * internet. Pages come from a pretended network that maps host names to addresses, search requests
 * go to a small server on this machine, and a recorded form of answer is parsed directly. What a
 * test opens is pushed to `ends` and closed after it.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test } from 'vitest'
import { Context } from '#common/agent/context.ts'
import { pretendInternet } from '#platform/node/fixture.ts'
import type { HostEvents, HostServices } from '../contract.ts'
import { htmlText } from './files/documents.ts'
import type { RunTask } from './files/run-task.ts'
import { fetchPage, readSearchAnswer, webSearchProvider } from './web.ts'

const ends: (() => unknown)[] = []
afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so nothing is ended twice.
  for (const end of ends.splice(0)) await end()
})

/** Runs the reader's task in this process. */
const runTask = (async (_, { html }: { html: string }) => htmlText(html)) as RunTask

test('a page becomes its text, and what is no page says why', async () => {
  // One host has a public address and the other a private one; the latter must be refused for its
  // address alone.
  const { network } = await pretendInternet({ shop: ['8.8.8.8'], home: ['192.168.0.2'] }, (request, response) => {
    if (request.url === '/picture') return void response.setHeader('Content-Type', 'image/png').end('x')
    if (request.url === '/gone') return void response.writeHead(404).end()
    // The connection breaks after the answer has begun, so the error arises while the body is
    // read.
    if (request.url === '/torn') return void response.write('x', () => response.destroy())
    response.setHeader('Content-Type', 'text/html; charset=gb2312')
    // The heading is encoded as the header's charset says, and the navigation must vanish from the
    // text.
    response.end(Buffer.concat([Buffer.from('<nav>x</nav><h1>'), Buffer.from('b5b0b8e2', 'hex'), Buffer.from('</h1>')]))
  })
  const open = (url: string) => fetchPage(url, { runTask, signal: new AbortController().signal, network })
  expect(await open('https://shop/')).toMatch(/^来源：https:\/\/shop\/\n.*\n\n蛋糕$/)
  await expect(open('https://shop/picture')).rejects.toThrow('不是文字网页')
  await expect(open('https://shop/gone')).rejects.toThrow('打不开（404）')
  await expect(open('https://shop/torn')).rejects.toThrow('可能网络不通')
  await expect(open('https://home/')).rejects.toThrow('不在公开的网络上')
  await expect(open('http://shop/')).rejects.toThrow('只能打开 https')
})

test('a search answer keeps what was said with the number of its source', () => {
  const found = (at: number) => ({ type: 'web_search_result', title: `页 ${at}`, url: `https://e.com/${at}` })
  // Two pages were found and the sentence cites the second, hence “[2]”: numbers count from 1 in
  // the order of the results. The uncited page stays in the list, or the numbers would shift.
  const content = [
    { type: 'web_search_tool_result', content: [found(1), found(2)] },
    { type: 'text', text: '涨了', citations: [{ ...found(2), cited_text: '涨' }] },
  ]
  expect(readSearchAnswer({ content })).toEqual({
    text: '涨了[2]',
    sources: [
      { title: '页 1', url: 'https://e.com/1' },
      { title: '页 2', url: 'https://e.com/2' },
    ],
  })
})

test('a search asks for its settings every time, is sent once, and passes the service’s sentence on', async () => {
  const asked: unknown[] = []
  const server = createServer((request, response) => {
    asked.push(request.headers['x-api-key'])
    response.writeHead(402).end(JSON.stringify({ error: { message: '额度不足' } }))
  })
  // Port 0 lets the system choose a free one, which is read back for `baseURL`.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  ends.push(() => server.close())
  const baseURL = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ctx = Context.root<HostServices, HostEvents>()
  ends.push(() => ctx.dispose())
  // Stands in for the model service and simply runs the call that it is given.
  ctx.provide('llm', () => ({ inTurn: (_, call) => call() }) as HostServices['llm'])
  let key = 'one'
  const settings = {
    baseURL,
    model: 'm',
    // A getter, so that the second search sees the changed key only if the provider reads its
    // settings anew.
    get apiKey() {
      return key
    },
  }
  await ctx.plugin(webSearchProvider, settings).ready
  const search = () => ctx.use('webSearch').search('奶油', new AbortController().signal)
  await expect(search()).rejects.toThrow('额度不足')
  key = 'two'
  await expect(search()).rejects.toThrow('额度不足')
  // Two entries for two searches show that a refused request isn't repeated, and their order shows
  // which key each one used.
  expect(asked).toEqual(['one', 'two'])
})
