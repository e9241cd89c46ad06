import type { MyContextDocument } from '#common/bridge/records.ts'
import { contextFieldsOf } from '#common/context-categories.ts'

export type Category = MyContextDocument['categories'][number]
export type Values = Record<string, string>

/** The checked search parameters of the page's address. */
export type ContextTarget = { category?: string; section?: 'memory'; tab?: 'images' }

const MOST_OWN_CATEGORIES = 12

export const targetCategory = ({ category, section }: ContextTarget) =>
  category ?? (section === 'memory' ? 'other-memory' : 'ip')

export const canAddCategory = ({ writable, categories }: MyContextDocument) =>
  writable && categories.filter(({ preset }) => !preset).length < MOST_OWN_CATEGORIES

/** Whether the fields hold anything else than what is stored. */
export const differ = (values: Values, saved: Values) =>
  [...Object.keys(values), ...Object.keys(saved)].some(key => values[key] !== saved[key])

/** What is sent for a category: exactly its fields, trimmed. Fails with a sentence about the first that can't be stored. */
export function validateContextValues(category: { id: string }, values: Values): Values {
  return Object.fromEntries(
    contextFieldsOf(category).map(({ key, label, maxLength }) => {
      const text = (values[key] ?? '').trim()
      if (text.length > maxLength || text.includes('\0'))
        throw new Error(`${label}不能超过 ${maxLength} 字或包含无效字符。`)
      return [key, text]
    }),
  )
}

/** The stored texts, except where the user went on typing after `sent`. */
export const withLaterEdits = (stored: Values, sent: Values, now: Values): Values =>
  Object.fromEntries(
    Object.entries(stored).map(([key, text]) => [key, now[key] === sent[key] ? text : (now[key] ?? text)]),
  )
