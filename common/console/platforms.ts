/** The supported platforms in display order. */
export const channelPlatforms = [
  ['douyin', '抖音'],
  ['xiaohongshu', '小红书'],
  ['wechat_public', '微信公众号'],
  ['wechat_kf', '微信客服'],
  ['wechat_mini', '微信小程序'],
  ['wechat_shop', '微信小店'],
  ['kuaishou', '快手'],
  ['bilibili', '哔哩哔哩'],
  ['wecom', '企业微信'],
  ['wx_video', '视频号'],
  ['wechat_personal', '个人微信'],
  ['douyin_local', '抖音来客广告'],
] as const
/**
 * Follows the table above: a new row there adds its id to this type.
 */
export type ChannelPlatform = (typeof channelPlatforms)[number][0]
/**
 * Accepts any string and falls back to the id itself, so an unknown platform still shows
 * something: "douyin" gives 抖音, "other" stays "other".
 */
export const platformLabel = (id: string): string => channelPlatforms.find(([each]) => each === id)?.[1] ?? id

/** Whether the account can receive and send messages. */
export const isConnected = (authorized: unknown, status = ''): boolean =>
  authorized === true && ['authorized', 'normal', 'active'].includes(status)
