import { useBlocker } from '@tanstack/react-router'
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { AFTER_ALL_SAVES, registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'

type EditorRegistration = {
  /** There are unsaved changes, or a write has an unclear outcome. */
  dirty: boolean
  /** Can be neither saved nor discarded right now; a text tells the user why. */
  locked?: boolean | string
  /**
   * True only if the content is stored; otherwise the editor itself shows the reason. Null if it has also led to what is
   * missing: the user stays there.
   */
  save(): Promise<boolean | null>
  discard(): void
}

/**
 * The stack of editors with unsaved changes. There is usually one, but a form can open a second editor on top, and must
 * stay guarded after that one has closed.
 */
export function createOpenEditors() {
  const flags = createStore<{ dirty: boolean; locked: boolean | string }>({ dirty: false, locked: false })
  /** From the newest to the oldest. */
  let editors: readonly EditorRegistration[] = []
  function set(next: readonly EditorRegistration[]) {
    editors = next
    flags.set({
      dirty: next.some(({ dirty }) => dirty),
      locked: next.find(({ locked }) => locked)?.locked ?? false,
    })
  }
  const unsaved = () => editors.filter(({ dirty }) => dirty)

  return {
    flags,
    /** Returns a function that removes only this registration. */
    register(editor: EditorRegistration): () => void {
      set([editor, ...editors])
      return () => set(editors.filter(each => each !== editor))
    },
    /** Saves the upper editor first, because the form below may contain its result. */
    async save(): Promise<boolean | null> {
      for (const editor of unsaved()) {
        const saved = await editor.save()
        if (!saved) return saved
      }
      return true
    },
    discard() {
      for (const editor of unsaved()) editor.discard()
    },
    /** Unregisters all editors, until they register again. */
    release: () => set([]),
  }
}

type Guard = {
  /** Returns a function that removes only this registration. */
  register(editor: EditorRegistration): () => void
  /** Runs `action` at once, or after the user has saved or discarded unsaved changes. */
  navigate(action: () => void): void
}

const EditorGuardContext = createContext<Guard | null>(null)

export function useEditorGuard(): Guard {
  const guard = useContext(EditorGuardContext)
  if (!guard) throw new Error('客服编辑必须位于工作台内')
  return guard
}

/** Registers an editor while it has unsaved changes. Its callbacks may change with every render. */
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

/** Wraps the console and asks before unsaved changes are lost. */
export function EditorGuardProvider({ children }: { children: ReactNode }) {
  const [editors] = useState(createOpenEditors)
  const { dirty, locked } = useStore(editors.flags)
  const [action, setAction] = useState<{ run(): void } | null>(null)
  const [saving, setSaving] = useState(false)
  /**
   * Users press Enter by habit, so the focus is on the button that loses nothing. With `autoFocus` an open dialog below
   * would take the focus back.
   */
  const saveButton = useRef<HTMLButtonElement>(null)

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
  // An update ends the program without asking the window. The user must decide about unsaved edits, so they block it.
  useEffect(() => {
    if (dirty) return registerBeforeUpdateSave(() => Promise.reject(new Error('有尚未保存的修改')), AFTER_ALL_SAVES)
  }, [dirty])

  const held = saving || locked !== false
  function stay() {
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
    else if (saved === null) stay()
  }
  function discard() {
    if (held) return
    editors.discard()
    goOn()
  }

  // The question is obsolete once a running save has ended or the editor was unmounted.
  const isFree = !dirty && !saving && (action !== null || leaving.status === 'blocked')
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the question becomes obsolete
  useEffect(() => {
    if (isFree) goOn()
  }, [isFree])

  return (
    <EditorGuardContext value={guard}>
      {children}
      <Dialog open={action !== null || leaving.status === 'blocked'} onOpenChange={open => !open && !saving && stay()}>
        <DialogContent
          closeLabel="关闭"
          closeDisabled={saving}
          onOpenAutoFocus={event => {
            if (held) return
            event.preventDefault()
            saveButton.current?.focus()
          }}
        >
          <DialogTitle>有未保存的更改</DialogTitle>
          <DialogDescription>继续操作将丢失未保存内容，是否先保存？</DialogDescription>
          <DialogFooter>
            {typeof locked === 'string' && (
              <p className="note small" role="status">
                {locked}
              </p>
            )}
            <Button variant="outline" disabled={held} onClick={discard}>
              不保存，继续
            </Button>
            <Button ref={saveButton} disabled={held} onClick={saveFirst}>
              {saving ? '保存中...' : '保存后，继续'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </EditorGuardContext>
  )
}
