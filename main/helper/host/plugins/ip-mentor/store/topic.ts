/*
 * Turns a value of unknown shape into a complete topic record, or throws a Failure whose sentence
 * can be shown. Identity, title, date and targets are mandatory, and a malformed long text is
 * refused as well. Malformed notes, an unknown source or a bad version don't stop it: they are
 * dropped or replaced by a default.
 */
import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import type { CompanionTopic } from '#common/companion/state.ts'
import { isCreationTarget } from '#common/companion/targets.ts'
import { isIdentity } from '#common/companion/topics.ts'
import { Failure } from '#common/failure.ts'

const MOST_TITLE = 300
const MOST_TEXT = 50_000
const MOST_NOTES = 20
const MOST_NOTE = 2000

const texts = [
  'sourceContent',
  'contextOrigin',
  'copy',
  'referenceText',
  'angle',
  'prompt',
  'rationale',
  'goal',
] as const
const sources = ['ai', 'viral', 'manual'] as const

/**
 * The length counts UTF-16 units, so an emoji can take two. An empty text passes.
 */
export const isTextWithin = (value: unknown, most: number): value is string =>
  typeof value === 'string' && value.length <= most && !value.includes('\0')

/** A valid calendar date as YYYY-MM-DD. */
export function isDay(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false
  // The pattern alone accepts 2024-02-30. Date either rejects such a day or rolls it over to
  // 2024-03-01, which no longer matches the input.
  const noon = new Date(`${value}T12:00:00Z`)
  // NaN is checked first because toISOString throws on an invalid date.
  return !Number.isNaN(noon.getTime()) && noon.toISOString().startsWith(value)
}

/**
 * Filters before it cuts, so a malformed note doesn't use up one of the places.
 */
const notesOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(note => isTextWithin(note, MOST_NOTE)).slice(0, MOST_NOTES) : []

/** Builds the stored topic from the input: known fields only, each with a value. */
export function topicOf(given: unknown): CompanionTopic {
  const topic: PlainRecord = isRecord(given) ? given : {}
  const { id, title, date, targets, version } = topic
  // The length check is needed because `every` is true for an empty list.
  const isWhole =
    isIdentity(id) &&
    isFilledText(title, MOST_TITLE) &&
    isTextWithin(title, MOST_TITLE) &&
    isDay(date) &&
    Array.isArray(targets) &&
    targets.length > 0 &&
    targets.every(isCreationTarget)
  if (!isWhole) throw new Failure('请填写有效选题、日期和创作类型')
  // Only a missing text may be left out; null throws like any other wrong type.
  const textOf = (name: (typeof texts)[number]): string | undefined => {
    const text = topic[name]
    if (text === undefined || isTextWithin(text, MOST_TEXT)) return text
    throw new Failure('选题内容格式无效')
  }
  const [copy, referenceText] = [textOf('copy'), textOf('referenceText')]
  // `??` keeps an empty sourceContent; only a missing one falls back to copy, then referenceText.
  // A version such as 1.5 or "3" becomes 0.
  return {
    id,
    title,
    date,
    targets: [...new Set(targets)],
    source: sources.find(source => source === topic.source) ?? 'manual',
    sourceContent: textOf('sourceContent') ?? copy ?? referenceText ?? '',
    copy: copy ?? '',
    referenceText: referenceText ?? '',
    angle: textOf('angle') ?? '',
    prompt: textOf('prompt') ?? '',
    goal: textOf('goal') ?? '',
    rationale: textOf('rationale') ?? '',
    evidence: notesOf(topic.evidence),
    sourceRefs: notesOf(topic.sourceRefs),
    contextOrigin: textOf('contextOrigin') ?? 'desktop-my-context',
    version: Number.isSafeInteger(version) ? (version as number) : 0,
    status: 'idea',
    outputs: [],
    scheduled: topic.scheduled !== false,
  }
}
