import { createContext, useContext } from 'react'

export type QuickVideo = {
  /** True when a video was begun or goes on. `auto`: with the effects of the account's default settings. */
  start(mode: 'auto' | 'custom'): Promise<boolean>
  busy: boolean
}

export const QuickVideoContext = createContext<QuickVideo | null>(null)

export function useQuickVideo(): QuickVideo {
  const quick = useContext(QuickVideoContext)
  if (!quick) throw new Error('useQuickVideo must be used within CloudGenerationProvider')
  return quick
}
