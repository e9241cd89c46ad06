/** The parts of the avatar screens that other folders import. */

import { lazy } from 'react'

/** Lazily loaded: it brings the pickers of three steps along. */
export const QuickVideoDialog = lazy(async () => ({
  default: (await import('./quick-video-dialog.tsx')).QuickVideoDialog,
}))
