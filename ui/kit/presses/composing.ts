/** Keys that mean something to the page; with letters and digits the user only writes. */
const meaning = /^(?:Enter|Escape|Tab|Backspace|Delete|Home|End|Page(?:Up|Down)|Arrow(?:Up|Down|Left|Right))$/

/**
 * Whether an input method (IME) has taken this key. Some browsers tell the end of a composition before the key that
 * ended it, which then has only the key code 229.
 */
const isTaken = ({ key, keyCode, isComposing }: KeyboardEvent) => meaning.test(key) && (isComposing || keyCode === 229)

/**
 * While a word is composed, these keys choose, confirm or discard what the input method offers, and no listener hears
 * them: Enter would send half a word, and Escape close the form around it. The browser still handles them.
 */
export function dropComposingKeys(place: GlobalEventHandlers, signal: AbortSignal): void {
  place.addEventListener('keydown', event => isTaken(event) && event.stopImmediatePropagation(), {
    capture: true,
    signal,
  })
}
