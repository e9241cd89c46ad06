import type { BridgeCalls, BridgeChannel } from '#common/bridge/methods.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import { isTrustedSender } from '../program/policy.ts'
import { withReadableFailures } from '../program/readable-failures.ts'
import type { Updater } from '../updater/controller.ts'
import type { WebLoader } from '../web-loader/loader.ts'

/**
 * One handler per channel. The types describe the page's own code, but a page may send anything: handlers or their
 * services validate what they get.
 */
export type Handlers = {
  [Channel in BridgeChannel]: (
    ...sent: Parameters<BridgeCalls[Channel]>
  ) => ReturnType<BridgeCalls[Channel]> | Awaited<ReturnType<BridgeCalls[Channel]>>
}

const signInChannels: ReadonlySet<BridgeChannel> = new Set<BridgeChannel>([
  'dovrel:auth-login',
  'dovrel:auth-test-login',
  'dovrel:auth-logout',
  'dovrel:auth-wechat',
  'dovrel:auth-scan-start',
  'dovrel:auth-scan-status',
])

export type Guard = {
  shell: Pick<DesktopShell, 'answer'>
  mainWindow(): Window | null
  loader(): WebLoader | null
  /** Whether this URL belongs to the interface in the main window. */
  isTrustedAddress(address: string): boolean
  updater: Pick<Updater, 'snapshot' | 'locked'>
}

/**
 * Registers all channels behind one check: only the main window's page may call, and during an update not all of it.
 */
export function registerChannels(guard: Guard, handlers: Handlers): void {
  const { shell, mainWindow, loader, isTrustedAddress, updater } = guard

  for (const [name, answer] of Object.entries(handlers)) {
    const channel = name as BridgeChannel
    const handler = answer as (...sent: unknown[]) => unknown
    shell.answer(channel, (call, ...values) => {
      const resources = loader()
      if (resources?.isProbe(call)) return resources.probeRequest(channel, values[0])
      if (!isTrustedSender(call, mainWindow(), isTrustedAddress)) throw new Error('不允许的窗口请求')
      if (updater.locked() && signInChannels.has(channel)) throw new Error('正在保存工作并更新，请稍候')
      if (updater.snapshot().status === 'installing' && !channel.startsWith('dovrel:update'))
        throw new Error('正在安装更新，请稍候')
      return withReadableFailures(() => handler(...values))
    })
  }
}
