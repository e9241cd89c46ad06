import { posterSceneLabels } from './posters/places.ts'

/** The labels of the sidebar's icons, shown as tooltips, also above the business helper's view. */
const railLabels = [
  '展开主菜单',
  '工作台',
  '数字人视频',
  '爆款复刻',
  '探店引流',
  '走心视频',
  '商品视频',
  '创意视频',
  '实拍剪辑',
  '直播获客',
  '海报获客',
  ...Object.values(posterSceneLabels),
  '公号获客',
  'AI客服',
  '生意帮手',
  'IP 导师',
  '我的作品',
  '我的',
] as const
export type RailLabel = (typeof railLabels)[number]

export const isRailLabel = (value: unknown): value is RailLabel => railLabels.some(label => label === value)
