import { isRecord, type PlainRecord } from '#common/checks.ts'
import { number, optional, recordOf, shaped, text } from '#common/cloud/answers/shapes.ts'
import { assetShape, readAsset, readItems } from '#common/cloud/answers/works.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { VoiceDesign, VoiceDraft } from '#common/creation/voice.ts'
import { callCloud, deleteOnce } from './call-cloud.ts'
import type { Answer } from './records.ts'

export type SavedExpression = {
  id: string
  name: string
  design: VoiceDesign
  speed: number
  voice_id: string | null
  version: number
}
export type Pronunciation = {
  id: string
  word: string
  reading: string
  reading_mode: 'pinyin' | 'cmu' | 'replacement'
  speech_profile: string
  version: number
}
/** What a change sends: the record without its own id and version, and the version that it was made from. */
type Change<Item> = Omit<Item, 'id' | 'version'> & { expected_version: number }

/** What became of a request that makes a voice; `unknown`: the cloud never received it. */
export type VoiceOperation = { status: string; id?: string; job_id?: string; asset?: LibraryAsset; message?: string }

export type VoicePreparation = {
  job: { status: string } & PlainRecord
  reference: { transcript: string; language: string; start: number; end: number }
}

/** Name, spoken text and language of a voice that is kept. */
export type VoiceNaming = { name: string; transcript: string; language: string }

const versioned = recordOf({ version: number })
const pronunciationShape = recordOf({ id: text, word: text, reading: text })
const preparationShape = recordOf({ job: recordOf({ status: text }), reference: optional(isRecord) })
const soundOperation = shaped<VoiceOperation>(recordOf({ status: text, asset: optional(assetShape) }))

/** The account's voices and how they speak, one method an operation of the cloud. */
export const voiceApi = {
  capabilities: () => callCloud('GET', '/v1/voice/capabilities').then(shaped<{ voice_creation: boolean }>(isRecord)),

  expressions: () =>
    callCloud('GET', '/v1/voice/expressions').then(readItems<SavedExpression>(recordOf({ id: text, name: text }))),
  saveExpression: (id: string, body: Change<SavedExpression>) =>
    callCloud<SavedExpression>('PUT', `/v1/voice/expressions/${id}`, body),
  deleteExpression: (id: string) => deleteOnce(`/v1/voice/expressions/${id}`),

  pronunciations: () => callCloud('GET', '/v1/voice/pronunciations').then(readItems<Pronunciation>(pronunciationShape)),
  savePronunciation: (id: string, body: Change<Pronunciation>) =>
    callCloud<Pronunciation>('PUT', `/v1/voice/pronunciations/${id}`, body),
  deletePronunciation: (id: string) => deleteOnce(`/v1/voice/pronunciations/${id}`),
  readings: (word: string, speechProfile: string) =>
    callCloud('POST', '/v1/voice/readings', { word, speech_profile: speechProfile }).then(readItems<Answer>(isRecord)),

  draft: () => callCloud('GET', '/v1/voice/draft').then(shaped<VoiceDraft>(versioned)),
  /** Fails with 409 when another device has saved since. */
  saveDraft: (body: PlainRecord) =>
    callCloud('PUT', '/v1/voice/draft', body).then(shaped<{ version: number }>(versioned)),

  prepare: (body: { source_id: string; start?: number; end?: number }, key: string) =>
    callCloud('POST', '/v1/voice/references', body, key).then(
      shaped<{ id: string } & PlainRecord>(recordOf({ id: text })),
    ),
  preparation: (id: string) =>
    callCloud('GET', `/v1/voice/references/${id}`).then(shaped<VoicePreparation>(preparationShape)),
  reference: (id: string) => callCloud('GET', `/v1/voice/assets/${id}`).then(readAsset),
  saveReference: (id: string, body: VoiceNaming, key: string) =>
    callCloud('POST', `/v1/voice/references/${id}/save`, body, key).then(readAsset),

  create: (body: { name: string; prompt: string }, key: string) =>
    callCloud('POST', '/v1/voice/candidates', body, key).then(soundOperation),
  operation: (key: string) => callCloud('GET', `/v1/voice/operations/${key}`).then(soundOperation),
  saveCandidate: (id: string, body: VoiceNaming, key: string) =>
    callCloud('POST', `/v1/voice/candidates/${id}/save`, body, key).then(readAsset),
}
