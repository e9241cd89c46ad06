/*
 * Checks the context plugin against a fake channel: that a turn asks anew and replaces the earlier
 * entry, and that a read nobody answers ends with the message for its cause. The tests play the
 * main process themselves, inspecting what was sent and replying by request number.
 */
import { expect, test, vi } from 'vitest'
import { Context } from '#common/agent/context.ts'
import type { Assembly, AssemblyInput, HostEvents, HostServices } from '#platform/agent/contract.ts'
import { testChannel } from '../../fixture.ts'
import { apply, createContextBridge } from './index.ts'

function start() {
  const main = testChannel()
  const ctx = Context.root<HostServices, HostEvents>()
  apply(ctx, undefined, main.channel)
  const earlier: Assembly = {
    contexts: [
      { name: 'morvia:my-context', text: 'old' },
      { name: 'other', text: 'stays' },
    ],
  }
  // Calls the registered handler directly, with a next step that returns the earlier assembly. The
  // signal is the one input the handler needs here.
  const assemble = async () => {
    const input = { signal: new AbortController().signal } as AssemblyInput
    const [handler] = ctx.handlers('system-prompt/assemble')
    return (await handler?.(earlier, input, async () => earlier))?.contexts
  }
  return { ...main, ctx, assemble }
}

test('every turn gets the latest context, in place of an earlier one', async () => {
  const { assemble, sent, say } = start()
  const first = assemble()
  // The request goes out only after the handler has awaited the next step, so it isn't there yet
  // when assemble returns.
  await vi.waitFor(() => expect(sent).toEqual([{ kind: 'context', requestId: 1 }]))
  const categories = [{ id: 'industry', values: { industry: '蛋糕店' } }]
  say({ kind: 'context-response', requestId: 1, context: { categories, brandAssets: null } })
  const contexts = await first
  // The old entry stood first; its replacement comes last, and the unrelated one stays.
  expect(contexts?.map(({ name }) => name)).toEqual(['other', 'morvia:my-context'])
  expect(contexts?.[1]?.text).toContain('蛋糕店')

  const second = assemble()
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  // A failed second read must give the warning, not the text of the first turn or the old entry.
  say({ kind: 'context-response', requestId: 2, error: true })
  expect((await second)?.[1]?.text).toContain('请勿继续依赖旧资料')
})

test('a read ends with its own sentence when nobody answers any more', async () => {
  // Installed before the reads, because their timeouts start when they are opened.
  vi.useFakeTimers()
  const { channel } = testChannel()
  const bridge = createContextBridge(channel)
  const caller = new AbortController()
  const reads = [bridge.read(new AbortController().signal), bridge.read(caller.signal)]
  // The rejections are caught before anything is aborted, so none goes unhandled. The results keep
  // the order of the reads, though the second ends first.
  const sentences = Promise.all(reads.map(read => read.catch((error: Error) => error.message)))
  caller.abort()
  // Exactly the bridge's limit: the first read times out now, while the second was already ended
  // by its abort.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await sentences).toEqual(['上下文读取超时', '上下文请求已取消'])
  vi.useRealTimers()

  // The read runs up to its wait as soon as it is called, so it is pending when the channel
  // closes. The next one is refused at the start, with the longer sentence.
  const lost = bridge.read(new AbortController().signal)
  channel.close()
  await expect(lost).rejects.toThrow('桌面连接已断开')
  await expect(bridge.read(new AbortController().signal)).rejects.toThrow('桌面连接已断开或请求已取消')
})
