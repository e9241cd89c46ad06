import { useBlocker } from '@tanstack/react-router'
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { registerBeforeUpdateSave } from '#ui/kit/session/before-update-saves.ts'

export type EditorRegistration = {
  /** Holds what isn't saved, or a write whose outcome is open. */
  dirty: boolean
  /** Can neither save nor discard right now. */
  locked?: boolean
  /** True only when the content is safely stored; the editor itself shows why it isn't. */
  save(): Promise<boolean>
  discard(): void
}

type Guard = {
  /** The last editor to register counts; the way back takes only its own registration out. */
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
  const latest = useRef(editor)
  latest.current = editor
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
  const current = useRef<EditorRegistration | null>(null)
  const [flags, setFlags] = useState({ dirty: false, locked: false })
  const [action, setAction] = useState<{ run(): void } | null>(null)
  const [saving, setSaving] = useState(false)

  const guard = useMemo<Guard>(
    () => ({
      register(editor) {
        current.current = editor
        setFlags({ dirty: editor.dirty, locked: editor.locked === true })
        return () => {
          if (current.current !== editor) return
          current.current = null
          setFlags({ dirty: false, locked: false })
        }
      },
      navigate(run) {
        if (current.current?.dirty) setAction({ run })
        else run()
      },
    }),
    [],
  )
  const isDirty = useCallback(() => current.current?.dirty === true, [])
  const leaving = useBlocker({
    shouldBlockFn: isDirty,
    enableBeforeUnload: isDirty,
    disabled: !flags.dirty,
    withResolver: true,
  })
  // An update ends the program without asking the window; what to do with these edits is the user's to say.
  useEffect(() => {
    if (flags.dirty) return registerBeforeUpdateSave(() => Promise.reject(new Error('有尚未保存的修改')))
  }, [flags.dirty])

  function stay() {
    if (saving) return
    setAction(null)
    leaving.reset?.()
  }
  function goOn() {
    if (current.current) current.current = { ...current.current, dirty: false }
    setFlags(({ locked }) => ({ dirty: false, locked }))
    setAction(null)
    if (leaving.status === 'blocked') leaving.proceed()
    else action?.run()
  }
  async function saveFirst() {
    const editor = current.current
    if (!editor || saving || editor.locked) return
    setSaving(true)
    const saved = await editor.save().catch(() => false)
    setSaving(false)
    if (saved) goOn()
  }
  function discard() {
    if (current.current?.locked) return
    current.current?.discard()
    goOn()
  }

  const held = saving || flags.locked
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
            <Button disabled={held} onClick={saveFirst}>
              {saving ? '保存中...' : '保存后，继续'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </EditorGuardContext>
  )
}
