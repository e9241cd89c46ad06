/** A file that is dropped beside the place that takes it: the browser would open it in a window of its own. */
function refuse(event: DragEvent): void {
  const { dataTransfer, target } = event
  const isTaken = event.defaultPrevented || (target instanceof Element && target.matches('input[type="file"]'))
  if (isTaken || !dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  dataTransfer.dropEffect = 'none'
}

/** Keeps the window to itself; returns how to stop. */
export function refuseStrayDrops(): () => void {
  const life = new AbortController()
  for (const type of ['dragover', 'drop'] as const) window.addEventListener(type, refuse, { signal: life.signal })
  return () => life.abort()
}
