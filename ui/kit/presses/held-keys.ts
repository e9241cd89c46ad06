/** One press of a key, from its first `keydown` to its `keyup`. */
export type KeyPress = { readonly code: string }

/**
 * Tells which key press an edit of this field belongs to. A held key edits dozens of times a second, and an undo history
 * that counts each of them soon holds nothing else: edits of the same press are a single step. Edits without a key, such
 * as a drop, belong to none.
 */
export function followKeyPress(field: HTMLElement, signal: AbortSignal): () => KeyPress | undefined {
  let press: KeyPress | undefined
  const begin = ({ repeat, code }: KeyboardEvent) => {
    if (!repeat || !press) press = { code }
  }
  // The key before is often let go only after the next one is pressed.
  const end = ({ code }: KeyboardEvent) => {
    if (code === press?.code) press = undefined
  }
  // The `keyup` goes to whatever has the focus by then.
  const leave = () => {
    press = undefined
  }
  // Before the handlers that edit at `keydown`.
  field.addEventListener('keydown', begin, { capture: true, signal })
  field.addEventListener('keyup', end, { signal })
  field.addEventListener('blur', leave, { signal })
  return () => press
}
