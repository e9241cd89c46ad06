import type { VoiceAnnotation } from '#common/creation/voice.ts'
import type { MenuKind } from './editor.ts'
import type { MarkFields, MarkType } from './script.ts'

type Entry = { label: string; type: MarkType; fields?: MarkFields }

/** The entries of each menu that are set with one press. */
export const menuEntries: Partial<Record<MenuKind, readonly Entry[]>> = {
  pause: [
    { label: '短停顿 · 0.3 秒', type: 'pause', fields: { pause_ms: 300 } },
    { label: '正常停顿 · 0.6 秒', type: 'pause', fields: { pause_ms: 600 } },
    { label: '长停顿 · 1 秒', type: 'pause', fields: { pause_ms: 1000 } },
  ],
  breath: [
    { label: '呼吸', type: 'breath' },
    { label: '快速呼吸', type: 'quick_breath' },
  ],
  performance: [
    { label: '笑声', type: 'laughter' },
    { label: '带笑表达', type: 'laughing' },
    { label: '叹息', type: 'sigh' },
    { label: '咳嗽', type: 'cough' },
  ],
}

const kinds = new Map<MarkType, MenuKind>([
  ['reading', 'reading'],
  ['pause', 'pause'],
  ['breath', 'breath'],
  ['quick_breath', 'breath'],
  ['emphasis', 'mark'],
])
/** The menu in which a mark can be changed. */
export const menuOf = ({ type }: VoiceAnnotation): MenuKind => kinds.get(type) ?? 'performance'

type ReadingMode = NonNullable<VoiceAnnotation['reading_mode']>

/** How a reading can be written, and for which language. The first that is offered is the default. */
const readingModes: readonly { mode: ReadingMode; label: string; example: string; profile?: string }[] = [
  { mode: 'pinyin', label: '拼音', example: '如 kā fēi，回车应用', profile: 'zh-CN' },
  { mode: 'cmu', label: '英文词典读音', example: '如 K AO1 F IY0，回车应用', profile: 'en' },
  { mode: 'replacement', label: '朗读替代文字', example: '输入实际读法，回车应用' },
]

/** The ways to write a reading in this language, and the chosen one. */
export function readingModesFor(speechProfile: string, chosen: ReadingMode | undefined) {
  const offered = readingModes.filter(({ profile = speechProfile }) => profile === speechProfile)
  return { offered, chosen: offered.find(({ mode }) => mode === chosen) ?? offered[0] }
}

/** Parses a typed pause into milliseconds; undefined when it is out of range or no number. */
export function pauseOf(seconds: string): number | undefined {
  const value = Number.parseFloat(seconds)
  return value >= 0.05 && value <= 10 ? Math.round(value * 1000) : undefined
}
