import { createContext, useContext } from 'react'
import type { QuickVideoRun } from '../model/requests/quick-video.ts'

export type QuickVideo = {
  /** True when a video was begun or goes on. `auto`: with the effects of the account's default settings. */
  start(mode: 'auto' | 'custom'): Promise<boolean>
  busy: boolean
  /** The run that has stopped without an outcome, and that a start can go on with. */
  waiting?: QuickVideoRun
}

export const QuickVideoContext = createContext<QuickVideo | null>(null)

export function useQuickVideo(): QuickVideo {
  const quick = useContext(QuickVideoContext)
  if (!quick) throw new Error('useQuickVideo must be used within CloudGenerationProvider')
  return quick
}
