/*
 * Checks answers about voices: capabilities, saved expressions, pronunciations, drafts,
 * preparations and operations. Lists go through `readItems`, which drops broken rows; single
 * answers are thrown if they don't fit.
 */
import { isRecord, type PlainRecord } from '../../checks.ts'
import type { Preparation, Pronunciation, SavedExpression, VoiceDraft, VoiceOperation } from '../../creation/voice.ts'
import { number, optional, recordOf, shaped, text } from './shapes.ts'
import { assetShape, readItems } from './works.ts'

const versioned = recordOf({ version: number })

/**
 * Any record passes, so `voice_creation` may be missing at run time despite its type.
 */
export const readCapabilities = shaped<{ voice_creation: boolean }>(isRecord)
export const readExpressions = readItems<SavedExpression>(recordOf({ id: text, name: text }))
export const readPronunciations = readItems<Pronunciation>(recordOf({ id: text, word: text, reading: text }))
/** The possible readings of a word. The screen validates each of them. */
export const readReadings = readItems<PlainRecord>(isRecord)

/**
 * Only `version` is checked in a draft; its other members reach the caller unverified.
 */
export const readDraft = shaped<VoiceDraft>(versioned)
export const readDraftVersion = shaped<{ version: number }>(versioned)

export const readPreparationJob = shaped<Preparation['job']>(recordOf({ id: text }))
/**
 * Checks the job's `status` but not its `id`, the reverse of `readPreparationJob`. A null
 * `reference` passes and stays null.
 */
export const readPreparation = shaped<Preparation>(
  recordOf({ job: recordOf({ status: text }), reference: optional(isRecord) }),
)
export const readOperation = shaped<VoiceOperation>(recordOf({ status: text, asset: optional(assetShape) }))
