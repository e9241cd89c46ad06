import { useState } from 'react'
import type { PlainRecord } from '#common/checks.ts'
import type { GroupKind, Material, MaterialKind, MaterialScope } from '#common/console/materials.ts'
import { mergeChanges } from '#common/merge-changes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useEditorGuard, useGuardedEditor } from '../shared/editors/editor-guard.tsx'
import { useRecordDraft } from '../shared/editors/use-record-draft.ts'
import type { useRecordWrites } from '../shared/requests/use-record-writes.ts'
import { isFieldKey } from './materials.ts'
import { areComplete, type DraftMessage, messagesOf, newMessage, withoutKeys } from './messages.ts'

/** The item that is being edited; every opening mounts a new form. */
export type Editing = { kind: MaterialKind | GroupKind; row: Material | null; opening: number }

export type MaterialEditorProps = {
  editing: Editing
  /** The page from which the editor was opened. */
  page: MaterialKind
  scope: MaterialScope
  groupId: string
  groups: readonly Material[]
  writes: ReturnType<typeof useRecordWrites>
  /** False while its dialog fades out. */
  open: boolean
  onSaved(record: { id: string }): void
  onClose(): void
}

type Draft = { name: string; data: PlainRecord; messages: DraftMessage[] }

const newData = (kind: Editing['kind'], scope: MaterialScope, group_id: string): PlainRecord => {
  if (kind === 'field') return { key: '', type: '', description: '', options: [] }
  if (kind === 'tag') return { color: 'blue', group_id }
  return kind === 'quick_reply' ? { scope, group_id } : {}
}

/** The draft of a material, with everything that saving and closing takes. */
export function useMaterialEditor(props: MaterialEditorProps) {
  const { editing, scope, groupId, writes, open, onSaved, onClose } = props
  const { kind, row } = editing
  const { navigate } = useEditorGuard()
  const [first] = useState(newMessage)
  const [working, setWorking] = useState<readonly string[]>([])
  const isReply = kind === 'quick_reply'
  const draft = useRecordDraft<Material, Draft>({
    // An upload belongs to one message of the draft, which a newer record may no longer contain.
    stored: working.length > 0 ? undefined : row,
    draftOf: base => ({
      name: base?.name ?? '',
      data: base ? base.data : newData(kind, scope, groupId),
      messages: !isReply ? [] : base ? messagesOf(base.data) : [first],
    }),
    contentOf: ({ name, data, messages }) => [name, data, withoutKeys(messages)],
    open,
    ...(isReply && { merge: (...drafts) => mergeChanges(...drafts, { parts: ['data'] }) }),
  })
  const { name, data, messages } = draft.value
  const { busy, unclear } = writes
  const isWaiting = messages.some(({ key }) => working.includes(key))

  const isReady =
    name.trim() !== '' &&
    (!isReply || areComplete(messages)) &&
    (kind !== 'field' || (Boolean(data.type) && (row ? Boolean(data.key) : isFieldKey(String(data.key)))))

  function bodyData(): PlainRecord {
    if (kind === 'quick_group') return { scope }
    if (kind === 'tag_group') return {}
    return isReply ? { ...data, scope, messages: withoutKeys(messages) } : data
  }
  async function save(): Promise<boolean> {
    if (!open) return false
    if (isWaiting || (!isReady && !unclear)) {
      // Reached only by saving from the question about unsaved changes: the form's own button is disabled.
      toast.info(isWaiting ? '请先保存或取消所选图片' : '还有内容没有填写完整')
      return false
    }
    const existing = draft.base ?? undefined
    const base = isReply && existing ? { name: existing.name, data: existing.data } : undefined
    const stored = await writes.save({ kind, name: name.trim(), data: bodyData(), existing, base })
    if (stored) onSaved(stored)
    return stored !== null
  }
  useGuardedEditor({
    dirty: open && (draft.dirty || unclear || busy || isWaiting),
    locked: open && busy,
    save,
    discard: onClose,
  })

  return {
    name,
    data,
    messages,
    locked: busy || unclear,
    busy,
    unclear,
    /** A picture is chosen but not uploaded. */
    isWaiting,
    canSave: isReady && !isWaiting,
    save,
    cancel() {
      if (!busy && !unclear) navigate(onClose)
    },
    rename: (next: string) => draft.change({ name: next }),
    change: (part: PlainRecord) => draft.change(current => ({ data: { ...current.data, ...part } })),
    changeMessages: (next: (messages: DraftMessage[]) => DraftMessage[]) =>
      draft.change(current => ({ messages: next(current.messages) })),
    /** A save must wait for this message, such as for its upload. */
    report: (key: string, works: boolean) =>
      setWorking(keys =>
        works === keys.includes(key) ? keys : works ? [...keys, key] : keys.filter(one => one !== key),
      ),
  }
}
export type MaterialEditor = ReturnType<typeof useMaterialEditor>
