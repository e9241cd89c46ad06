/*
 * Maps the voice operations to cloud calls and keeps no state of its own. Expressions,
 * pronunciations and the draft are read and written in place. Voices take several steps: a
 * reference is prepared, looked up and then saved, while candidates are created and then saved.
 * The calls that start or save one take a `key` from the caller.
 */
import type { CloudBody } from '#common/cloud/contract.ts'
import type { VoiceDescription, VoiceNaming } from '#common/creation/voice.ts'
import { callCloud, deleteOnce, orderLookup } from './call-cloud.ts'

/** The account's voices and how they speak, one method per operation. */
export const voiceApi = {
  capabilities: () => callCloud('GET', '/v1/voice/capabilities'),

  expressions: () => callCloud('GET', '/v1/voice/expressions'),
  saveExpression: (id: string, body: CloudBody<'PUT', `/v1/voice/expressions/${string}`>) =>
    callCloud('PUT', `/v1/voice/expressions/${id}`, body),
  deleteExpression: (id: string) => deleteOnce(`/v1/voice/expressions/${id}`),

  pronunciations: () => callCloud('GET', '/v1/voice/pronunciations'),
  savePronunciation: (id: string, body: CloudBody<'PUT', `/v1/voice/pronunciations/${string}`>) =>
    callCloud('PUT', `/v1/voice/pronunciations/${id}`, body),
  deletePronunciation: (id: string) => deleteOnce(`/v1/voice/pronunciations/${id}`),
  readings: (word: string, speechProfile: string) =>
    callCloud('POST', '/v1/voice/readings', { word, speech_profile: speechProfile }),

  draft: () => callCloud('GET', '/v1/voice/draft'),
  /** Fails with 409 when another device has saved since. */
  saveDraft: (body: CloudBody<'PUT', '/v1/voice/draft'>) => callCloud('PUT', '/v1/voice/draft', body),

  prepare: (body: CloudBody<'POST', '/v1/voice/references'>, key: string) =>
    callCloud('POST', '/v1/voice/references', body, key),
  preparation: (id: string) => callCloud('GET', `/v1/voice/references/${id}`),
  // Reads from `/assets`, so it takes another kind of id than `preparation`, which reads from
  // `/references`.
  reference: (id: string) => callCloud('GET', `/v1/voice/assets/${id}`),
  saveReference: (id: string, body: VoiceNaming, key: string) =>
    callCloud('POST', `/v1/voice/references/${id}/save`, body, key),

  create: (body: VoiceDescription, key: string) => callCloud('POST', '/v1/voice/candidates', body, key),
  // Asks by key rather than by id, so a caller that never received the answer to its request can
  // still find out what became of it.
  operation: (key: string) => orderLookup(callCloud('GET', `/v1/voice/operations/${key}`)),
  saveCandidate: (id: string, body: VoiceNaming, key: string) =>
    callCloud('POST', `/v1/voice/candidates/${id}/save`, body, key),
}
