import { type ComponentType, lazy, useState } from 'react'

/**
 * A component with a chunk of its own. What `fetch` has brought by then is drawn at once: React keeps the sign of loading
 * in the place of a lazy component for 300 ms, even where its chunk was there all along.
 */
export function lazyPart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let fetched: ComponentType<Props> | null = null
  const fetch = async () => {
    fetched = await load()
    return { default: fetched }
  }
  const Late = lazy(fetch)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each component, when its module loads
  function Part(props: Props) {
    const [Shown] = useState(() => fetched ?? Late)
    return <Shown {...props} />
  }
  /** For a screen that still waits for what this will show. A chunk that doesn't arrive is told of where it's missing. */
  return Object.assign(Part, { fetch: () => void fetch().catch(() => {}) })
}
