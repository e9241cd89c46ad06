import { useCallback, useEffect, useRef, useState } from 'react'
import { isRecord } from '#common/checks.ts'
import { checkWecomServiceLink } from '#common/support-link.ts'
import { cloudApiBase, getDesktopBridge } from '../desktop/bridge.ts'

export type SupportRole = 'presales' | 'aftersales'

/** A contact of customer service, as the cloud offers it now. */
export type SupportEntry = {
  role: SupportRole
  name: string
  label: string
  description: string
  available: boolean
  automated_available: boolean
  /** Opens the chat; empty while unavailable, like `qr_url`. */
  url: string
  qr_url: string
}
type SupportContacts = { items: [SupportEntry, SupportEntry]; corp_id: string; work_hours: string }

const presales = { role: 'presales', name: 'Tamsi', label: '购买咨询', description: '产品、功能与购买' } as const
const aftersales = {
  role: 'aftersales',
  name: 'Vensu',
  label: '使用 / 售后',
  description: '账号、配音、视频与售后',
} as const

/** Validates the cloud's answer about customer service; `source` names the calling client. An invalid answer throws. */
export function normalizeSupportEntries(answer: unknown, source: string): SupportContacts {
  const { items, corp_id, work_hours } = isRecord(answer) ? answer : {}
  if (!Array.isArray(items) || items.length !== 2) throw new Error('客服入口响应无效')

  const entryOf = (person: typeof presales | typeof aftersales): SupportEntry => {
    const [found, ...more] = items.filter(item => isRecord(item) && item.role === person.role)
    if (!found || more.length > 0) throw new Error('客服账号配置无效')
    const available = found.available === true
    return {
      ...person,
      available,
      automated_available: available && found.automated_available === true,
      url: available ? checkWecomServiceLink(found.url) : '',
      qr_url: available
        ? `${cloudApiBase()}/v1/support/qr/${person.role}.png?source=${encodeURIComponent(source)}`
        : '',
    }
  }
  return {
    items: [entryOf(presales), entryOf(aftersales)],
    corp_id: typeof corp_id === 'string' && /^[A-Za-z0-9_-]{1,128}$/.test(corp_id) ? corp_id : '',
    work_hours: typeof work_hours === 'string' ? [...work_hours].slice(0, 160).join('') : '人工接待时段待配置',
  }
}

type SupportState = {
  contacts: SupportContacts | null
  loading: boolean
  /** Roles whose QR picture couldn't be loaded. */
  broken: readonly SupportRole[]
}

/**
 * What can be scanned: the cloud's picture, or the reason why there is none. Without an available entry the built-in
 * code is shown.
 */
type SupportCode = { state: 'cloud'; url: string } | { state: 'builtin' | 'loading' | 'failed' }

export const entryOf = ({ contacts }: SupportState, role: SupportRole): SupportEntry | undefined =>
  contacts?.items.find(entry => entry.role === role && entry.available)

export function codeOf(state: SupportState, role: SupportRole): SupportCode {
  if (state.loading) return { state: 'loading' }
  const entry = entryOf(state, role)
  if (!entry) return { state: 'builtin' }
  return state.broken.includes(role) ? { state: 'failed' } : { state: 'cloud', url: entry.qr_url }
}

/** Whether a retry may bring a missing QR code. */
export const worthRetrying = (state: SupportState, role: SupportRole): boolean =>
  !state.loading && (!state.contacts || state.broken.includes(role))

const asking: SupportState = { contacts: null, loading: true, broken: [] }

export type Support = ReturnType<typeof useSupportEntries>

/** The contacts of customer service, fetched when the component is mounted and again by `retry`. */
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
    /** The cloud gave no valid answer. */
    failed: !state.loading && state.contacts === null,
    /** The role's entry while it is available: its `url` opens the chat. */
    entry: (role: SupportRole) => entryOf(state, role),
    code: (role: SupportRole) => codeOf(state, role),
    canRetry: (role: SupportRole) => worthRetrying(state, role),
    retry: () => void load(),
    codeFailed: (role: SupportRole) => setState(now => ({ ...now, broken: [...now.broken, role] })),
  }
}
