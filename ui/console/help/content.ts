import type { HelpTarget, SettingsSection } from '../places.ts'

export type HelpGroup = { id: string; title: string }

export type HelpSection = {
  title: string
  paragraphs?: string[]
  /** The stages of a flow chart. */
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
  /** The documents that an article is based on; ours have none. */
  sources: string[]
  target: HelpTarget | null
  related: string[]
  /** The article describes a channel's abilities. */
  channel?: boolean
}

export type HelpContent = { version: string; groups: HelpGroup[]; articles: HelpArticle[] }

/** An article as its file contains it; the file determines the group. */
export type WrittenArticle = Omit<HelpArticle, 'group' | 'sources'>

export const text = (title: string, ...paragraphs: string[]): HelpSection => ({ title, paragraphs })
export const steps = (title: string, ...steps: string[]): HelpSection => ({ title, steps })
export const items = (title: string, ...items: string[]): HelpSection => ({ title, items })
export const code = (title: string, ...lines: string[]): HelpSection => ({ title, code: lines.join('\n') })

/** Steps below a flow chart of their stages. */
export const flow = (title: string, flow: string[], ...steps: string[]): HelpSection => ({ title, flow, steps })

export const table = (title: string, headers: string[], ...rows: string[][]): HelpSection => ({
  title,
  table: { headers, rows },
})

export const settings = (setting: SettingsSection) => ({ page: 'settings', setting })
