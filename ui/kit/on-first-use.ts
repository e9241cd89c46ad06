/**
 * Creates a value when it is first asked for. Code that screens share runs when the page starts, even if no screen
 * needs it, and a page's first date formatter is slow to create.
 */
export function onFirstUse<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}
