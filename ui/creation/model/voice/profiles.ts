import { isRecord } from '#common/checks.ts'
import {
  DEFAULT_SPEECH_PROFILE,
  offeredSpeechProfiles,
  type SpeechCapabilities,
  type SpeechItem,
  speechProfileLabels,
  speechStatuses,
} from '#common/creation/speech.ts'

/** What is known about the account's languages and dialects; `preview`: no user is signed in. */
export type SpeechCapabilityState = {
  ownerId: string
  phase: 'preview' | 'loading' | 'ready' | 'unavailable'
  response?: SpeechCapabilities
}

export const initialCapabilitiesState = (ownerId: string): SpeechCapabilityState => ({
  ownerId,
  phase: ownerId ? 'loading' : 'preview',
})

/** Normalises a stored profile. A malformed one becomes an invalid id, so that the user gets an error. */
export function normalizeSpeechProfile(value: unknown): string {
  if (value === undefined || value === null) return DEFAULT_SPEECH_PROFILE
  return typeof value === 'string' ? value : 'invalid-profile'
}

const isSelectable = (id: string) => Object.hasOwn(offeredSpeechProfiles, id)
const order = [...speechProfileLabels.keys()]
const placeOf = (id: string) => (speechProfileLabels.has(id) ? order.indexOf(id) : order.length)

/** Sorted like `speechProfileLabels`, unknown ones last. */
export const sortSpeechItems = <Item extends { id: string }>(items: readonly Item[]): Item[] =>
  [...items].sort((a, b) => placeOf(a.id) - placeOf(b.id))

/** The profiles that the user can choose. */
export const selectableSpeechProfiles = ({ items }: SpeechCapabilities): SpeechItem[] =>
  sortSpeechItems(items.filter(({ id, available }) => available && isSelectable(id)))

const isTextOrNull = (value: unknown) => value === null || typeof value === 'string'

const isItem = (item: unknown): item is SpeechItem =>
  isRecord(item) &&
  typeof item.id === 'string' &&
  speechProfileLabels.has(item.id) &&
  typeof item.label === 'string' &&
  item.label.trim() !== '' &&
  typeof item.language === 'string' &&
  item.language !== '' &&
  [item.locale, item.dialect, item.provider].every(isTextOrNull) &&
  speechStatuses.some(status => status === item.status) &&
  item.available === (item.status === 'enabled' || item.status === 'trial')

export function isSpeechCapabilities(answer: unknown): answer is SpeechCapabilities {
  if (!isRecord(answer) || answer.default_profile !== DEFAULT_SPEECH_PROFILE || !Array.isArray(answer.items))
    return false
  const items = [...answer.items]
  return (
    items.every(isItem) &&
    new Set(items.map(({ id }) => id)).size === items.length &&
    items.some(({ id, available }) => id === DEFAULT_SPEECH_PROFILE && available)
  )
}

/** The error message for an unavailable profile; empty when it is available. */
export function speechProfileIssue({ phase, response }: SpeechCapabilityState, profile: unknown): string {
  const id = normalizeSpeechProfile(profile)
  if (!speechProfileLabels.has(id)) return '已保存的方言或语种无法识别，请重新选择。'
  if (!isSelectable(id)) return '所选语种不可用，请重新选择。'
  if (phase === 'ready')
    return response?.items.some(item => item.id === id && item.available) ? '' : '所选语种不可用，请重新选择。'
  return id === DEFAULT_SPEECH_PROFILE ? '' : '语种信息未能读取，请重新打开页面。'
}

/** Loads the capabilities of an account, and publishes every change of state. */
export function createSpeechCapabilityLoader(
  ownerId: string,
  read: () => Promise<unknown>,
  publish: (state: SpeechCapabilityState) => void,
) {
  let disposed = false
  let running: Promise<void> | undefined
  const tell = (state: Omit<SpeechCapabilityState, 'ownerId'>) => {
    if (!disposed) publish({ ownerId, ...state })
  }
  async function load() {
    tell({ phase: 'loading' })
    const response = await read().catch(() => undefined)
    running = undefined
    tell(isSpeechCapabilities(response) ? { phase: 'ready', response } : { phase: 'unavailable' })
  }
  return {
    ownerId,
    /** Concurrent calls share one read. */
    async refresh(): Promise<void> {
      if (disposed || !ownerId) return
      running ??= load()
      await running
    },
    dispose() {
      disposed = true
    },
  }
}
