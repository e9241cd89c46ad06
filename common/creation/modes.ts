/** The modes of video creation with their labels. Each creation project has one of them. */
export const creationModeLabels = {
  heartfelt: '走心视频',
  digital: '数字人视频',
  product_oral: '商品口播',
  product_showcase: '商品展示',
  store_visit: '探店引流',
  creative: '创意视频',
  motion: '动作迁移',
  omni: '全能复刻',
  live: '实拍剪辑',
} as const

export type CreationMode = keyof typeof creationModeLabels
type CommerceMode = 'product_oral' | 'product_showcase' | 'store_visit'

/** Whether the mode makes videos about products or a shop. */
export const isCommerceMode = (mode: unknown): mode is CommerceMode =>
  mode === 'product_oral' || mode === 'product_showcase' || mode === 'store_visit'
