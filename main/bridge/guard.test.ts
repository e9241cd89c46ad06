/*
 * Tests the checks that registerChannels puts in front of the handlers. setUp registers four
 * channels with one shared mock and collects the guarded callbacks in a map, and its call helper
 * then plays the page. The tests vary the sender, the error thrown by the handler and the
 * updater's status, and see whether the handler's answer or a refusal comes back.
 */
import { expect, test, vi } from 'vitest'
import type { UpdateState } from '#common/bridge/index.ts'
import { FILE_ACCESS_DENIED } from '#common/failure.ts'
import type { Call, DesktopShell, Page, Window } from '#platform/shell/index.ts'
import { type Handlers, registerChannels } from './guard.ts'

const entry = 'morvia-app://ui/r/builtin/index.html'

function setUp(status: UpdateState['status'] = 'idle') {
  // An empty object is enough, because another empty object has to be refused: what counts is the
  // identity of the page, not its content.
  const page = {} as Page
  const answers = new Map<string, Parameters<DesktopShell['answer']>[1]>()
  // A mutable holder, so a test can take the window away after registration. The guard asks for
  // the window on each call and notices.
  const window: { now: Window | null } = { now: { page, closed: false } as Window }
  const handler = vi.fn(() => 'answered')
  const channels = ['dovrel:version', 'dovrel:auth-login', 'dovrel:auth-send-sms', 'dovrel:update-state']
  registerChannels(
    {
      shell: { answer: (channel, answer) => void answers.set(channel, answer) },
      mainWindow: () => window.now,
      // Without a loader there are no probe calls, so each call goes on to the sender check.
      loader: () => null,
      // The part after # is cut off, so the page's own routes such as #/copy still count as the
      // entry address.
      isTrustedAddress: address => address.split('#')[0] === entry,
      updater: { snapshot: () => ({ status, currentVersion: '1' }), locked: () => /saving|installing/.test(status) },
    },
    Object.fromEntries(channels.map(channel => [channel, handler])) as unknown as Handlers,
  )
  // The guard throws its refusals synchronously; the async wrapper turns them into rejections that
  // the tests can await.
  const call = async (channel: string, from: Partial<Call> = {}) =>
    answers.get(channel)?.({ page, mainFrame: true, url: `${entry}#/copy`, ...from })
  return { call, window, handler }
}

test('only the main frame of the main window at its own address is served', async () => {
  const { call, window, handler } = setUp()
  await expect(call('dovrel:version')).resolves.toBe('answered')
  const refused = '不允许的窗口请求'
  await expect(call('dovrel:version', { mainFrame: false })).rejects.toThrow(refused)
  await expect(call('dovrel:version', { page: {} as Page })).rejects.toThrow(refused)
  await expect(call('dovrel:version', { url: 'https://example.com/' })).rejects.toThrow(refused)
  window.now = null
  await expect(call('dovrel:version')).rejects.toThrow(refused)
  // One accepted call and four refused ones: a refusal must come before the handler runs, not
  // after.
  expect(handler).toHaveBeenCalledTimes(1)
})

test('a page never shows the words of the file system', async () => {
  const { call, handler } = setUp()
  const failing = (error: Error) => {
    handler.mockImplementationOnce(() => {
      throw error
    })
    return call('dovrel:version')
  }
  // Failures of the system are recognised by their code. The plain Error further down has none and
  // keeps its own message.
  const ofSystem = (code: string) => failing(Object.assign(new Error(`${code}: …, write`), { code }))
  await expect(ofSystem('ENOSPC')).rejects.toThrow('磁盘空间不足，请清理后重试')
  await expect(ofSystem('EBUSY')).rejects.toThrow('文件正被其他程序使用，请关闭后重试')
  await expect(failing(new Error('下载目录不存在'))).rejects.toThrow('下载目录不存在')
  await expect(ofSystem('EACCES')).rejects.toThrow(FILE_ACCESS_DENIED)
})

// Both statuses count as locked, and that check comes first, so a login during installation gets
// the saving message. Sending an SMS isn't among the locked sign-in channels, and update-state
// passes during installation because of its dovrel:update prefix.
test.each([
  ['saving', 'dovrel:auth-login', '正在保存工作并更新，请稍候'],
  ['saving', 'dovrel:auth-send-sms', null],
  ['saving', 'dovrel:version', null],
  ['installing', 'dovrel:auth-login', '正在保存工作并更新，请稍候'],
  ['installing', 'dovrel:version', '正在安装更新，请稍候'],
  ['installing', 'dovrel:update-state', null],
] as const)('while the updater is %s, %s answers %s', async (status, channel, refusal) => {
  const answer = setUp(status).call(channel)
  if (refusal) await expect(answer).rejects.toThrow(refusal)
  else await expect(answer).resolves.toBe('answered')
})
