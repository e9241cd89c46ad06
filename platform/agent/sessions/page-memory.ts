import { readDraft, writeDraft } from '#common/agent/draft.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import { parseRecord, storedFile, tellStoredDamage } from '#platform/node/stored-file.ts'

const LONGEST = 1_000_000

/** Shortens a draft's text only: the rest of a cut record would be shown as text. */
function shortened(draft: string): string {
  if (draft.length <= LONGEST) return draft
  const content = readDraft(draft)
  return writeDraft({ ...content, text: content.text.slice(0, LONGEST) })
}

/**
 * Stores for the page what it can't keep in browser storage, since its URL changes with every start: the unsent
 * drafts of the conversations and its own state.
 */
export async function createPageMemory(path: string) {
  const file = storedFile(path, {
    name: '对话里没发出的内容',
    parse: parseRecord,
    copy: 'previous',
    anew: '需要重新输入',
  })
  // Conversations work without this file. If it can't be read, it isn't overwritten: drafts then stay in memory only.
  let isReadable = true
  const stored = await file.read().catch(error => {
    isReadable = false
    tellStoredDamage(messageOf(error))
  })
  const read: PlainRecord = stored ?? {}
  const drafts = new Map(
    Object.entries(isRecord(read.drafts) ? read.drafts : {}).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  )
  let state: PlainRecord = isRecord(read.state) ? read.state : {}
  let saving: Promise<void> | null = null
  let saved = ''

  /** Resolves when the current state is on the disk. Changes during a write go with the next one. */
  async function save(): Promise<void> {
    while (isReadable) {
      const text = JSON.stringify({ state, drafts: Object.fromEntries(drafts) })
      if (text === saved) return
      saving ??= file
        .write(text)
        .then(() => {
          saved = text
        })
        .finally(() => {
          saving = null
        })
      await saving
    }
  }

  return {
    draft: (id: string) => drafts.get(id) ?? '',
    async setDraft(id: string, draft: string) {
      if (draft) drafts.set(id, shortened(draft))
      else drafts.delete(id)
      await save()
    },
    get state() {
      return state
    },
    async setState(next: PlainRecord) {
      state = { ...state, ...next }
      await save()
    },
  }
}
