/*
 * Derives one contract per entry of channelPlatforms, in the same order, by looking its id up in
 * the tables below. A platform that `modes` leaves out is connected by oauth.
 */
import type { ChannelAuthorizationMode, ChannelContract, ChannelPlatform } from '#common/channels/accounts.ts'
import { channelPlatforms } from '#common/console/platforms.ts'
import { partnerPage } from '#common/product.ts'

/** How accounts of the other platforms are connected: on the platform's own page. */
const modes: Partial<Record<ChannelPlatform, readonly ChannelAuthorizationMode[]>> = {
  bilibili: ['guide'],
  wechat_shop: ['shop'],
  wecom: ['scan', 'manual'],
  wx_video: ['device', 'association'],
  wechat_personal: ['device', 'association'],
}
/**
 * A platform in this list still gets a contract, with `configured` false.
 */
const notSetUp: readonly string[] = ['wechat_mini']
/**
 * Kept apart from notSetUp because bilibili can be configured and yet offer no revocation.
 */
const notRevocable: readonly string[] = ['wechat_mini', 'bilibili']

/** What this cloud offers of each platform. */
export const contracts: readonly ChannelContract[] = channelPlatforms.map(([id, name]) => ({
  id,
  name,
  description: `接入${name}，统一接收与回复顾客消息。`,
  modes: modes[id] ?? ['oauth'],
  configured: !notSetUp.includes(id),
  revoke_configured: !notRevocable.includes(id),
  scan_provinces: id === 'wecom' ? ['浙江省', '上海市', '江苏省', '广东省', '北京市'] : [],
  ...(id === 'bilibili' && { entry_url: partnerPage }),
}))
