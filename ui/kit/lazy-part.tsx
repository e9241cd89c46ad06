import { type ComponentType, lazy, useState } from 'react'

/**
 * A component with a chunk of its own. One that `fetch` has loaded in advance is drawn at once: React shows the
 * fallback of a lazy component for 300 ms, even when its chunk is there already.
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
  /** Preloads the chunk while a screen still waits for its data. A failure is reported where the component is drawn. */
  return Object.assign(Part, { fetch: () => void fetch().catch(() => {}) })
}
