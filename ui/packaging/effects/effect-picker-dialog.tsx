import { MusicLibraryDialog } from '../music/index.ts'
import { GradePickerDialog } from './grade/grade-picker-dialog.tsx'
import type { CustomStyles } from './style/custom-styles.ts'
import { StylePickerDialog } from './style/style-picker-dialog.tsx'

export type EffectPickerType = 'style' | 'grade' | 'music'

type Props = {
  /** Absent while it is closed. */
  type: EffectPickerType | null | undefined
  onClose(): void
  customStyles: CustomStyles['items']
  customStylesStatus: CustomStyles['status']
}

/** The dialog in which one effect is chosen; it writes the choice into the workflow. */
export function EffectPickerDialog({ type, onClose, customStyles, customStylesStatus }: Props) {
  if (type === 'grade') return <GradePickerDialog onClose={onClose} />
  if (type === 'music') return <MusicLibraryDialog open onClose={onClose} />
  return type && <StylePickerDialog items={customStyles} status={customStylesStatus} onClose={onClose} />
}
