import type { MyContextDocument } from '#common/bridge/records.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { contextCategories, contextFieldsOf, MAX_CATEGORY_TITLE, presetCategory } from '#common/context-categories.ts'
import { Failure } from '#common/failure.ts'

/** The first `most` code units, without half a character at the end. */
const cut = (text: string, most: number) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')

const timeOf = (value: unknown) => (typeof value === 'number' ? value : 0)

/** Exactly the fields of the category; empty where `texts` has no text for one. */
function valuesOf(category: { id: string }, texts: PlainRecord): Record<string, string> {
  return Object.fromEntries(
    contextFieldsOf(category).map(({ key, maxLength }) => {
      const text = texts[key]
      return [key, typeof text === 'string' ? cut(text, maxLength) : '']
    }),
  )
}

function categoryOf(row: unknown): MyContextDocument['categories'][number] {
  if (!isRecord(row) || typeof row.id !== 'string' || typeof row.title !== 'string' || !isRecord(row.values))
    throw new Failure('上下文格式无效')
  const { id, title, values } = row
  const preset = presetCategory(id)
  return {
    id,
    title: preset?.title ?? cut(title, MAX_CATEGORY_TITLE),
    preset: preset !== undefined,
    values: valuesOf({ id }, values),
  }
}

/** The document in the cloud's answer. */
export function contextDocument(answer: unknown): MyContextDocument {
  if (!isRecord(answer) || !Array.isArray(answer.categories)) throw new Failure('上下文读取失败')
  return { categories: answer.categories.map(categoryOf), updated_at: timeOf(answer.updated_at), writable: true }
}

/** The same document, to be read only, from the persona and the mentor's memory of a cloud that has no business context yet. */
export function legacyContext(profile: PlainRecord | undefined, memory: PlainRecord): MyContextDocument {
  const texts = { ...profile, memory: memory.content }
  return {
    categories: contextCategories.map(({ id, title }) => ({
      id,
      title,
      preset: true,
      values: valuesOf({ id }, texts),
    })),
    updated_at: Math.max(timeOf(profile?.updated_at), timeOf(memory.updated_at)),
    writable: false,
  }
}
