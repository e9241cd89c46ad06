import { isRecord } from '../checks.ts'

/** The scenes and steps of the poster workspace, for the page, its host screen and the side navigation. */

export const posterSceneLabels = {
  moments: '朋友圈海报',
  remake: '海报复刻',
  product: '商品海报',
  activity: '活动海报',
} as const

export type PosterScene = keyof typeof posterSceneLabels
export const posterScenes = Object.keys(posterSceneLabels) as readonly PosterScene[]

export const posterSteps = ['setup', 'adjust', 'extras', 'download'] as const
export type PosterStep = (typeof posterSteps)[number]

export type PosterPlace = { scene: PosterScene; step: PosterStep }

/** Reads a place from a message or a URL; null if the workspace has no such scene or step. */
export function posterPlaceOf(value: unknown): PosterPlace | null {
  if (!isRecord(value)) return null
  const scene = posterScenes.find(each => each === value.scene)
  const step = posterSteps.find(each => each === value.step)
  return scene && step ? { scene, step } : null
}

/** The place that the window's path leads to; null on screens outside the poster workspace. */
export function posterPlaceAt(path: string): PosterPlace | null {
  const [, scene, step] = /^\/poster\/(\w+)\/(\w+)$/.exec(path) ?? []
  return posterPlaceOf({ scene, step })
}

/** The labels of the steps, which depend on the scene. */
export const posterStepLabels = (scene: PosterScene): Readonly<Record<PosterStep, string>> => ({
  setup: '创作设置',
  adjust: scene === 'remake' ? '复刻结果' : '生成与调整',
  extras: '附加信息',
  download: '下载海报',
})
