/*
 * Keeps one document per user with the categories of their business context, and serves personas
 * and a memory text beside it. Reads fall back to an empty document built from contextCategories;
 * changes take the current document, build a new list of categories and store it whole through
 * change. Other code gets the user's name from the same table with nameOf.
 */
import { isFilledText, isRecord } from '#common/checks.ts'
import { contextCategories, contextFieldsOf, MAX_CATEGORY_TITLE } from '#common/context-categories.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import type { Store } from '../core/store.ts'

/**
 * The values are stored under the keys of the category's fields.
 */
type Category = { id: string; title: string; values: Record<string, unknown> }
/** A persona that texts can be written for. */
type Persona = { id: string; owner: string; description: string; updated_at: number }
/**
 * The id is the owner's user id, which limits each user to one document.
 */
type Document = { id: string; categories: Category[]; updated_at: number }

/** The name that the user has saved; empty without one. */
export function nameOf(store: Store, owner: string): string {
  // Reads the store directly, so a user without a document, a category or a name gets an empty
  // string. Blanks around the name are cut off.
  const { categories = [] } = store.table<Document>('my-context').get(owner) ?? {}
  return String(categories.find(({ id }) => id === 'ip')?.values.name ?? '').trim()
}

/** The user's business context, and the older personas and memory for clients that don't know it. */
export const myContextRoutes: Routes = ({ store, clock }) => {
  const documents = store.table<Document>('my-context')
  const personas = store.table<Persona>('personas')
  const seconds = () => Math.floor(clock() / 1000)

  // The default isn't saved by reading it; its `updated_at` of 0 marks a context that was never
  // changed. Once a document is stored, it is returned as it is, and contextCategories no longer
  // shapes it.
  const documentOf = (owner: string): Document =>
    documents.get(owner) ?? {
      id: owner,
      categories: contextCategories.map(({ id, title }) => ({ id, title, values: {} })),
      updated_at: 0,
    }
  const answerOf = ({ categories, updated_at }: Document) => ({ categories, updated_at })
  // Replaces the stored categories entirely, so callers must pass the full list, including the
  // categories they didn't touch.
  const change = (owner: string, categories: Category[]) =>
    answerOf(documents.put({ id: owner, categories, updated_at: seconds() }))

  return [
    route({ method: 'GET', path: '/v1/my-context', handle: ({ user }) => answerOf(documentOf(user.id)) }),
    route({
      method: 'POST',
      path: '/v1/my-context/categories',
      handle({ user, body: { title } }) {
        if (!isFilledText(title, MAX_CATEGORY_TITLE)) throw refusal(422, '分类名称无效')
        // The first change of a user also stores the default categories, because documentOf
        // supplies them here.
        return change(user.id, [...documentOf(user.id).categories, { id: newId(), title, values: {} }])
      },
    }),
    route({
      method: 'PUT',
      path: '/v1/my-context/categories/<category>',
      handle({ user, params, body: { values } }) {
        const { categories } = documentOf(user.id)
        if (!categories.some(({ id }) => id === params.category)) throw refusal(404, '分类不存在')
        if (!isRecord(values)) throw refusal(422, '分类内容无效')
        // Each field of the category must be present as a string, though it may be empty. The new
        // values replace the old ones as a whole, so a field that is left out is refused, not kept
        // from before.
        for (const { key, label, maxLength } of contextFieldsOf({ id: params.category })) {
          const text = values[key]
          if (typeof text !== 'string' || text.length > maxLength) throw refusal(422, `${label}内容无效`)
        }
        return change(
          user.id,
          categories.map(category => (category.id === params.category ? { ...category, values } : category)),
        )
      },
    }),

    route({
      method: 'GET',
      path: '/v1/personas',
      // The first item is the same text for all users, but bears the id of the user who asks. The
      // user's own personas follow, without their owner.
      handle: ({ user }) => ({
        items: [
          {
            id: user.id,
            name: '小满',
            background: '做了十二年面包，从街边小店做到和睦路上的老字号。',
            industry: '社区烘焙',
            solutions: '可颂、生日蛋糕、企业茶歇',
            updated_at: 1_735_689_600,
          },
          ...personas.all().flatMap(({ owner, ...persona }) => (owner === user.id ? [persona] : [])),
        ],
      }),
    }),
    route({
      method: 'POST',
      path: '/v1/personas',
      handle({ user, body: { description } }) {
        if (!isFilledText(description, 1000)) throw refusal(422, '请输入1至1000字人设')
        // The owner is added only for the store, so the answer has the same members as an own
        // persona in the list.
        const persona = { id: newId(), description, updated_at: seconds() }
        personas.put({ owner: user.id, ...persona })
        return persona
      },
    }),
    route({
      method: 'GET',
      path: '/v1/mentor/memory',
      handle: () => ({ content: '每周一休息；不用隔夜面团。', updated_at: 1_735_776_000 }),
    }),
  ]
}
