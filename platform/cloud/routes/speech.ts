/*
 * Builds the list of speech profiles once, when the module loads, and returns it with the default
 * profile on each request.
 */
import {
  DEFAULT_SPEECH_PROFILE,
  offeredSpeechProfiles,
  type SpeechCapabilities,
  type SpeechItem,
} from '#common/creation/speech.ts'
import { type Family, route } from '../core/route.ts'

/** What can't be spoken yet, or only for trial. */
const states = new Map<string, SpeechItem['status']>([
  ['zh-CN-sichuan', 'trial'],
  ['wuu-CN', 'pending_validation'],
  ['it', 'engine_unavailable'],
])

const items = Object.entries(offeredSpeechProfiles).map(([id, label]): SpeechItem => {
  // `zh-CN-sichuan` gives `zh`, `CN` and `sichuan`, and the locale `zh-CN`. `it` gives just a
  // language, so its locale and dialect are null.
  const [language = id, region, dialect = null] = id.split('-')
  const status = states.get(id) ?? 'enabled'
  const available = status === 'enabled' || status === 'trial'
  return {
    id,
    label,
    language,
    locale: region ? `${language}-${region}` : null,
    dialect,
    provider: null,
    status,
    available,
  }
})

export const speechRoutes: Family = () => [
  route({
    method: 'GET',
    path: '/v1/speech/capabilities',
    handle: (): SpeechCapabilities => ({ default_profile: DEFAULT_SPEECH_PROFILE, items }),
  }),
]
