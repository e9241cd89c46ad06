/*
 * Edits a reference, which describes one or more note cards of an account, or creates a new one.
 * The fields work on a draft, and a save checks it, writes it and, on success, closes the editor
 * and refreshes the data. The card field takes its options from the chosen account, so choosing
 * another account empties the card selection. The parent supplies the save state and the accounts,
 * which must be loaded before the editor is mounted.
 */
import type { LearningAccount } from '#common/staff/knowledge.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { useIdempotentRecordSave } from '#ui/console/shared/requests/use-record-writes.ts'
import { ChecklistPicker, Field, Input, NativeSelect, SideSheetTitle, Textarea } from '#ui/kit/parts/index.ts'
import { FormFoot, type FormSave } from '../../shared/form-save.tsx'
import { isWholeReference, type ReferenceDraft, type ReferenceKnowledge, referenceDraftOf } from './reference.ts'

type ReferenceEditorProps = {
  /** Null creates a new reference. */
  record: ReferenceKnowledge | null
  /**
   * Accounts without authorization are left out of the select, except the one now chosen in the
   * draft; without it the select couldn't show a stored choice.
   */
  accounts: readonly LearningAccount[]
  saving: FormSave
  onClose(): void
}

/** Edits the description of one or several notes. */
export function ReferenceEditor({ record, accounts, saving, onClose }: ReferenceEditorProps) {
  const draft = useRecordDraft<ReferenceKnowledge, ReferenceDraft>({ stored: record, draftOf: referenceDraftOf })
  const { base, value } = draft
  const saveOnce = useIdempotentRecordSave()
  const refresh = useConsoleRefresh()
  const { busy } = saving

  // Changes some fields and clears the last save error, which no longer fits the draft. A new
  // channel_id is passed together with empty card_ids, because the cards belong to an account.
  function change(part: Partial<typeof value>) {
    draft.change(part)
    saving.setError('')
  }
  // Returns true once the reference is stored. The foot's button and the editor guard both use it.
  async function save(): Promise<boolean> {
    // Stops a second save from starting while one runs.
    if (busy) return false
    if (!isWholeReference(value)) {
      saving.setError('请填写知识名称、账号、笔记卡片和知识描述')
      return false
    }
    // The name is passed to saveOnce apart from the rest of the draft, which becomes the record's
    // data.
    const { name, ...content } = value
    const data = { content_type: 'note_card', ...content }
    // With no base this creates a reference; with one it updates that record.
    const write = () => saveOnce('reference', name, data, base ?? undefined)
    if (!(await saving.run(write, value, base))) return false
    onClose()
    void refresh()
    return true
  }
  useGuardedEditor({ dirty: draft.dirty, locked: busy, save, discard: onClose })

  return (
    <>
      <SideSheetTitle className="paper-title">{base ? '编辑参考知识' : '添加参考知识'}</SideSheetTitle>
      <fieldset className="stack sheet-body" disabled={busy}>
        <Field label="知识名称" hint="仅内部查看和搜索时使用">
          <Input
            placeholder="请输入知识名称"
            maxLength={160}
            value={value.name}
            onChange={event => change({ name: event.target.value })}
          />
        </Field>
        <Field label="素材类型">
          <NativeSelect disabled value="note_card">
            <option value="note_card">小红书笔记卡</option>
          </NativeSelect>
        </Field>
        <div className="field">
          <span>内容</span>
          <NativeSelect
            aria-label="参考知识账号"
            value={value.channel_id}
            onChange={event => change({ channel_id: event.target.value, card_ids: [] })}
          >
            <option value="">请选择账号</option>
            {accounts
              .filter(({ id, authorized }) => authorized || id === value.channel_id)
              .map(({ id, name, authorized }) => (
                <option key={id} value={id}>
                  {authorized ? name : `${name}（授权失效）`}
                </option>
              ))}
          </NativeSelect>
          <NoteCardField
            channelId={value.channel_id}
            value={value.card_ids}
            known={base?.data.cards}
            disabled={busy}
            onChange={card_ids => change({ card_ids })}
          />
        </div>
        <Field label="知识描述" hint="如果用户发送了对应知识内容，AI回复时会参考知识描述">
          <Textarea
            rows={8}
            maxLength={20_000}
            placeholder="请输入知识描述，AI回复时会参考"
            value={value.description}
            onChange={event => change({ description: event.target.value })}
          />
        </Field>
      </fieldset>
      <FormFoot saving={saving} onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}

const MOST_CARDS = 20

type NoteCardFieldProps = {
  channelId: string
  value: readonly string[]
  /** The selected cards with their names from the stored reference. */
  known: ReferenceKnowledge['data']['cards']
  disabled: boolean
  onChange(ids: string[]): void
}

/** Selects an account's note cards. */
function NoteCardField({ channelId, value, known = [], disabled, onChange }: NoteCardFieldProps) {
  const catalog = useCardCatalog({
    path: '/task-note-catalog',
    group: 'task-note-catalog',
    type: 'note_card',
    oneType: true,
    channelId,
  })
  const { data } = catalog
  // A missing `configured` counts as configured, since just an exact false drops the items. While
  // nothing is loaded the list is empty.
  const cards = (data?.configured !== false && data?.items) || []
  // The catalog's notice is left out when no account is chosen, as there are no cards to wait for
  // then; otherwise it shows until a configured catalog has arrived.
  const isThere = !channelId || (data && data.configured !== false)
  const nameOf = (id: string) => [...cards, ...known].find(card => card.id === id)?.name ?? '笔记卡片（请核对授权）'
  // Selected cards that no longer exist on the account stay in the list, so that they can be deselected.
  const ended = value.filter(id => !cards.some(card => card.id === id)).map(id => ({ id, name: nameOf(id) }))
  // The key mounts a new picker for another account, so the old one's internal state doesn't carry
  // over. With catalog cards a and b and the value a, x, `ended` holds x and the options are a, b,
  // x. Once x is deselected it leaves the options as well.
  return (
    <>
      <ChecklistPicker
        key={channelId}
        label="请选择笔记卡片"
        placeholder="请选择笔记卡片"
        summary={`已选择 ${value.length} 条笔记卡片`}
        searchLabel="搜索笔记卡片"
        searchHint="搜索..."
        empty="没有找到选项"
        notice={
          !isThere && (
            <CardCatalogNotice catalog={catalog} loading="正在读取笔记卡片…" unconfigured="该账号的卡片服务尚未配置" />
          )
        }
        options={[...cards, ...ended]}
        most={MOST_CARDS}
        value={value}
        disabled={disabled}
        onChange={onChange}
      />
      {value.length > 0 && (
        <ul className="chosen-cards">
          {value.map(id => (
            <li key={id} className="small quiet">
              {nameOf(id)}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
