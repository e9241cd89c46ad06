import type { ReactNode } from 'react'
import type { QuickVideoHost } from './quick-state.ts'

/** Makes whole videos for the open project. Stands inside the provider of the single steps, around the screens. */
export const QuickVideoProvider = ({ children }: { host: QuickVideoHost; children: ReactNode }) => children
