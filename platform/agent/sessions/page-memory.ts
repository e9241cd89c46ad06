import { isRecord, type PlainRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import { parseRecord, storedFile, tellStoredDamage } from '#platform/node/stored-file.ts'

const LONGEST = 1_000_000

/**
 * What the page can't keep itself, since its address changes with every start: what was left unsent in each
 * conversation, and its own state.
 */
export async function createPageMemory(path: string) {
  const file = storedFile(path, {
    name: '对话里没发出的内容',
    parse: parseRecord,
    copy: 'previous',
    anew: '需要重新输入',
  })
  // No conversation waits for it. What can't be read isn't written over, so this run keeps its words in memory.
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

  /** Settles when the present state is on the disk; what changes during a write goes with the next. */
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
      if (draft) drafts.set(id, draft.slice(0, LONGEST))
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
