import { createStore } from '#ui/kit/store.ts'

export type EditorRegistration = {
  /** Holds what isn't saved, or a write whose outcome is open. */
  dirty: boolean
  /** Can neither save nor discard right now. */
  locked?: boolean
  /** True only when the content is safely stored; the editor itself shows why it isn't. */
  save(): Promise<boolean>
  discard(): void
}

/**
 * The editors that hold something. Mostly that is one; a form with a second editor on top makes two, and whatever
 * becomes of the upper one, the form below stays guarded.
 */
export function createOpenEditors() {
  const flags = createStore({ dirty: false, locked: false })
  /** The newest first. */
  let editors: readonly EditorRegistration[] = []
  function set(next: readonly EditorRegistration[]) {
    editors = next
    flags.set({ dirty: next.some(({ dirty }) => dirty), locked: next.some(({ locked }) => locked === true) })
  }
  const unsaved = () => editors.filter(({ dirty }) => dirty)

  return {
    flags,
    /** The way back takes only this registration out. */
    register(editor: EditorRegistration): () => void {
      set([editor, ...editors])
      return () => set(editors.filter(each => each !== editor))
    },
    /** The upper editor first: the form below may be saved on top of what that changes. */
    async save(): Promise<boolean> {
      for (const editor of unsaved()) if (!(await editor.save())) return false
      return true
    },
    discard() {
      for (const editor of unsaved()) editor.discard()
    },
    /** Asks for none of them any more, until they register again. */
    release: () => set([]),
  }
}
