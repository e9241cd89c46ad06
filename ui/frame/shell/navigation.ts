import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import type { RailLabel } from '#common/navigation-labels.ts'
import { creationModeRoutes, postponesFirstProject } from '#ui/creation/model/projects/routes.ts'

/** The sidebar's tables: entries, labels and routes. */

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

type StepRoute =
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

/** The mode that a screen belongs to; screens that several modes share have no entry. */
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

/** Screens outside creation, besides those that postpone the first project. */
const nonCreationPaths: readonly string[] = [
  '/',
  '/account',
  '/business-helper',
  '/mentor',
  '/my-videos',
  '/my-referral',
  '/live-acquisition',
]

/** Screens with a navigation of their own, for which the sidebar collapses. */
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

/** The names of screens in telemetry; all others are "other". */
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

/** Whether this entry leads to the mode: two entries stand for two modes each. */
export const entryHasMode = (entry: EntryMode, mode: CreationMode) =>
  entry === mode || (entry === 'product_oral' && mode === 'product_showcase') || (entry === 'motion' && mode === 'omni')

const isCreationPath = (path: string) => !nonCreationPaths.includes(path) && !postponesFirstProject(path)

/**
 * The mode whose steps are open in the sidebar, or null on screens outside creation. During a switch of modes the old
 * one (`pendingNavMode`) counts until the new screen has come.
 */
export function openStepMode(
  path: string,
  { pendingNavMode, workspaceMode }: { pendingNavMode: CreationMode | null; workspaceMode: CreationMode },
): CreationMode | null {
  return isCreationPath(path) ? (routeModes[path] ?? pendingNavMode ?? workspaceMode) : null
}

/** A heartfelt video is published on two screens, which its list shows as one step. */
export const isCurrentStep = (entry: EntryMode, { route }: Step, path: string) =>
  path === route || (entry === 'heartfelt' && route === '/cover' && path === '/publish')

export const isGrowth = (path: string) => path.startsWith('/wechat-growth/')
export const isMentor = (path: string) => path === '/mentor' || path.startsWith('/ip-companion/')

/** The page of one account belongs to the list of accounts. */
export function isCurrentGrowthView(view: string, path: string) {
  const shown = path.split('/')[2]
  return shown === view || (view === 'accounts' && shown === 'account')
}

/** Whether the sidebar is collapsed unless the user expands it; only then it has a button for that. */
export const prefersRail = (path: string, narrow: boolean) => narrow || businessShellPaths.includes(path)

/** The frame's state that survives a remount: a change of account, session or active project remounts the frame. */
export const navigationState = {
  /** The sidebar's scroll position. */
  navScrollTop: 0,
  /** The kind of product video that was used last. */
  rememberedProductMode: 'product_oral' as 'product_oral' | 'product_showcase',
}
