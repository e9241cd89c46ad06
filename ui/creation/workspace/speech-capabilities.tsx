/*
 * Shares the speech capabilities of the current account through a React context. An effect creates
 * a loader for each account id, passes it `setRead` to report through, and starts the first read
 * at once. Its cleanup disposes of that loader when the account changes or the provider unmounts.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { useSession } from '#ui/kit/session/session-context.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import {
  createSpeechCapabilityLoader,
  initialCapabilitiesState,
  type SpeechCapabilityState,
} from '../model/voice/profiles.ts'

type SpeechCapabilitiesValue = { state: SpeechCapabilityState; refresh(): Promise<void> }

const SpeechCapabilitiesContext = createContext<SpeechCapabilitiesValue | null>(null)

export function useSpeechCapabilities(): SpeechCapabilitiesValue {
  const value = useContext(SpeechCapabilitiesContext)
  if (!value) throw new Error('useSpeechCapabilities must be used within SpeechCapabilitiesProvider')
  return value
}

/** Provides the languages and dialects that the signed-in account's voices can speak. */
export function SpeechCapabilitiesProvider({ children }: { children: ReactNode }) {
  const ownerId = useSession().user?.id ?? ''
  // The initial value counts for the first render only: after a change of account, `read` keeps
  // the former owner's state until `setRead` is called again.
  const [read, setRead] = useState(initialCapabilitiesState(ownerId))
  const [loader, setLoader] = useState<ReturnType<typeof createSpeechCapabilityLoader>>()
  useEffect(() => {
    const created = createSpeechCapabilityLoader(ownerId, cloudApi.speechCapabilities, setRead)
    setLoader(created)
    void created.refresh()
    return created.dispose
  }, [ownerId])

  const value = useMemo(
    () => ({
      // Ignores what was read for another account.
      state: read.ownerId === ownerId ? read : initialCapabilitiesState(ownerId),
      // Until the effect has stored a loader, this resolves without reading anything.
      refresh: async () => loader?.refresh(),
    }),
    [read, ownerId, loader],
  )
  return <SpeechCapabilitiesContext value={value}>{children}</SpeechCapabilitiesContext>
}
