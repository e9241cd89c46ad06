/*
 * Lists the cloud requests for generated, saved and transcribed texts, together with their size
 * and time limits. Rows are keyed by method and path, but limits by path alone, so a path that
 * gets a new method shares the existing limit. Link bodies pass `isWorkLink` first, while the
 * other bodies have only a type.
 */
import { isRecord } from '../../../checks.ts'
import { workLinkOf } from '../../../work-link.ts'
import { recordOf, shaped, text, trusted } from '../../answers/shapes.ts'
import {
  type CopyGeneration,
  type CopyVariant,
  readCopyHistory,
  readStructures,
  type SavedCopy,
  type SourceOrder,
  type TextOrder,
  type TextReply,
  type TextRequest,
  type TextResult,
  type Transcription,
} from '../../answers/texts.ts'
import { readAsset } from '../../answers/works.ts'
import { USUAL_BODY_LIMIT } from '../../exchange.ts'
import { exactly, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

function isWorkLink(value: unknown): value is string {
  // Both bounds are inclusive and count UTF-16 code units. The type test must come first, since
  // `value` may be anything.
  if (typeof value !== 'string' || value.length < 10 || value.length > 2048) return false
  const url = workLinkOf(value)
  // A link that `workLinkOf` doesn't recognise is refused, and so is a result with a query or a
  // fragment: a `search` of "?a=1" is enough.
  return url !== undefined && !url.search && !url.hash
}

/**
 * Used by the transcription and the reference video. Without `as const`, `key` would widen to
 * string.
 */
const workLink = { key: 'none', body: exactly({ url: isWorkLink }) } as const

/** Texts: written by models, transcribed from videos, and saved ones. */
export const copy = {
  rows: {
    'POST /v1/text/generate': { body: unchecked<TextOrder>(), answer: trusted<TextReply>() },
    'GET /v1/text/requests/<key>': { refusesExtras: '文本恢复查询不接受附加参数', answer: trusted<TextRequest>() },

    'GET /v1/copy/structures': { answer: readStructures },
    'POST /v1/copy/generate': { body: unchecked<SourceOrder>(), answer: trusted<CopyGeneration>() },
    'GET /v1/copy/history': { answer: readCopyHistory },
    'POST /v1/copy/history': {
      body: unchecked<{ content: string; title?: string }>(),
      answer: trusted<SavedCopy>(),
    },
    'DELETE /v1/copy/history/<id>': { answer: trusted<{ deleted: boolean }>() },
    'POST /v1/copy/history/<id>/fission': {
      body: unchecked<{ variant: CopyVariant }>(),
      answer: shaped<TextResult>(recordOf({ text })),
    },

    'GET /v1/copy/transcriptions/<id>': { ...bare, answer: trusted<Transcription>() },
    'POST /v1/copy/transcriptions': { ...workLink, answer: trusted<Transcription>() },
    'POST /v1/reference-video/from-link': { ...workLink, answer: readAsset },
  },
  limits: {
    '/v1/text/generate': {
      // The size depends on the body: 300,000 for the kind "commerce_director", and the usual
      // limit for other kinds, null and lists. `isRecord` must run before `kind` is read.
      size: body => (isRecord(body) && body.kind === 'commerce_director' ? 300_000 : USUAL_BODY_LIMIT),
      time: 115_000,
    },
    '/v1/copy/generate': { time: 115_000 },
    '/v1/copy/history/<id>/fission': { time: 115_000 },
    '/v1/copy/transcriptions': { time: 115_000 },
    '/v1/reference-video/from-link': { time: 115_000 },
  },
} as const satisfies Family
