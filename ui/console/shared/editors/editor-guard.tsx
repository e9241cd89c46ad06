import { useBlocker } from '@tanstack/react-router'
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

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

type Guard = {
  /** The way back takes only this registration out. */
  register(editor: EditorRegistration): () => void
  /** Changes the page, section or enterprise, now or after the user's choice. */
  navigate(action: () => void): void
}

const EditorGuardContext = createContext<Guard | null>(null)

export function useEditorGuard(): Guard {
  const guard = useContext(EditorGuardContext)
  if (!guard) throw new Error('客服编辑必须位于工作台内')
  return guard
}

/** Reports an editor while it holds something. Its functions may change at every draw without registering anew. */
export function useGuardedEditor(editor: EditorRegistration): void {
  const { register } = useEditorGuard()
  const latest = useLatest(editor)
  const { dirty, locked = false } = editor
  useEffect(() => {
    if (!dirty && !locked) return
    return register({
      dirty,
      locked,
      save: () => latest.current.save(),
      discard: () => latest.current.discard(),
    })
  }, [dirty, locked, register])
}

/** Stands around the whole console: nobody leaves unsaved work without being asked. */
export function EditorGuardProvider({ children }: { children: ReactNode }) {
  const [editors] = useState(createOpenEditors)
  const { dirty, locked } = useStore(editors.flags)
  const [action, setAction] = useState<{ run(): void } | null>(null)
  const [saving, setSaving] = useState(false)

  const guard = useMemo<Guard>(
    () => ({
      register: editors.register,
      navigate(run) {
        if (editors.flags.read().dirty) setAction({ run })
        else run()
      },
    }),
    [editors],
  )
  const isDirty = useCallback(() => editors.flags.read().dirty, [editors])
  const leaving = useBlocker({
    shouldBlockFn: isDirty,
    enableBeforeUnload: isDirty,
    disabled: !dirty,
    withResolver: true,
  })
  // An update ends the program without asking the window; what to do with these edits is the user's to say.
  useEffect(() => {
    if (dirty) return registerBeforeUpdateSave(() => Promise.reject(new Error('有尚未保存的修改')))
  }, [dirty])

  const held = saving || locked
  function stay() {
    if (saving) return
    setAction(null)
    leaving.reset?.()
  }
  function goOn() {
    editors.release()
    setAction(null)
    if (leaving.status === 'blocked') leaving.proceed()
    else action?.run()
  }
  async function saveFirst() {
    if (held) return
    setSaving(true)
    const saved = await editors.save().catch(() => false)
    setSaving(false)
    if (saved) goOn()
  }
  function discard() {
    if (held) return
    editors.discard()
    goOn()
  }

  // A save that was under way has ended, or the editor has gone: nothing is left to ask about.
  const isFree = !dirty && !saving && (action !== null || leaving.status === 'blocked')
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each way that has become free
  useEffect(() => {
    if (isFree) goOn()
  }, [isFree])

  return (
    <EditorGuardContext value={guard}>
      {children}
      <Dialog open={action !== null || leaving.status === 'blocked'} onOpenChange={open => !open && stay()}>
        <DialogContent closeLabel="关闭" closeDisabled={saving}>
          <DialogTitle>有未保存的更改</DialogTitle>
          <DialogDescription>继续操作将丢失未保存内容，是否先保存？</DialogDescription>
          <DialogFooter>
            <Button variant="outline" disabled={held} onClick={discard}>
              不保存，继续
            </Button>
            {/* The Enter that follows by habit must not throw anything away. */}
            <Button autoFocus disabled={held} onClick={saveFirst}>
              {saving ? '保存中...' : '保存后，继续'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </EditorGuardContext>
  )
}
