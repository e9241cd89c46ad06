import { MusicLibraryDialog } from '../music/library-dialog.tsx'
import { GradePickerDialog } from './grade-card.tsx'
import { StylePickerDialog } from './style/style-picker-dialog.tsx'
import type { CustomStyles } from './style/styles.ts'

export type EffectPickerType = 'style' | 'grade' | 'music'

type Props = {
  /** Null or undefined while the dialog is closed. */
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
