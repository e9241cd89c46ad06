import type { HelpTarget } from '../shell/places.ts'

export type HelpGroup = { id: string; title: string }

export type HelpSection = {
  title: string
  paragraphs?: string[]
  /** Stages, drawn as a chain. */
  flow?: string[]
  steps?: string[]
  items?: string[]
  table?: { headers: string[]; rows: string[][] }
  code?: string
  note?: string
}

export type HelpArticle = {
  id: string
  group: string
  title: string
  summary: string
  sections: HelpSection[]
  /** The documents that an article was written from; ours have none. */
  sources: string[]
  target: HelpTarget | null
  related: string[]
  /** About what a channel can do. */
  channel?: boolean
}

export type HelpContent = { version: string; groups: HelpGroup[]; articles: HelpArticle[] }
