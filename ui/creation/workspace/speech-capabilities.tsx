import type { ReactNode } from 'react'

/** The place of what the account's voices can do; nothing asks for it yet. */
export const SpeechCapabilitiesProvider = ({ children }: { children: ReactNode }) => children
