import { createStore } from '#ui/kit/store.ts'

const PAUSE_MS = 1000

type NamingNeeds = {
  /** The project's name as it is stored. */
  name(): string
  /** Resolves with whether the project has got the name. */
  rename(name: string): Promise<boolean>
}

/** The text in a project's name field. It is saved after a pause in typing, and when the field is left. */
export function createNaming({ name, rename }: NamingNeeds) {
  /** Null while the field shows the stored name. */
  const store = createStore<{ typed: string | null }>({ typed: null })
  let isLeft = true
  let sent: { name: string } | null = null
  let resting: ReturnType<typeof setTimeout> | undefined

  async function save() {
    clearTimeout(resting)
    const wanted = store.read().typed?.trim()
    if (wanted && wanted !== (sent?.name ?? name())) {
      const mine = { name: wanted }
      sent = mine
      const isRenamed = await rename(wanted)
      if (sent !== mine) return
      sent = null
      // The text stays in the field, for another try.
      if (!isRenamed) return
    }
    // An answer never changes the text under the caret.
    if (isLeft && !sent) store.set({ typed: null })
  }

  return {
    store,
    type(typed: string) {
      isLeft = false
      store.set({ typed })
      clearTimeout(resting)
      resting = setTimeout(save, PAUSE_MS)
    },
    leave() {
      isLeft = true
      void save()
    },
  }
}
