import type { PlainRecord } from '#common/checks.ts'
import type { VoiceDesign, VoiceDraft } from '#common/creation/voice.ts'
import { callCloud } from './call-cloud.ts'
import type { Answer, LibraryAsset, Listed } from './records.ts'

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

/** The account's voices and how they speak, one method an operation of the cloud. */
export const voiceApi = {
  capabilities: () => callCloud<{ voice_creation: boolean }>('GET', '/v1/voice/capabilities'),

  expressions: () => callCloud<Listed<SavedExpression>>('GET', '/v1/voice/expressions'),
  saveExpression: (id: string, body: Change<SavedExpression>) =>
    callCloud<SavedExpression>('PUT', `/v1/voice/expressions/${id}`, body),
  deleteExpression: (id: string) => callCloud<unknown>('DELETE', `/v1/voice/expressions/${id}`),

  pronunciations: () => callCloud<Listed<Pronunciation>>('GET', '/v1/voice/pronunciations'),
  savePronunciation: (id: string, body: Change<Pronunciation>) =>
    callCloud<Pronunciation>('PUT', `/v1/voice/pronunciations/${id}`, body),
  deletePronunciation: (id: string) => callCloud<unknown>('DELETE', `/v1/voice/pronunciations/${id}`),
  readings: (word: string, speechProfile: string) =>
    callCloud<Listed<Answer>>('POST', '/v1/voice/readings', { word, speech_profile: speechProfile }),

  draft: () => callCloud<VoiceDraft>('GET', '/v1/voice/draft'),
  /** Fails with 409 when another device has saved since. */
  saveDraft: (body: PlainRecord) => callCloud<{ version: number }>('PUT', '/v1/voice/draft', body),

  prepare: (body: { source_id: string; start?: number; end?: number }, key: string) =>
    callCloud<{ id: string } & PlainRecord>('POST', '/v1/voice/references', body, key),
  preparation: (id: string) => callCloud<VoicePreparation>('GET', `/v1/voice/references/${id}`),
  reference: (id: string) => callCloud<LibraryAsset>('GET', `/v1/voice/assets/${id}`),
  saveReference: (id: string, body: VoiceNaming, key: string) =>
    callCloud<LibraryAsset>('POST', `/v1/voice/references/${id}/save`, body, key),

  create: (body: { name: string; prompt: string }, key: string) =>
    callCloud<VoiceOperation>('POST', '/v1/voice/candidates', body, key),
  operation: (key: string) => callCloud<VoiceOperation>('GET', `/v1/voice/operations/${key}`),
  saveCandidate: (id: string, body: VoiceNaming, key: string) =>
    callCloud<LibraryAsset>('POST', `/v1/voice/candidates/${id}/save`, body, key),
}
