import type { DovrelDesktop, MyContextDocument } from '#common/bridge/index.ts'
import { contextFieldsOf } from '#common/context-categories.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'

export type Category = MyContextDocument['categories'][number]
export type Values = Record<string, string>

/** The validated search parameters of the page's URL. */
export type ContextTarget = { category?: string; section?: 'memory'; tab?: 'images' }

const MOST_OWN_CATEGORIES = 12

export const targetCategory = ({ category, section }: ContextTarget) =>
  category ?? (section === 'memory' ? 'other-memory' : 'ip')

export const canAddCategory = ({ writable, categories }: MyContextDocument) =>
  writable && categories.filter(({ preset }) => !preset).length < MOST_OWN_CATEGORIES

/** Whether the fields differ from what is stored. */
export const differ = (values: Values, saved: Values) =>
  [...Object.keys(values), ...Object.keys(saved)].some(key => values[key] !== saved[key])

/** What is sent for a category: exactly its fields, trimmed. Throws an error message about the first invalid field. */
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

/** The stored texts, except for fields that the user has edited since `sent`. */
const withLaterEdits = (stored: Values, sent: Values, now: Values): Values =>
  Object.fromEntries(
    Object.entries(stored).map(([key, text]) => [key, now[key] === sent[key] ? text : (now[key] ?? text)]),
  )

export type Tab = 'context' | 'images'

export type EditorState = {
  /** Null until an answer has arrived. */
  document: MyContextDocument | null
  selectedId: string
  values: Values
  saved: Values
  /**
   * The other version of each text that was changed elsewhere while the user had an unsaved one. One of the two stands
   * in `values`.
   */
  others: Values
  tab: Tab
  busy: 'reading' | 'saving' | null
  error: string
  /** The title of a category that is being added. */
  newTitle: string | null
  /** The question that the user must confirm before edits are discarded. */
  question: { text: string; agreed(): void } | null
}

const atFirst: EditorState = {
  document: null,
  selectedId: 'ip',
  values: {},
  saved: {},
  others: {},
  tab: 'context',
  busy: null,
  error: '',
  newTitle: null,
  question: null,
}

export const selectedOf = ({ document, selectedId }: EditorState): Category | undefined =>
  document?.categories.find(({ id }) => id === selectedId)

export const isDirty = ({ values, saved }: EditorState) => differ(values, saved)

type UnsavedEdits = Pick<EditorState, 'selectedId' | 'values' | 'saved' | 'others'>

type Needs = {
  bridge(): Pick<DovrelDesktop, 'readMyContext' | 'saveMyContextCategory' | 'addMyContextCategory'>
  /** Tells the user that a change is stored. */
  stored(): void
  /** The user's unsaved edits of an earlier session: they are put into the newest stored texts. */
  unsaved?: UnsavedEdits
}

export type ContextEditor = ReturnType<typeof createContextEditor>

/** Edits one account's business context, one category at a time. Edits are discarded only with the user's consent. */
export function createContextEditor({ bridge, stored, unsaved }: Needs) {
  const { read, set, subscribe } = createStore({ ...atFirst, ...unsaved })
  let latest = 0

  const select = ({ id, values }: Category) => set({ selectedId: id, values, saved: values, others: {} })

  const ask = (text: string, agreed: () => void) => (isDirty(read()) ? set({ question: { text, agreed } }) : agreed())

  /**
   * Runs one operation and then shows the category that `pick` chooses from its answer; false if it failed or was
   * superseded.
   */
  async function run(
    busy: 'reading' | 'saving',
    operation: () => Promise<MyContextDocument>,
    pick: (document: MyContextDocument) => string | undefined,
    failure: string,
  ): Promise<boolean> {
    const request = ++latest
    // Before the first answer, all edits are later ones: those of the last session.
    const { document: last, saved: before } = read()
    const sent = last ? read().values : before
    set({ busy, error: '' })
    try {
      const document = await operation()
      if (request !== latest) return false
      const id = pick(document)
      const { id: selectedId = read().selectedId, values: saved = {} } =
        document.categories.find(entry => entry.id === id) ?? document.categories[0] ?? {}
      const values = selectedId === read().selectedId ? withLaterEdits(saved, sent, read().values) : saved
      const isOwn = (key: string) => busy === 'saving' && saved[key] === sent[key]?.trim()
      const isNewer = (key: string) => !isOwn(key) && (saved[key] !== before[key] || key in read().others)
      const others = Object.entries(saved).filter(([key, text]) => values[key] !== text && isNewer(key))
      set({ document, selectedId, values, saved, others: Object.fromEntries(others), busy: null })
      return true
    } catch (error) {
      if (request === latest) set({ busy: null, error: cleanBridgeError(error, failure) })
      return false
    }
  }

  function load(id: string) {
    const { document, selectedId } = read()
    const shown = !document && isDirty(read()) ? selectedId : id
    return run(
      'reading',
      () => bridge().readMyContext(),
      () => shown,
      '上下文读取失败，请重试',
    )
  }
  const reload = () => void load(read().selectedId)

  async function write(operation: () => Promise<MyContextDocument>, pick: (document: MyContextDocument) => string) {
    if (read().busy || !read().document?.writable) return false
    const done = await run('saving', operation, pick, '保存失败，请重试')
    if (done) {
      set({ newTitle: null })
      stored()
    }
    return done
  }

  return {
    read,
    subscribe,
    /** Drops the answers of pending requests. */
    close: () => void latest++,

    load,
    refresh: () => (read().document ? ask('刷新会放弃尚未保存的修改，是否继续？', reload) : reload()),
    choose(id: string) {
      const category = read().document?.categories.find(entry => entry.id === id)
      if (read().busy || !category || id === read().selectedId) return
      ask('内容尚未保存，是否放弃修改？', () => select(category))
    },
    edit: (key: string, text: string) => set({ values: { ...read().values, [key]: text } }),
    /** Exchanges a text for its other version, which stays at hand. */
    exchange(key: string) {
      const { values, others } = read()
      const [shown = '', other = ''] = [values[key], others[key]]
      set({ values: { ...values, [key]: other }, others: { ...others, [key]: shown } })
    },
    discard: () => set({ values: read().saved, others: {} }),

    /** The user's own change of tab, which may ask first; a tab that the URL names is opened with `showTab`. */
    chooseTab(tab: Tab) {
      if (tab === 'context') return set({ tab })
      ask('内容尚未保存，是否放弃修改？', () => set({ tab, values: read().saved, others: {} }))
    },
    showTab: (tab: Tab) => set({ tab }),

    /** True if the edits of the selected category are stored now. */
    async save(): Promise<boolean> {
      const category = selectedOf(read())
      if (!category) return false
      let values: Values
      try {
        values = validateContextValues(category, read().values)
      } catch (error) {
        set({ error: cleanBridgeError(error, '内容格式无效') })
        return false
      }
      return write(
        () => bridge().saveMyContextCategory(category.id, values),
        () => category.id,
      )
    },

    startAdding() {
      const { busy, document } = read()
      if (busy || !document || !canAddCategory(document)) return
      ask('内容尚未保存，是否放弃修改并新增分类？', () => set({ newTitle: '', error: '' }))
    },
    nameNew: (newTitle: string) => set({ newTitle }),
    stopAdding: () => read().busy || set({ newTitle: null }),
    async add(): Promise<void> {
      const title = read().newTitle?.trim()
      if (!title) return
      await write(
        async () => {
          // An earlier request may have added it, though its answer was lost. A duplicate could never be deleted.
          const current = await bridge().readMyContext()
          return current.categories.at(-1)?.title === title ? current : bridge().addMyContextCategory(title)
        },
        ({ categories }) => categories.at(-1)?.id ?? '',
      )
    },

    answer(agreed: boolean) {
      const { question } = read()
      set({ question: null })
      if (agreed) question?.agreed()
    },
  }
}
