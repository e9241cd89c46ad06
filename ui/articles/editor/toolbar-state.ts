import { sizeToCome } from './document/index.ts'
import { around, rangeIn } from './document/nodes.ts'

/** What the selection is like: its size in pixels, and the commands that are in force there. */
export type ToolbarState = { fontSize: string; pressed: readonly string[] }

const states = [
  ...['bold', 'italic', 'underline', 'strikeThrough'],
  ...['justifyLeft', 'justifyCenter', 'justifyRight', 'justifyFull', 'insertOrderedList', 'insertUnorderedList'],
]

/** Null while nothing in the body is selected. */
export function readToolbar(body: HTMLElement): ToolbarState | null {
  const start = rangeIn(body)?.startContainer
  const page = body.ownerDocument
  const element = start?.nodeType === 1 ? (start as Element) : start?.parentElement
  if (!element) return null
  const size = sizeToCome(body) ?? Number.parseFloat(page.defaultView?.getComputedStyle(element).fontSize ?? '')
  const pressed = states.filter(command => page.queryCommandState(command))
  return {
    fontSize: String(size || 15),
    pressed: around(body, element, 'blockquote') ? [...pressed, 'formatBlock'] : pressed,
  }
}
