/** Suggestions for the delivery note. */
export const voiceNotes = [
  '像与朋友面对面说话',
  '温柔地讲述但吐字清楚',
  '沉稳认真地解释',
  '开心但不要夸张',
  '语气坚定、表达清晰',
  '稍慢一些，保持连贯',
]

/** Example descriptions for creating a voice. */
export const voiceCreationTemplates = [
  {
    id: 'gentle-female',
    name: '温柔知性女声',
    prompt: '成年女性，温柔知性，音调适中，音色清澈柔和，表达自然，吐字清楚。',
  },
  { id: 'clear-male', name: '清朗青年男声', prompt: '青年男性，音调适中，清朗明亮，声音干净自然，吐字清楚。' },
  { id: 'steady-male', name: '沉稳中年男声', prompt: '中年男性，音调稍低，沉稳浑厚，表达认真温和，清晰自然。' },
  {
    id: 'bright-female',
    name: '明亮活力女声',
    prompt: '青年女性，音色明亮，有活力，音调稍高但不尖锐，表达自然不夸张。',
  },
  { id: 'neutral', name: '亲切中性声音', prompt: '成年人的中性声音，音调适中，音色亲切清晰，自然连贯，适合日常交流。' },
  {
    id: 'narrative-female',
    name: '成熟叙事女声',
    prompt: '成熟女性，音调稍低，音色温暖醇厚，讲述自然，字句清楚。',
  },
]

/** The language that a reference recording is spoken in. */
export function referenceLanguage(choice: unknown, detected: unknown): string {
  const language = choice === 'auto' ? detected : choice
  if (typeof language !== 'string' || language === 'auto' || !/^[A-Za-z-]{2,12}$/.test(language))
    throw new Error('请选择参考录音的实际语种')
  return language
}

/** Whether a range of a recording can be used as reference; in seconds. */
export function isValidClipRange(start: number, end: number, duration: number): boolean {
  const milliseconds = Math.round((end - start) * 1000)
  return (
    [start, end, duration].every(Number.isFinite) &&
    start >= 0 &&
    end <= duration + 0.02 &&
    milliseconds >= 200 &&
    milliseconds <= 30_000
  )
}
