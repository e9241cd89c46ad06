import { useCallback, useEffect, useRef, useState } from 'react'
import { getDesktopBridge } from '../desktop/bridge.ts'
import {
  codeOf,
  entryOf,
  normalizeSupportEntries,
  type SupportRole,
  type SupportState,
  worthRetrying,
} from './support-entries.ts'

const asking: SupportState = { contacts: null, loading: true, broken: [] }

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
    loading: state.loading,
    /** The cloud gave no usable answer. */
    failed: !state.loading && state.contacts === null,
    /** The role's entry while it is available: its `url` opens the chat. */
    entry: (role: SupportRole) => entryOf(state, role),
    code: (role: SupportRole) => codeOf(state, role),
    canRetry: (role: SupportRole) => worthRetrying(state, role),
    retry: () => void load(),
    codeFailed: (role: SupportRole) => setState(now => ({ ...now, broken: [...now.broken, role] })),
  }
}
