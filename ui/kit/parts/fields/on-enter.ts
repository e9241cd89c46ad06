import type { KeyboardEvent } from 'react'

/** A key handler for a field whose Enter applies it. An input method's Enter only ends the spelling. */
export const onEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
  // The focus may go back to the copy, where the same key would take the place of the selected words.
  event.preventDefault()
  act()
}
