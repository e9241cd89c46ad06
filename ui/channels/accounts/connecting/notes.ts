/*
 * Supplies the connecting screens with texts per platform and mode, and with the pairing that
 * association relies on. Where a platform has no short description the view takes the contract's
 * own, and where it has no further note the line is left out. The pairing feeds both the button
 * label here and the filter for reusable accounts, so the label names the platform whose accounts
 * are offered.
 */
import type { ChannelAuthorizationMode, ChannelPlatform } from '#common/channels/accounts.ts'

/** A short description for each platform. Others show the cloud's description. */
export const CHANNEL_PLATFORM_NOTES: Readonly<Partial<Record<ChannelPlatform, string>>> = {
  douyin: '点击授权接入，前往抖音开放平台完成授权，即可收发抖音消息。',
  xiaohongshu: '点击授权接入，前往小红书开放平台完成授权，再前往小红书聚光平台完成后续绑定，即可收发小红书消息。',
  wechat_public: '接入后你可以使用Morvia统一接收与回复顾客咨询。',
  wechat_kf: '实现微信所有场景接入，Morvia帮你统一集成微信客户的沟通渠道',
  wechat_mini: '接入后您可以使用工作台接收与回复微信小程序顾客的客服消息。',
  wechat_shop: '接入后您可以使用工作台接收与回复微信小店顾客的客服消息。',
  kuaishou: '点击授权接入，前往快手开放平台完成授权，即可收发快手私信。',
  bilibili: '点击授权接入，前往哔哩哔哩开放平台完成授权，即可收发B站私信。',
  wecom: '接入后你可以使用Morvia统一接收与回复顾客咨询。',
  wx_video: '点击授权接入，前往微信视频号完成授权，即可收发视频号消息。',
  wechat_personal: '点击授权接入，前往微信完成授权，即可收发微信消息。',
  douyin_local: '点击授权接入，使用抖音来客总店账号前往巨量引擎开放平台完成授权，即可收发本地推广告的私信。',
}

/** Requirements that the user should know first. */
export const furtherNotes: Readonly<Partial<Record<ChannelPlatform, string>>> = {
  wechat_public: '* 你的公众号必须是认证过的微信订阅号或服务号，否则无法正常回复顾客对话',
  kuaishou:
    '* 根据快手平台要求，未开通磁力智投的商家，如服务号、金条粉条商家，需要先在快手平台进行企业认证，才允许开通商业私信',
  xiaohongshu: '聚光号 · 专业号 · 个人号',
}

/** Accounts of these two platforms can reuse each other's authorisation. */
export const partnerOf = (platform: ChannelPlatform) =>
  platform === 'wx_video'
    ? ({ platform: 'wechat_personal', name: '个人微信' } as const)
    : ({ platform: 'wx_video', name: '视频号' } as const)

/**
 * The platform matters for association alone: "wx_video" has the partner 个人微信, which gives
 * 从个人微信关联授权.
 */
export function modeLabel(mode: ChannelAuthorizationMode, platform: ChannelPlatform): string {
  if (mode === 'manual') return '填写信息授权'
  if (mode === 'association') return `从${partnerOf(platform).name}关联授权`
  // Modes not named in these checks, such as oauth and guide, end at the general label.
  return mode === 'device' || mode === 'scan' ? '扫码授权 →' : '授权接入 →'
}

/** Shown as secondary buttons. */
export const isSecondChoice = (mode: ChannelAuthorizationMode) => mode === 'manual' || mode === 'association'
