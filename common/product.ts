/**
 * Everything that names the product, in one place.
 * Stored files depend on `userDataFolder`, `scheme`, `sealEntropy` and `legacyMacName`: those never change.
 */
export const product = {
  name: 'Morvia AI',
  /** macOS derives its encryption namespace from this name, so it outlives every renaming of the product. */
  legacyMacName: 'MorviaAI智能体',
  /** Stands as the author in the workbooks that users save. */
  documentAuthor: 'MorviaAI智能体',
  applicationId: 'example.morvia.desktop',
  /** Optional entropy of the sealed session file: 33 ASCII characters. */
  sealEntropy: 'example.morvia.desktop/session/v1',

  userDataFolder: 'DovrelAgent',
  /** The page's address, and with it all browser storage, hangs on this scheme and host. */
  scheme: 'morvia-app',
  schemeHost: 'ui',

  /** Hosts of the cloud API; the first one is production. */
  apiHosts: ['api.morvia.example', 'api-cn.morvia.example'],
  /** Media delivery, then the object-storage bucket. */
  mediaOrigins: ['https://media.morvia.example', 'https://morvia-store.objects.example'],
  /** The official web site, bare; its www host belongs to it, too. */
  webSiteHost: 'morvia.example',
} as const

export const productionApiOrigin = `https://${product.apiHosts[0]}`
export const webSiteOrigins = [`https://${product.webSiteHost}`, `https://www.${product.webSiteHost}`] as const

/** Hosts of other companies that addresses are checked against. */
export const outsideHosts = {
  douyinWeb: 'douyin.com',
  douyinShort: 'v.douyin.com',
  wechatChannels: 'weixin.qq.com',
  wechatPlatform: 'mp.weixin.qq.com',
  customerService: 'work.weixin.qq.com',
  wechatMiniPrograms: 'servicewechat.com',
  wendor: 'www.wendor.example',
} as const

/** Where the platforms keep the pictures of their users: the console shows customers' faces from here alone. */
export const AVATAR_HOSTS = [
  'qlogo.cn',
  'qpic.cn',
  'xhscdn.com',
  'douyinpic.com',
  'byteimg.com',
  'hdslb.com',
  'ksyuncdn.com',
] as const

/** Where a customer's own page on the platform may lie. */
export const profileHosts = ['xiaohongshu.com', 'www.xiaohongshu.com'] as const

/** The pages on which channels are connected, by platform; others are connected without one. */
export const authorizationHosts: Readonly<Record<string, readonly string[]>> = {
  douyin: ['open.douyin.com'],
  xiaohongshu: ['ad-market.xiaohongshu.com'],
  wechat_public: [outsideHosts.wechatPlatform],
  wechat_mini: [outsideHosts.wechatPlatform],
  wechat_kf: [outsideHosts.customerService],
  kuaishou: ['open.kuaishou.com', 'passport.kuaishou.com'],
  douyin_local: ['open.oceanengine.com'],
}

/** Where partners of the platform that has no way to connect accounts find advice. */
export const partnerPage = 'https://e.bilibili.com/'
