import type { SettingsSection } from '../../shell/places.ts'
import type { HelpArticle, HelpSection } from '../content.ts'

/** An article as it is written: its group is the file that it stands in. */
export type WrittenArticle = Omit<HelpArticle, 'group' | 'sources'>

export const text = (title: string, ...paragraphs: string[]): HelpSection => ({ title, paragraphs })
export const steps = (title: string, ...steps: string[]): HelpSection => ({ title, steps })
export const items = (title: string, ...items: string[]): HelpSection => ({ title, items })
export const code = (title: string, ...lines: string[]): HelpSection => ({ title, code: lines.join('\n') })

/** Steps under the chain of their stages. */
export const flow = (title: string, flow: string[], ...steps: string[]): HelpSection => ({ title, flow, steps })

export const table = (title: string, headers: string[], ...rows: string[][]): HelpSection => ({
  title,
  table: { headers, rows },
})

export const settings = (setting: SettingsSection) => ({ page: 'settings', setting })
