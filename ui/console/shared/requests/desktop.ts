/*
 * Passes downloads and page openings to the desktop bridge, together with the id of the open
 * enterprise. Four of the operations go through `ask`; the channel entry makes its own checks,
 * because it has a separate message for each thing that can be missing.
 */
import type { DovrelDesktop, SaveOutcome } from '#common/bridge/index.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { boundWorkspace } from './request.ts'

/** Operations that only the desktop program has. They get ids and flags, never URLs, paths or bytes. */

type Operation =
  'downloadCustomerAttachment' | 'downloadCustomerExport' | 'downloadCustomerReport' | 'openCustomerHomepage'

/**
 * The bridge is treated as `Partial` because an installed client may lack a method; it is looked
 * up by name before the call. A missing enterprise is reported with the same `missing` text. As
 * the function is async, callers get both as a rejected promise, not as a synchronous throw.
 */
async function ask<Name extends Operation>(name: Name, input: object, missing: string) {
  const bridge: Partial<DovrelDesktop> = getDesktopBridge()
  const workspaceId = boundWorkspace()
  if (!bridge[name] || !workspaceId) throw new Error(missing)
  return bridge[name]({ workspaceId, ...input })
}

export const saveAttachmentAs = (conversationId: string, assetId: string) =>
  ask(
    'downloadCustomerAttachment',
    { conversationId, assetId },
    '当前客户端尚不支持附件下载，请更新后重试',
  ) as Promise<SaveOutcome>

export const saveExportAs = (taskId: string, kind: 'customers' | 'usage') =>
  ask('downloadCustomerExport', { taskId, kind }, '当前客户端尚不支持导出保存，请更新后重试') as Promise<SaveOutcome>

export const saveReportAs = (parameters: object, detail: boolean) =>
  ask(
    'downloadCustomerReport',
    { parameters, detail },
    '当前客户端尚不支持报表保存，请更新后重试',
  ) as Promise<SaveOutcome>

export const openCustomerProfilePage = (customerId: string) =>
  ask('openCustomerHomepage', { customerId }, '当前客户端尚不支持顾客主页，请更新后重试')

export async function openChannelAuthorizationPage(
  entry: { key: string } | { platform: 'bilibili' },
): Promise<unknown> {
  const bridge: Partial<DovrelDesktop> = getDesktopBridge()
  if (!bridge.openCustomerChannelEntry) throw new Error('当前客户端尚不支持平台授权跳转，请更新后重试')
  const workspaceId = boundWorkspace()
  if (!workspaceId) throw new Error('当前企业尚未加载完成，请稍后重试')
  return bridge.openCustomerChannelEntry({ workspaceId, ...entry })
}
