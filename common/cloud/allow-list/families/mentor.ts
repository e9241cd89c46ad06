/*
 * Lists the cloud requests for the mentor's conversations, memory and knowledge search, and for
 * snapshots of social accounts. The knowledge search and the snapshot order describe their bodies
 * member by member, while the other bodies have only a type. Several answers are typed as plain
 * records, so callers must check a member before they use it. Sending a message has its own time
 * limit.
 */
import { isFilledText, type PlainRecord } from '../../../checks.ts'
import {
  type AccountCapture,
  type FoundKnowledge,
  type MentorConfig,
  type MentorMemory,
  readCapabilities,
} from '../../answers/mentor.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, oneOf, text, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/**
 * `isFilledText` has to come first, as it establishes that the value is a string before `includes`
 * is called. Blank text is refused, but surrounding spaces count towards the limit: 1,999 letters
 * and two spaces make 2,001 and fail. Line breaks pass; a NUL character doesn't.
 */
const question = (value: unknown): value is string => isFilledText(value, 2000) && !value.includes('\0')

/** The mentor and the account diagnosis. */
export const mentor = {
  rows: {
    'GET /v1/mentor/agent-config': { ...bare, answer: trusted<MentorConfig>() },
    'POST /v1/mentor/knowledge/search': {
      key: 'none',
      body: exactly({ text: question }),
      answer: trusted<FoundKnowledge>(),
    },
    'GET /v1/mentor/profile': { answer: trusted<PlainRecord>() },
    'GET /v1/mentor/memory': { answer: trusted<MentorMemory>() },
    'PUT /v1/mentor/memory': { body: unchecked<{ content: string }>(), answer: trusted<PlainRecord>() },
    'GET /v1/mentor/conversations': { answer: trusted<PlainRecord>() },
    'POST /v1/mentor/conversations': { body: unchecked<{ persona_id: string }>(), answer: trusted<PlainRecord>() },
    'GET /v1/mentor/conversations/<id>': { answer: trusted<PlainRecord>() },
    'POST /v1/mentor/conversations/<id>/messages': {
      body: unchecked<{ text: string }>(),
      answer: trusted<PlainRecord>(),
    },
    'GET /v1/mentor/requests/<[A-Za-z0-9._:-]{8,80}>': { answer: trusted<PlainRecord>() },

    'GET /v1/ip-companion/capabilities': { ...bare, answer: readCapabilities },
    'GET /v1/ip-companion/snapshots/by-key/<key>': { ...bare, answer: trusted<AccountCapture>() },
    'POST /v1/ip-companion/snapshots': {
      key: 'required',
      body: exactly(
        { platform: oneOf('douyin', 'xiaohongshu', 'channels'), account: text(3, 2048) },
        { cursor: text(0, 2048) },
      ),
      answer: trusted<AccountCapture>(),
    },
  },
  limits: {
    '/v1/mentor/conversations/<id>/messages': { time: 115_000 },
  },
} as const satisfies Family
