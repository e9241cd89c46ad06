import type { PlainRecord } from '#common/checks.ts'

/** What a search or a list is narrowed by. */
export type Filters = Readonly<Record<string, string | number | boolean | null | undefined>>

/** An answer that belongs to a screen of its own, which knows its members. */
export type Answer = PlainRecord
