/**
 * Offers ready-made instructions for a changed cover and keeps the chosen ones as whole lines of
 * the feedback text. That text is the only record of the choice: hasCoverPreset looks for a line
 * equal to a prompt, and addCoverPreset filters and extends the lines. Prompts must therefore
 * differ from each other and contain no line break.
 */
type CoverPreset = {
  id: string
  label: string
  /** The preset names the cover's medium, such as photo or illustration: they exclude each other. */
  medium?: boolean
  prompt: string
}

/** Frequent instructions for a changed cover, offered as buttons. */
export const COVER_FEEDBACK_PRESETS: { name: string; presets: CoverPreset[] }[] = [
  {
    name: '画面元素',
    presets: [
      {
        id: 'people',
        label: '画面要有人物',
        prompt: '画面里加入与文章主题有关的人物，动作和表情自然，人物与场景有互动。',
      },
      {
        id: 'product',
        label: '突出产品实物',
        prompt: '用文章里提到的产品或实物作为视觉主体，突出质感和细节，减少无关装饰。',
      },
      {
        id: 'scene',
        label: '加入生活场景',
        prompt: '把文章讲的事情放进具体的生活、工作或门店场景，让人一眼看懂正在发生什么。',
      },
      {
        id: 'landscape',
        label: '改为风景图',
        prompt: '改用与文章主题和情绪相符的自然风景来表达，画面开阔，有清晰的远近层次。',
      },
    ],
  },
  {
    name: '视觉风格',
    presets: [
      {
        id: 'photo',
        label: '超写实摄影',
        medium: true,
        prompt: '改为超写实摄影风格，自然光线，真实材质和细节，避免塑料感与过度磨皮。',
      },
      {
        id: 'illustration',
        label: '手绘插画',
        medium: true,
        prompt: '改为有设计感的手绘插画，线条和配色统一，用简洁的形象表达文章主题。',
      },
      {
        id: 'three-d',
        label: '3D 立体',
        medium: true,
        prompt: '改为精致的三维立体视觉，主体轮廓清晰，材质细腻，光影有层次。',
      },
      {
        id: 'tech',
        label: 'AI 科技感',
        prompt: '增加与文章内容有关的 AI 科技感，用抽象光线、连接结构和空间层次表达，避免堆砌无关机器人。',
      },
      {
        id: 'minimal',
        label: '极简高级',
        prompt: '画面更简洁，只突出一个主要视觉中心，减少杂物，配色克制，留白自然。',
      },
      {
        id: 'warm',
        label: '温暖治愈',
        prompt: '画面更温暖柔和，用自然暖光、舒适的色彩和细腻的质感营造亲近感。',
      },
    ],
  },
]

export const MAX_COVER_FEEDBACK = 600

const presets = COVER_FEEDBACK_PRESETS.flatMap(group => group.presets)
const media = presets.filter(preset => preset.medium).map(preset => preset.prompt)

const linesOf = (feedback: string) => feedback.split('\n')
export const hasCoverPreset = (feedback: string, { prompt }: CoverPreset) =>
  linesOf(feedback).some(line => line.trim() === prompt)

/** Adds the preset's line to the feedback. A medium replaces the one chosen before. */
export function addCoverPreset(feedback: string, id: string): string {
  const preset = presets.find(each => each.id === id)
  if (!preset) return feedback
  // A medium removes every medium's line, its own included, which then returns at the end. With
  // photo and warm chosen, adding three-d leaves warm and then three-d. Other presets remove
  // nothing.
  const kept = linesOf(feedback).filter(line => !(preset.medium && media.includes(line.trim())))
  // The prompt can still be there only for a preset that isn't a medium; it isn't added twice.
  const lines = kept.some(line => line.trim() === preset.prompt) ? kept : [...kept, preset.prompt]
  // Splitting an empty feedback gives one empty line, and without the trim the first preset would
  // start with a line break.
  return lines.join('\n').trim()
}
