import { type MouseEvent, useRef } from 'react'

/**
 * Many users press everything twice. The second press meets the dialog that the first has opened, and would close it
 * or press what lies under the pointer: the shade takes only presses that began on it. So does a screen that takes
 * another one's place at a press.
 */
export function useOwnPresses() {
  /** Every opening has a shade of its own. */
  const pressed = useRef<Element>(null)
  const isOwn = () => pressed.current?.isConnected === true
  return {
    isOwn,
    shade: {
      onMouseDownCapture(event: MouseEvent) {
        if (event.detail <= 1) pressed.current = event.currentTarget
        else if (!isOwn()) event.preventDefault()
      },
      onClickCapture(event: MouseEvent) {
        if (event.detail <= 1 || isOwn()) return
        event.preventDefault()
        event.stopPropagation()
      },
    },
  }
}
