import { type MouseEvent, useRef } from 'react'

/**
 * Many users press everything twice. The second press meets the shade of the dialog that the first has opened, and would
 * close it: the shade takes only presses that began on it.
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

/** As long as the systems take a second press for one half of a double one. */
const DOUBLE_PRESS_MS = 500

type Outside = CustomEvent<{ originalEvent: PointerEvent }>

/** A menu covers its own button: the second press would fall beside the menu that the first has opened, and close it. */
export function useStaysOpen(onPointerDownOutside?: (event: Outside) => void) {
  const openedAt = useRef(0)
  const opened = useRef<Element>(null)
  return {
    ref(panel: Element | null) {
      // Drawn again, an open menu is told of anew.
      if (!panel || panel === opened.current) return
      opened.current = panel
      openedAt.current = performance.now()
    },
    onPointerDownOutside(event: Outside) {
      if (event.detail.originalEvent.timeStamp - openedAt.current < DOUBLE_PRESS_MS) event.preventDefault()
      else onPointerDownOutside?.(event)
    },
  }
}
