import { useCallback, useEffect, useRef, useState } from 'react'
import { getDesktopBridge } from '../desktop/bridge.ts'
import { normalizeSupportEntries, type SupportContacts, type SupportEntry, type SupportRole } from './support-entries.ts'

export type SupportState = {
  contacts: SupportContacts | null
  loading: boolean
  /** Roles whose QR picture couldn't be loaded. */
  broken: readonly SupportRole[]
}
const asking: SupportState = { contacts: null, loading: true, broken: [] }

/** What there is to scan: the cloud's picture, or why there is none. Without an available entry the built-in one serves. */
export type SupportCode = { state: 'cloud'; url: string } | { state: 'builtin' | 'loading' | 'failed' }

export const entryOf = ({ contacts }: SupportState, role: SupportRole): SupportEntry | undefined =>
  contacts?.items.find(entry => entry.role === role && entry.available)

export function codeOf(state: SupportState, role: SupportRole): SupportCode {
  if (state.loading) return { state: 'loading' }
  const entry = entryOf(state, role)
  if (!entry) return { state: 'builtin' }
  return state.broken.includes(role) ? { state: 'failed' } : { state: 'cloud', url: entry.qr_url }
}

/** Whether asking again may bring a QR code that is missing now. */
export const worthRetrying = (state: SupportState, role: SupportRole): boolean =>
  !state.loading && (!state.contacts || state.broken.includes(role))

export type Support = ReturnType<typeof useSupportEntries>

/** The ways to customer service, asked for when the component appears and again at `retry`. */
export function useSupportEntries() {
  const [state, setState] = useState(asking)
  const latest = useRef(0)

  const load = useCallback(async () => {
    const request = ++latest.current
    setState(asking)
    const contacts = await getDesktopBridge()
      .getSupportEntries()
      .then(answer => normalizeSupportEntries(answer, 'desktop'))
      .catch(() => null)
    if (request === latest.current) setState({ contacts, loading: false, broken: [] })
  }, [])

  useEffect(() => {
    void load()
    return () => void latest.current++
  }, [load])

  return {
    /** The role's entry while it is available: its `url` opens the chat. */
    entry: (role: SupportRole) => entryOf(state, role),
    code: (role: SupportRole) => codeOf(state, role),
    canRetry: (role: SupportRole) => worthRetrying(state, role),
    retry: () => void load(),
    codeFailed: (role: SupportRole) => setState(now => ({ ...now, broken: [...now.broken, role] })),
  }
}
