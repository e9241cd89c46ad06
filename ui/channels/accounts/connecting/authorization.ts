import {
  type ChannelAccount,
  type ChannelAuthorization,
  type ChannelAuthorizationMode,
  type ChannelContract,
  type ChannelPlatform,
  isFinalAuthorization,
  MANUAL_AUTH_FIELDS,
  SHOP_AUTH_FIELDS,
} from '#common/channels/accounts.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import type { ConsoleCall } from '#ui/console/shared/requests/request.ts'
import { createStore } from '#ui/kit/store.ts'
import { partnerOf } from './notes.ts'

export type AuthorizationForm = Readonly<Record<string, string>>
/** The modes that send a request to the cloud. "guide" only opens a page. */
type RequestedMode = Exclude<ChannelAuthorizationMode, 'guide'>
type Pending = { key: string; body: { platform: string; mode: RequestedMode; form: AuthorizationForm } }

type AuthorizationState = {
  mode: ChannelAuthorizationMode | null
  form: AuthorizationForm
  answer: ChannelAuthorization | null
  /** The request's outcome is unclear. */
  unknown: boolean
  error: string
  /** The last request, while it can still be looked up. */
  pending: Pending | null
  busy: boolean
}

const nothing = { answer: null, unknown: false, pending: null }
const closed = { mode: null, form: {} }
const initial: AuthorizationState = { ...closed, ...nothing, error: '', busy: false }

/** The inputs of the modes in which the user types all data. */
export const typedFields: Partial<Record<ChannelAuthorizationMode, typeof MANUAL_AUTH_FIELDS>> = {
  manual: MANUAL_AUTH_FIELDS,
  shop: SHOP_AUTH_FIELDS,
}

function formFor(mode: ChannelAuthorizationMode, { scan_provinces }: ChannelContract): AuthorizationForm {
  const typed = typedFields[mode]
  if (typed) return Object.fromEntries(typed.map(([key]) => [key, '']))
  if (mode === 'scan') return { province: scan_provinces[0] ?? '' }
  if (mode === 'device') return { province: '河北省', city: '', device_id: '', proxy: '' }
  return mode === 'association' ? { channel_id: '' } : {}
}

/** The accounts whose authorisation an account of this platform can reuse. */
export const reusableAccounts = (accounts: readonly ChannelAccount[], platform: ChannelPlatform) =>
  accounts.filter(({ status, data }) => data.platform === partnerOf(platform).platform && status === 'authorized')

/** The picked account stays in the list, whatever is searched for: it is the one that gets connected. */
export const foundAccounts = (accounts: readonly ChannelAccount[], words: string, picked?: string) =>
  accounts.filter(({ id, name }) => id === picked || name.includes(words.trim()))

function isProxy(text: string): boolean {
  const url = URL.parse(text)
  const isBare = url !== null && !/[?#]/.test(text) && ['', '/'].includes(url.pathname)
  return isBare && url.protocol === 'socks5:' && url.hostname !== '' && url.port !== ''
}

/** The reason why the form can't be sent yet, or an empty text. */
export function formTrouble(mode: ChannelAuthorizationMode, form: AuthorizationForm): string {
  if (typedFields[mode] && Object.values(form).some(value => !value.trim())) return '请完整填写授权信息'
  if (mode === 'scan' && !form.province) return '请选择省份'
  if (mode === 'association' && !form.channel_id) return '请选择关联账号'
  if (mode === 'device' && form.proxy && !isProxy(form.proxy)) return '自建IP仅支持有效的SOCKS5地址'
  return ''
}

type Needs = {
  request: ConsoleCall
  /** Opens the authorisation page. The main process knows its URL, the page doesn't. */
  openPage(entry: { key: string } | { platform: 'bilibili' }): Promise<unknown>
  /** Identifies account and enterprise. Answers are ignored if it has changed. */
  scope(): string
  newKey(): string
  /** Called once the account is connected. */
  onConnected(): void
  onRefuse(trouble: string): void
}

/**
 * Connects accounts. While a request's outcome is unclear, it can be looked up and no other request is sent.
 * Credentials are deleted as soon as they are no longer needed for a retry.
 */
export function createAuthorization({ request, openPage, scope, newKey, onConnected, onRefuse }: Needs) {
  const store = createStore(initial)
  const { read, set } = store
  let left = false

  async function alone(work: (isCurrent: () => boolean) => Promise<void>) {
    if (read().busy) return
    const start = scope()
    set({ busy: true, error: '' })
    try {
      await work(() => !left && scope() === start)
    } finally {
      set({ busy: false })
    }
  }
  const tell = (error: unknown) => set({ error: cleanBridgeError(error, '暂时无法打开平台授权页面，请重试') })

  function take(answer: ChannelAuthorization) {
    const { pending } = read()
    const isFinal = isFinalAuthorization(answer.status)
    set({
      answer,
      unknown: false,
      form: {},
      // Once the state is final, the request won't be sent again, so the credentials are deleted.
      ...(pending && isFinal && { pending: { ...pending, body: { ...pending.body, form: {} } } }),
    })
    if (answer.status === 'succeeded') onConnected()
  }

  const submit = (contract: ChannelContract) =>
    alone(async isCurrent => {
      const { mode, form, pending } = read()
      if (!mode || mode === 'guide' || pending) return
      const trouble = formTrouble(mode, form)
      if (trouble) return onRefuse(trouble)
      const key = newKey()
      const body = { platform: contract.id, mode, form }
      set({ pending: { key, body } })
      try {
        const answer = await request('POST', '/channel-authorizations', body, key)
        if (!isCurrent()) return
        take(answer)
        if (mode === 'oauth' && answer.authorization_url && answer.status === 'pending')
          await openPage({ key }).catch(tell)
      } catch (error) {
        if (!isCurrent()) return
        const status = statusOf(error)
        const isNotSetUp = status === 409 && !contract.configured
        set({
          error: isNotSetUp
            ? '该平台授权服务尚未开通，请联系管理员完成接入配置。'
            : cleanBridgeError(error, '授权结果尚未确认'),
        })
        if (isNotSetUp || [400, 404, 422].includes(status)) set(nothing)
        else set({ unknown: true, form: {} })
      }
    })

  return {
    store,
    /** Another platform was selected: drops the state of the last one. */
    reset() {
      if (!read().busy) set(initial)
    },
    type: (part: AuthorizationForm) => set({ form: { ...read().form, ...part } }),
    async start(mode: ChannelAuthorizationMode, contract: ChannelContract) {
      const { busy, pending, answer } = read()
      if (busy) return
      set({ error: '' })
      if (mode === 'guide') {
        set({ mode, answer: null, unknown: false })
        return alone(() => openPage({ platform: 'bilibili' }).then(() => {}, tell))
      }
      const isOpen = pending?.body.platform === contract.id && !(answer && isFinalAuthorization(answer.status))
      if (isOpen) return set({ mode })
      set({ ...nothing, mode, form: formFor(mode, contract) })
      if (mode === 'oauth') await submit(contract)
    },
    submit,
    /** Reads the request's state. If it isn't final, the platform is queried, too. */
    query: () =>
      alone(async isCurrent => {
        const { pending } = read()
        if (!pending) return
        const path = `/channel-authorizations/${pending.key}` as const
        try {
          const stored = await request('GET', path).catch(error => {
            if (statusOf(error) !== 404) throw error
            return null
          })
          if (!isCurrent()) return
          if (!stored) {
            // Switches back to the mode of that request, because the current mode's form has other fields.
            const { mode, form } = pending.body
            set({ ...nothing, mode, form, error: '原授权请求尚未创建，请重新提交' })
            return
          }
          take(stored)
          if (isFinalAuthorization(stored.status)) return
          const answer = await request('POST', `${path}/query`)
          if (isCurrent()) take(answer)
        } catch (error) {
          if (isCurrent()) set({ unknown: true, error: cleanBridgeError(error, '授权结果尚未确认') })
        }
      }),
    openPage: () =>
      alone(async () => {
        const { pending } = read()
        if (pending) await openPage({ key: pending.key }).catch(tell)
      }),
    /** Keeps the request. Starting the same mode again shows it. */
    close() {
      if (!read().busy) set({ ...closed, error: '' })
    },
    enter() {
      left = false
    },
    /** After this, all answers are ignored. */
    leave() {
      left = true
    },
  }
}

export type Authorization = ReturnType<typeof createAuthorization>
