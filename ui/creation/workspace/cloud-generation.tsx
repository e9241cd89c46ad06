import type { ReactNode } from 'react'

/** The place of running generations and their progress; no screen starts one yet. */
export const CloudGenerationProvider = ({ children }: { children: ReactNode }) => children
