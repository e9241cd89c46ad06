import type { ReactNode } from 'react'

/** The place of the downloads that go on in the background; it has none yet. */
export const DownloadQueueProvider = ({ children }: { children: ReactNode }) => children
