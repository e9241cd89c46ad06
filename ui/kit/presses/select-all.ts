import { isText } from './held-keys.ts'

/** Ctrl+A outside a text field would mark everything in the window. Returns a function that stops it. */
export function keepPageUnmarked(): () => void {
  const life = new AbortController()
  function keep(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, target } = event
    const isForAll = (ctrlKey || metaKey) && key.toLowerCase() === 'a'
    if (isForAll && target instanceof Element && !isText(target)) event.preventDefault()
  }
  window.addEventListener('keydown', keep, { capture: true, signal: life.signal })
  return () => life.abort()
}
