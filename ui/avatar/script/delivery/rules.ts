import type { SavedExpression, VoiceDesign } from '#common/creation/voice.ts'
import { firstCodePoints } from '#ui/creation/model/voice/text-offsets.ts'

/** An emotion's label: the name of its recording, without the file ending. */
export const emotionLabel = (emotion: string | undefined): string => emotion?.replace(/\.(?:mp3|wav)$/i, '') ?? ''

export const MOST_NOTE_LETTERS = 100

export const cutNote = (note: string) => firstCodePoints(note, MOST_NOTE_LETTERS)

/** The state of the chosen voice's reference recording; `missing`: there is none that can be used. */
export type ReferenceState = 'no-voice' | 'reading' | 'usable' | 'missing'

/** A recording's style can only be copied when its transcript is known. */
export const hasTranscript = (asset: object) =>
  'transcript' in asset && typeof asset.transcript === 'string' && asset.transcript.trim() !== ''

/** The hint below the choice between an emotion and the reference recording. */
export function referenceHint(reference: ReferenceState, asRecorded: boolean): string {
  if (reference === 'no-voice') return '先选择声音。'
  if (reference === 'reading') return '正在读取参考录音信息…'
  if (reference === 'missing') return '该声音尚无可用参考原稿；重新添加参考录音后可使用参考表达。'
  return asRecorded
    ? '同语种参考原声语气；跨语种保留音色，按目标语种生成。情绪与补充表达不参与此模式。'
    : '按照下方选项调整表达。'
}

/** The suggested name for a saved expression. */
export const proposedName = ({ delivery }: VoiceDesign) =>
  delivery.reference_style ? '参考录音表达' : `${emotionLabel(delivery.emotion)}表达`

export const sameName = (expressions: readonly SavedExpression[], name: string) =>
  expressions.find(expression => expression.name === name.trim())
