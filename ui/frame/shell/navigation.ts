import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import type { RailLabel } from '#common/navigation-labels.ts'
import { creationModeRoutes } from '#ui/creation/model/projects/routes.ts'

/** The sidebar's tables: what stands in it, under which words, and where it leads. */

export const videoModeEntries = [
  { mode: 'digital', label: '数字人视频', route: creationModeRoutes.digital },
  { mode: 'motion', label: '爆款复刻', route: creationModeRoutes.motion },
  { mode: 'store_visit', label: '探店引流', route: creationModeRoutes.store_visit },
  { mode: 'heartfelt', label: '走心视频', route: creationModeRoutes.heartfelt },
  { mode: 'product_oral', label: '商品视频', route: creationModeRoutes.product_oral },
  { mode: 'creative', label: '创意视频', route: creationModeRoutes.creative },
  { mode: 'live', label: '实拍剪辑', route: creationModeRoutes.live },
] as const satisfies { mode: CreationMode; label: RailLabel; route: string }[]

export type ModeEntry = (typeof videoModeEntries)[number]
export type EntryMode = ModeEntry['mode']

export const digitalSteps = [
  { route: '/industry', label: '文案创作' },
  { route: '/copy', label: '文案确认' },
  { route: '/voice', label: '配音合成' },
  { route: '/avatar', label: '数字人' },
  { route: '/effects', label: '特效包装' },
  { route: '/cover', label: '封面设计' },
  { route: '/publish', label: '作品发布' },
] as const

const heartfeltSteps = [
  { route: '/heartfelt', label: '文案' },
  { route: '/heartfelt-make', label: '视频制作' },
  { route: '/cover', label: '发布' },
] as const

const firstSteps = {
  motion: '复刻创作',
  store_visit: '素材与创作设置',
  product_oral: '素材与创作设置',
  creative: '灵感创意',
  live: '素材与混剪',
} as const

const directorStep = { route: '/commerce-director', label: 'AI导演脚本' } as const
const previewStep = { route: '/creation-result', label: '生成预览' } as const

export type StepRoute =
  | ModeEntry['route']
  | (typeof digitalSteps | typeof heartfeltSteps)[number]['route']
  | (typeof directorStep | typeof previewStep)['route']
export type Step = { route: StepRoute; label: string }

export function stepsOf({ mode, route }: ModeEntry): readonly Step[] {
  if (mode === 'digital') return digitalSteps
  if (mode === 'heartfelt') return heartfeltSteps
  return [
    { route, label: firstSteps[mode] },
    ...(isCommerceMode(mode) ? [directorStep] : []),
    ...(mode === 'live' ? [] : [previewStep]),
    ...digitalSteps.slice(-3),
  ]
}

/** The mode that a screen belongs to; screens that several modes share are missing. */
export const routeModes: Partial<Record<string, CreationMode>> = {
  '/industry': 'digital',
  '/copy': 'digital',
  '/voice': 'digital',
  '/avatar': 'digital',
  '/heartfelt': 'heartfelt',
  '/heartfelt-make': 'heartfelt',
  '/replica': 'motion',
  '/creative': 'creative',
  '/live': 'live',
  '/product-video': 'product_oral',
  '/store-visit': 'store_visit',
}

export const nonCreationPaths: readonly string[] = [
  '/account',
  '/my-context',
  '/business-helper',
  '/mentor',
  '/my-videos',
  '/my-referral',
  '/live-acquisition',
  '/private-conversion',
  '/ai-customer',
]

/** Screens that bring a navigation of their own, so the sidebar makes room. */
export const businessShellPaths: readonly string[] = [
  '/business-helper',
  '/private-conversion',
  '/ai-customer',
  '/wechat-growth/write',
]

export const growthNavViews = [
  { view: 'console', label: '工作台' },
  { view: 'articles', label: '我的文章' },
  { view: 'deai', label: '降AI味' },
  { view: 'accounts', label: '公众号管理' },
] as const

export const mentorNavViews = [
  { route: '/mentor', label: 'Kessa老师' },
  { route: '/ip-companion/center', label: '导师陪跑' },
  { route: '/ip-companion/calendar', label: '内容日历' },
] as const

/** What telemetry calls a screen; all others are "other". */
export const screenViewNames: Partial<Record<string, string>> = {
  '/': 'home',
  '/industry': 'industry',
  '/copy': 'copy',
  '/voice': 'voice',
  '/avatar': 'avatar',
  '/effects': 'effects',
  '/cover': 'cover',
  '/publish': 'publish',
  '/mentor': 'mentor',
  '/replica': 'replica',
  '/creative': 'creative',
  '/live': 'live',
  '/live-acquisition': 'live_acquisition',
  '/my-videos': 'my_videos',
  '/my-referral': 'my_referral',
  '/creation-result': 'creation_result',
}
