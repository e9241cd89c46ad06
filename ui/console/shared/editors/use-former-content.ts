import { useState } from 'react'

/**
 * For a choice that replaces the fields below it. Call the function when it changes: it keeps the content of the option
 * that is left, and returns what the next one was left with; undefined if it hasn't been chosen before.
 */
export function useFormerContent<Content>() {
  const [former] = useState(() => new Map<string, Content>())
  return (left: string, content: Content, next: string): Content | undefined => {
    former.set(left, content)
    return former.get(next)
  }
}
