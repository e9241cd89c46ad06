/** What other subjects import of the avatar screens. */

import { lazy } from 'react'

/** Lazily loaded: it brings the pickers of three steps along. */
export const QuickVideoDialog = lazy(async () => ({
  default: (await import('./quick-video-dialog.tsx')).QuickVideoDialog,
}))
