import { isAmong } from '../checks.ts'

export const targetIds = ['wechat', 'xiaohongshu', 'digital', 'creative', 'store', 'copy'] as const
export type CreationTargetId = (typeof targetIds)[number]
export const isCreationTarget = isAmong(targetIds)

export type CreationTarget = {
  id: CreationTargetId
  name: string
  short: string
  /** The part of the program that makes this kind of work. */
  module: string
  /** The screen where it is made. Absent if that part doesn't exist yet. */
  route?: string
  detail: string
  planned?: true
}

/** What can be made from a topic, in display order. */
export const CREATION_TARGETS: readonly CreationTarget[] = [
  {
    id: 'wechat',
    name: '公众号图文',
    short: '公众号',
    module: '公号获客',
    route: '/wechat-growth/write',
    detail: '自定义主题与写作要求',
  },
  {
    id: 'xiaohongshu',
    name: '小红书图文',
    short: '小红书',
    module: '小红书创作',
    detail: '保留选题简报，创作模块规划中',
    planned: true,
  },
  {
    id: 'digital',
    name: '免训练数字人',
    short: '数字人口播',
    module: '数字人视频',
    route: '/copy',
    detail: '口播文案、形象与配音',
  },
  {
    id: 'creative',
    name: '创意视频',
    short: '创意视频',
    module: '创意视频',
    route: '/creative',
    detail: '带入创意意图与画面要求',
  },
  {
    id: 'store',
    name: '探店视频',
    short: '探店视频',
    module: '探店引流',
    route: '/store-visit',
    detail: '探店主题、门店与素材',
  },
  {
    id: 'copy',
    name: '文案创作',
    short: '文案',
    module: '文案创作',
    route: '/industry?mode=idea',
    detail: '选择仿写、结构二创或原创',
  },
]

export const findTarget = (id: unknown): CreationTarget | undefined => CREATION_TARGETS.find(target => target.id === id)
