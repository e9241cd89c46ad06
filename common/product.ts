/**
 * All names of the product. Stored files depend on `userDataFolder`, `scheme`, `sealEntropy` and `legacyMacName`: those
 * never change.
 */
export const product = {
  name: 'Morvia AI',
  /** macOS derives the key of encrypted files from this name, so it stays even if the product is renamed. */
  legacyMacName: 'MorviaAI智能体',
  /** The author in the properties of exported workbooks. */
  documentAuthor: 'MorviaAI智能体',
  applicationId: 'example.morvia.desktop',
  /** Optional entropy of the sealed session file: 33 ASCII characters. */
  sealEntropy: 'example.morvia.desktop/session/v1',

  userDataFolder: 'DovrelAgent',
  /** Scheme and host of the page's URL. All browser storage is bound to them. */
  scheme: 'morvia-app',
  schemeHost: 'ui',

  /** Hosts of the cloud API; the first one is production. */
  apiHosts: ['api.morvia.example', 'api-cn.morvia.example'],
  /** Media delivery, then the object-storage bucket. */
  mediaOrigins: ['https://media.morvia.example', 'https://morvia-store.objects.example'],
  /** The official web site without "www."; the host with "www." belongs to it, too. */
  webSiteHost: 'morvia.example',
} as const

export const productionApiOrigin = `https://${product.apiHosts[0]}`
export const webSiteOrigins = [`https://${product.webSiteHost}`, `https://www.${product.webSiteHost}`] as const

/** Hosts of other companies that URLs are checked against. */
export const outsideHosts = {
  douyinWeb: 'douyin.com',
  douyinShort: 'v.douyin.com',
  wechatChannels: 'weixin.qq.com',
  wechatPlatform: 'mp.weixin.qq.com',
  customerService: 'work.weixin.qq.com',
  wechatMiniPrograms: 'servicewechat.com',
  wendor: 'www.wendor.example',
} as const

/** The platforms' hosts for profile pictures. The console loads customers' pictures from these only. */
export const AVATAR_HOSTS = [
  'qlogo.cn',
  'qpic.cn',
  'xhscdn.com',
  'douyinpic.com',
  'byteimg.com',
  'hdslb.com',
  'ksyuncdn.com',
] as const

/** The hosts of customers' profile pages. */
export const profileHosts = ['xiaohongshu.com', 'www.xiaohongshu.com'] as const

/**
 * Where the user authorises an account, by platform. Platforms that aren't listed are connected without such a page.
 */
export const authorizationHosts: Readonly<Record<string, readonly string[]>> = {
  douyin: ['open.douyin.com'],
  xiaohongshu: ['ad-market.xiaohongshu.com'],
  wechat_public: [outsideHosts.wechatPlatform],
  wechat_mini: [outsideHosts.wechatPlatform],
  wechat_kf: [outsideHosts.customerService],
  kuaishou: ['open.kuaishou.com', 'passport.kuaishou.com'],
  douyin_local: ['open.oceanengine.com'],
}

/** The advice page for partners of the platform whose accounts can't be connected here. */
export const partnerPage = 'https://e.bilibili.com/'
