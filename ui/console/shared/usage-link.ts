import { createContext } from 'react'

/** Opens the usage page from anywhere in the console; null for those who may not see it. */
export const UsageLinkContext = createContext<(() => void) | null>(null)
