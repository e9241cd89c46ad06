import { createContext } from 'react'

/** Opens the usage page from anywhere in the console; null without permission. */
export const UsageLinkContext = createContext<(() => void) | null>(null)
