/** What other subjects take from the digital human's. */

import { lazy } from 'react'

/** Brings the pickers of three steps with it, so it is loaded when it is first mounted. */
export const QuickVideoDialog = lazy(async () => ({
  default: (await import('./quick-video-dialog.tsx')).QuickVideoDialog,
}))
