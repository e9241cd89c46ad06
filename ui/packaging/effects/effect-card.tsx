/*
 * Picks the card for an effect's tab by testing the type in turn. The grade and style cards also
 * get a callback that asks the parent to open their picker; the others get only the disabled flag.
 */
import type { CustomStyle } from '#common/creation/templates.ts'
import type { EffectsTab } from '#ui/creation/model/workflow/state.ts'
import { BgmCard } from '../music/index.ts'
import { BigTextCard } from './big-text-card.tsx'
import { GradeCard } from './grade/grade-card.tsx'
import { PipCard } from './pip/pip-card.tsx'
import { StyleCard } from './style/style-card.tsx'

type Props = {
  type: EffectsTab
  picker(type: 'grade' | 'style'): void
  customStyles: readonly CustomStyle[]
  disabled?: boolean
}

/** The card of one effect. */
export function EffectCard({ type, picker, customStyles, disabled = false }: Props) {
  if (type === 'bgm') return <BgmCard disabled={disabled} />
  if (type === 'pip') return <PipCard disabled={disabled} />
  if (type === 'text') return <BigTextCard disabled={disabled} />
  if (type === 'grade') return <GradeCard disabled={disabled} onPick={() => picker('grade')} />
  // The fallback: a type that none of the tests matches, such as 'packaging', would get the style
  // card too.
  return <StyleCard customStyles={customStyles} disabled={disabled} onPick={() => picker('style')} />
}
