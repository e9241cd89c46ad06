/*
 * Declares the requests for speech languages, the voice draft, new voices, expressions and
 * pronunciations. A new voice starts from a clip, as a reference, or from a description, as a
 * candidate; either is then saved under its id with a naming body, which answers with an asset.
 * Creating a candidate answers in the same form as looking up an operation by key, so one reader
 * serves both.
 */
import type { SpeechCapabilities } from '../../../creation/speech.ts'
import type {
  Pronunciation,
  SavedExpression,
  VoiceDescription,
  VoiceDraft,
  VoiceNaming,
} from '../../../creation/voice.ts'
import { trusted } from '../../answers/shapes.ts'
import {
  readCapabilities,
  readDraft,
  readDraftVersion,
  readExpressions,
  readOperation,
  readPreparation,
  readPreparationJob,
  readPronunciations,
  readReadings,
} from '../../answers/voice.ts'
import { readAsset } from '../../answers/works.ts'
import { unchecked } from '../../request-checks.ts'
import { type Family, open } from '../../request-rows.ts'

/** The body of an update: the record without id and version, and the version that it is based on. */
type Change<Item> = Omit<Item, 'id' | 'version'> & { expected_version: number }
/** Without `start` and `end` the cloud selects the range. */
type ClipOrder = { source_id: string; start?: number; end?: number }

/**
 * Updates carry `expected_version` beside the changed record, so a caller must have read the
 * current version first. The 100,000 limit counts the characters of the body as JSON and covers
 * paths below `/v1/voice/`; the speech row lies outside it and refuses a body altogether.
 */
export const voice = {
  rows: {
    'GET /v1/speech/capabilities': {
      refusesExtras: '语种查询不接受附加参数',
      answer: trusted<SpeechCapabilities>(),
    },
    'GET /v1/voice/capabilities': { answer: readCapabilities },
    'GET /v1/voice/draft': { answer: readDraft },
    'PUT /v1/voice/draft': { body: unchecked<Change<VoiceDraft>>(), answer: readDraftVersion },
    'POST /v1/voice/readings': { body: unchecked<{ word: string; speech_profile: string }>(), answer: readReadings },
    'GET /v1/voice/operations/<key>': { answer: readOperation },
    'GET /v1/voice/assets/<id>': { answer: readAsset },

    'POST /v1/voice/references': { body: unchecked<ClipOrder>(), answer: readPreparationJob },
    'GET /v1/voice/references/<id>': { answer: readPreparation },
    'POST /v1/voice/references/<id>/save': { body: unchecked<VoiceNaming>(), answer: readAsset },
    'POST /v1/voice/candidates': { body: unchecked<VoiceDescription>(), answer: readOperation },
    'POST /v1/voice/candidates/<id>/save': { body: unchecked<VoiceNaming>(), answer: readAsset },

    'GET /v1/voice/expressions': { answer: readExpressions },
    'PUT /v1/voice/expressions/<id>': {
      body: unchecked<Change<SavedExpression>>(),
      answer: trusted<SavedExpression>(),
    },
    'DELETE /v1/voice/expressions/<id>': open,
    'GET /v1/voice/pronunciations': { answer: readPronunciations },
    'PUT /v1/voice/pronunciations/<id>': { body: unchecked<Change<Pronunciation>>(), answer: trusted<Pronunciation>() },
    'DELETE /v1/voice/pronunciations/<id>': open,
  },
  limits: {
    '/v1/voice/*': { size: 100_000 },
  },
} as const satisfies Family
