export const DEFAULT_SPEECH_PROFILE = 'zh-CN'

/** The selectable languages and dialects in display order. */
export const offeredSpeechProfiles = {
  'zh-CN': '中文（普通话）',
  'yue-CN': '粤语',
  'zh-CN-sichuan': '四川话',
  'zh-CN-dongbei': '东北话',
  'nan-CN': '闽南话',
  'wuu-CN': '上海话',
  'zh-CN-tianjin': '天津话',
  'zh-CN-shandong': '山东话',
  'zh-CN-shaanxi': '陕西话',
  'zh-CN-shanxi': '山西话',
  'zh-CN-ningxia': '宁夏话',
  'zh-CN-gansu': '甘肃话',
  'zh-CN-guizhou': '贵州话',
  'zh-CN-henan': '河南话',
  'zh-CN-hubei': '湖北话',
  'zh-CN-hunan': '湖南话',
  'zh-CN-jiangxi': '江西话',
  'zh-CN-yunnan': '云南话',
  en: '英语',
  fr: '法语',
  de: '德语',
  it: '意大利语',
  ko: '韩语',
  ru: '俄语',
  es: '西班牙语',
} as const

/** The labels of all languages and dialects, including discontinued ones that drafts may still contain. */
export const speechProfileLabels: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...offeredSpeechProfiles,
    ja: '日语',
    ar: '阿拉伯语',
    hi: '印地语',
    id: '印尼语',
    ms: '马来语',
    'pt-BR': '葡萄牙语（巴西）',
    th: '泰语',
    vi: '越南语',
  }),
)

export const speechStatuses = ['enabled', 'trial', 'pending_validation', 'engine_unavailable'] as const

export type SpeechItem = {
  id: string
  label: string
  language: string
  locale: string | null
  dialect: string | null
  provider: string | null
  status: (typeof speechStatuses)[number]
  available: boolean
}

/** The languages and dialects that the account's voices support. */
export type SpeechCapabilities = { default_profile: typeof DEFAULT_SPEECH_PROFILE; items: readonly SpeechItem[] }
