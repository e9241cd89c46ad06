/** One press of a key, from its first `keydown` to its `keyup`. */
export type KeyPress = { readonly code: string }

/**
 * Tells which key press an edit of this field belongs to. A held key edits dozens of times a second, and an undo history
 * that counts each of them soon holds nothing else: edits of the same press are a single step. Edits without a key, such
 * as a drop, belong to none.
 *
 * A key that is still held from elsewhere doesn't edit the field: Enter on a button that returns the focus here would
 * replace the selected text.
 */
export function followKeyPress(field: HTMLElement, signal: AbortSignal): () => KeyPress | undefined {
  let press: KeyPress | undefined
  /** The focus has come, and no key has been pressed or let go since. */
  let hasArrived = false

  function down(event: KeyboardEvent) {
    const { repeat, code } = event
    if (repeat && hasArrived) return event.preventDefault()
    hasArrived = false
    if (!repeat || !press) press = { code }
  }
  function up({ code }: KeyboardEvent) {
    hasArrived = false
    // The key before is often let go only after the next one is pressed.
    if (code === press?.code) press = undefined
  }
  // Before the handlers that edit at `keydown`.
  field.addEventListener('keydown', down, { capture: true, signal })
  field.addEventListener('keyup', up, { signal })
  // The `keyup` goes to whatever has the focus by then.
  for (const type of ['focus', 'blur'] as const)
    field.addEventListener(
      type,
      () => {
        hasArrived = type === 'focus'
        press = undefined
      },
      { signal },
    )
  return () => press
}
