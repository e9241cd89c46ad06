import { markInputsChanged } from '../../protocol/inputs.ts'
import { draft } from '../../state/state.ts'
import { type Control, render } from '../../view/index.ts'
import { clearError } from '../controls.ts'
import { pictureToken } from './guidance.ts'

/** The fields in which the user has been: in any other the caret stands at the start, where no token belongs. */
const visited = new WeakSet<Control>()
export const noteVisit = (control: Control): void => void visited.add(control)

const briefField = () => document.querySelector<HTMLTextAreaElement>('textarea[data-name="brief"]')

/** Writes the picture's token into the brief, where the caret is. */
export function insertImageReference(number: number): void {
  const token = pictureToken(number)
  const { brief } = draft()
  const field = briefField()
  const hasCaret = field && visited.has(field)
  const [start, end] = hasCaret ? [field.selectionStart, field.selectionEnd] : [brief.length, brief.length]
  draft().brief = brief.slice(0, start) + token + brief.slice(end)
  clearError('brief')
  markInputsChanged()
  render()
  const now = briefField()
  now?.focus()
  now?.setSelectionRange(start + token.length, start + token.length)
}
