import { useEffect, useState } from 'react'
import type { CustomStyle } from '#common/creation/templates.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'

const CHANGED = 'morvia-custom-styles-changed'

/** Has every open list of custom styles read again. */
export const customStylesChanged = () => void window.dispatchEvent(new Event(CHANGED))

export type CustomStyles = { items: readonly CustomStyle[]; status: 'loading' | 'ready' | 'error' }

/** Reads the list at each `load`. Only the newest reading is told to `show`, and none after `stop`. */
export function customStylesReader(list: typeof cloudApi.customStyles, show: (change: Partial<CustomStyles>) => void) {
  let newest = 0
  return {
    async load() {
      const own = ++newest
      show({ status: 'loading' })
      const change = await list().then(
        ({ items }) => ({ items, status: 'ready' }) as const,
        () => ({ status: 'error' }) as const,
      )
      if (own === newest) show(change)
    },
    stop: () => void newest++,
  }
}

/** The styles that the account has had made. Those that are known stay while they are read again, and when that fails. */
export function useCustomStyles(): CustomStyles {
  const [styles, setStyles] = useState<CustomStyles>({ items: [], status: 'loading' })
  useEffect(() => {
    const { load, stop } = customStylesReader(cloudApi.customStyles, change =>
      setStyles(now => ({ ...now, ...change })),
    )
    void load()
    window.addEventListener(CHANGED, load)
    return () => {
      stop()
      window.removeEventListener(CHANGED, load)
    }
  }, [])
  return styles
}
