/**
 * Has something made when it's first asked for. Code that screens share runs at the page's start, whether or not a screen
 * needs it, and a page's first formatter of dates is slow to make.
 */
export function onFirstUse<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}
