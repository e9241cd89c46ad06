/** While the button of its calendar has the focus, the field itself doesn't count as focused. */
const typedDate = 'input:is([type^="date"], [type="time"]):focus'

/**
 * Space between the parts of a date or time would open the browser's calendar, which takes the digits that follow. On the
 * calendar's button it still does.
 */
export function dropDateSpaces(place: GlobalEventHandlers, signal: AbortSignal): void {
  const drop = (event: KeyboardEvent) => {
    if (event.key === ' ' && event.target instanceof Element && event.target.matches(typedDate)) event.preventDefault()
  }
  place.addEventListener('keydown', drop, { capture: true, signal })
}
