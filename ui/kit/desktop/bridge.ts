import type { AccountSnapshot } from '#common/account.ts'
import type { DovrelDesktop, DovrelDevelopment } from '#common/bridge/index.ts'
import { productionApiOrigin, webSiteOrigins } from '#common/product.ts'
import { checkWecomServiceLink } from '#common/support-link.ts'

declare global {
  interface Window {
    readonly dovrelDesktop?: DovrelDesktop
    readonly dovrelDevelopment?: DovrelDevelopment
  }
}

/** Whether the page runs in the program's window and not in an ordinary browser. */
export const isDesktopShell = (): boolean => typeof window !== 'undefined' && window.dovrelDesktop !== undefined

/**
 * The bridge to the main process; an ordinary browser gets a substitute whose errors say that only the program can do
 * it. Call this anew each time instead of keeping the bridge. The substitute lacks some methods: test for one before
 * you call it there.
 */
export const getDesktopBridge = (): DovrelDesktop =>
  window.dovrelDesktop ?? (browserPreviewBridge as Partial<DovrelDesktop> as DovrelDesktop)

/** A development run uses a local cloud, whose URL isn't known when the page is built. */
export const cloudApiBase = (): string => window.dovrelDevelopment?.cloudApiBase ?? productionApiOrigin
/** The only origin beside the product's own from which media may be loaded. */
export const developmentOrigin = (): string | null => window.dovrelDevelopment?.cloudApiBase ?? null
export const webSite = (): string => window.dovrelDevelopment?.webSite ?? webSiteOrigins[0]

const refuse = (sentence: string) => async () => {
  throw new Error(sentence)
}
const nothing = async () => {}
const nobody = async (): Promise<AccountSnapshot> => ({ generation: 0, user: null, reason: 'initial' })
const openOutside = (url: string) => void window.open(url, '_blank', 'noopener,noreferrer')

const portrait = refuse('请在桌面客户端使用本地美化')
const context = refuse('请在Morvia桌面客户端登录后管理上下文')
const signIn = refuse('请在Morvia桌面客户端登录')
const upload = refuse('请使用已登录的Morvia桌面客户端上传素材')

/**
 * The bridge in an ordinary browser: harmless answers where a screen can still be shown, an error message where it
 * can't.
 */
export const browserPreviewBridge = {
  getDesktopRelayState: async () => ({ state: 'unavailable', transport: 'cloud-relay' }),
  privateCustomerRequest: refuse('请在已登录的Morvia桌面客户端使用AI客服'),
  portraitCurrent: portrait,
  portraitPrepare: portrait,
  portraitChoose: portrait,
  portraitPreview: portrait,
  portraitClip: portrait,
  portraitRender: portrait,
  portraitStatus: portrait,
  portraitActivity: async () => ({ state: 'idle' }),
  portraitCancel: nothing,
  portraitSave: async () => ({ canceled: true }),
  showBusinessHelper: refuse('请在Morvia桌面客户端使用生意帮手'),
  hideBusinessHelper: nothing,
  resizeBusinessHelper: nothing,
  readMyContext: context,
  saveMyContextCategory: context,
  addMyContextCategory: context,
  async getSupportEntries() {
    const answer = await fetch(`${cloudApiBase()}/v1/support/entries?source=desktop`, {
      credentials: 'omit',
      redirect: 'error',
      cache: 'no-store',
    })
    if (!answer.ok) throw new Error('暂时无法获取客服入口')
    return answer.json()
  },
  openCustomerService: async ({ url }) => openOutside(checkWecomServiceLink(url)),
  getSession: nobody,
  onSessionChanged: () => () => {},
  sendSms: signIn,
  login: signIn,
  testLogin: signIn,
  testLoginAvailable: async () => false,
  logout: nobody,
  getPlatform: async () => 'browser',
  minimize: refuse('浏览器预览不支持窗口最小化'),
  maximize: refuse('浏览器预览不支持窗口最大化'),
  close: refuse('浏览器预览不支持关闭桌面窗口'),
  chooseDirectory: async () => null,
  openFilePicker: async () => [],
  saveFile: async () => ({ canceled: true }),
  async downloadArtifact({ url, suggestedName }) {
    if (!url) return { canceled: true }
    const link = document.createElement('a')
    link.href = url
    link.download = suggestedName
    link.click()
    return { canceled: false, path: suggestedName }
  },
  openPath: refuse('浏览器预览无法打开本机路径'),
  getSettings: async () => ({}),
  getDownloadDirectory: async () => '',
  openDownloadDirectory: refuse('请在桌面客户端打开下载目录'),
  saveGeneratedArtifact: refuse('请在桌面客户端下载成果'),
  getSavedArtifacts: async () => [],
  readWorkflowDraft: async () => null,
  writeWorkflowDraft: nothing,
  saveSettings: nothing,
  getAppVersion: async () => '浏览器预览',
  openPromotion: async ({ url }) => openOutside(url),
  cloudRequest: refuse('请使用已登录的Morvia桌面客户端连接云端'),
  cloudUpload: upload,
  prepareAvatarPairFiles: upload,
  releaseAvatarPairFiles: nothing,
  readAudio: refuse('请使用已登录的Morvia桌面客户端读取云音频'),
} satisfies Partial<DovrelDesktop>
