/** The built-in styles: the id for requests, and the name that is shown and stored in drafts. */
export const BUILT_IN_EFFECT_STYLES = {
  vox: 'Vox风格',
  newspaper: '报刊拼贴风',
  clay: '3D粘土风格',
  papercut: '手工剪纸拼贴风',
  whiteboard: '手绘白板风格',
  blocks: '积木风格',
  mg: 'MG动画',
} as const
export type EffectStyle = keyof typeof BUILT_IN_EFFECT_STYLES

/** The ids of the built-in styles by name. */
export const stylePackagingIds: ReadonlyMap<string, EffectStyle> = new Map(
  Object.entries(BUILT_IN_EFFECT_STYLES).map(([code, name]) => [name, code as EffectStyle]),
)

/** The ids of the colour grades. */
export const COLOR_GRADE_IDS = [11, 12, 13, 14, 15, 16, 17, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35]

/** The value of a grade in drafts. */
export const gradeValue = (grade: number) => `达芬奇模版${grade}`

const gradeNumbers = new Map(COLOR_GRADE_IDS.map(grade => [gradeValue(grade), grade]))

export const gradeNumberOf = (value: string) => gradeNumbers.get(value)

/** Grades with a name of their own. The others are shown by their value. */
export const COLOR_GRADE_LABELS: ReadonlyMap<number, string> = new Map([
  [21, '万能调色模板'],
  [22, '风景、旅拍'],
  [23, '口播探店万能通透款'],
  [24, '人像、日常'],
  [25, '美食暖调食欲款'],
  [26, '万能调色参数'],
  [27, '美食、探店'],
  [28, '干净通透电影人像 · 01'],
  [29, '街拍人文电影胶片人像 · 01'],
  [30, '旅拍街头摄影日系胶片 · 01'],
  [31, '城市街拍电影色调 · 01'],
  [32, '电影质感风光人像 · 01'],
  [33, '电影肖像 · 01'],
  [34, '徕卡电影 · 01'],
  [35, '街拍人文'],
])

/** The displayed name of a draft's grade. */
export const colorGradeLabel = (value: string): string => COLOR_GRADE_LABELS.get(gradeNumberOf(value) ?? 0) ?? value

/** The version of the algorithm that selects and emphasises words in captions. */
export type CaptionRecipe = { emphasis_recipe: string; emphasis_planning_policy: string }

/** Oldest first. New requests use the last one; stored requests may contain any of them. */
export const captionRecipes: readonly CaptionRecipe[] = [
  'morvia-caption-candidates-20261003-r9',
  'morvia-caption-candidates-20261003-r10',
  'morvia-caption-candidates-20261003-r11',
  'morvia-caption-candidates-20261003-r12',
  'morvia-caption-candidates-20261003-r13',
  'morvia-caption-candidates-20261003-r14',
  'morvia-caption-candidates-20261004-r15',
].map(policy => ({ emphasis_recipe: 'wendor-emphasis-20261002-r4', emphasis_planning_policy: policy }))
