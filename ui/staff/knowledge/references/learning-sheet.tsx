/*
 * Edits which accounts have their notes learnt automatically, as a list of switches over a draft
 * of the stored record. Switching changes the draft alone; saving sends the whole list with the
 * record's version, then closes the sheet and refreshes the data. The parent owns the query and
 * the save state, so both come in as props. The waiting face at the end stands in until the
 * accounts are loaded, and the reference list uses it as well.
 */
import type { LearningAccount } from '#common/staff/knowledge.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { ConsoleEmptyState } from '#ui/console/shared/lists/record-table.tsx'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { Button, Checkbox, FailedFace, LoadingFace, SideSheetDescription, SideSheetTitle } from '#ui/kit/parts/index.ts'
import { FormFoot, type FormSave } from '../../shared/form-save.tsx'
import { canLearn, type EditedLearning, type useReferenceLearning } from './reference.ts'

type ReferenceLearningSheetProps = {
  learning: ReturnType<typeof useReferenceLearning>
  saving: FormSave
  onClose(): void
}

/**
 * A lost authorization comes first, so an account that is neither authorized nor configured shows
 * just that reason. An empty result means no note.
 */
function noteOf({ authorized, configured }: LearningAccount): string {
  if (!authorized) return '账号授权已失效'
  return configured ? '' : '笔记学习服务尚未配置'
}

/** Selects the accounts whose notes are learnt automatically. */
export function ReferenceLearningSheet({ learning, saving, onClose }: ReferenceLearningSheetProps) {
  const { base, value, dirty, change } = useRecordDraft({
    stored: learning.data,
    // Without a record the draft has no items, so the sheet can render before the accounts arrive.
    draftOf: (record: EditedLearning | null) => ({ items: record?.items ?? [] }),
  })
  const refresh = useConsoleRefresh()
  const { busy } = saving

  // Sets every account's switch by a rule. '全部开启' passes canLearn, so accounts that can't learn
  // end up off; a single switch passes a rule that changes one id and repeats the others' values.
  // An earlier save error is cleared, as the draft has changed.
  function turn(isOn: (account: LearningAccount) => boolean) {
    change(({ items }) => ({ items: items.map(account => ({ ...account, enabled: isOn(account) })) }))
    saving.setError('')
  }
  // The result tells the editor guard whether the save succeeded. On failure the sheet stays open
  // with the draft.
  async function save(): Promise<boolean> {
    if (!base) return false
    const items = value.items.map(({ id, enabled }) => ({ channel_id: id, enabled }))
    // Names the version of the record under the draft, so that the server can tell if it has
    // changed since.
    const body = { items, expected_version: base.version }
    if (!(await saving.run(() => customerRequest('PUT', '/reference-learning', body)))) return false
    onClose()
    void refresh()
    return true
  }
  useGuardedEditor({ dirty, locked: busy, save, discard: onClose })

  return (
    <>
      <header className="paper-head">
        <SideSheetTitle className="paper-title">自动学习账号知识</SideSheetTitle>
        <SideSheetDescription>
          开启后，AI 会自动学习小红书笔记生成参考知识，生成内容可手动修改。已存在的参考知识不会重复学习。
        </SideSheetDescription>
      </header>
      <div className="sheet-body">
        {!base && <AccountsWaiting waiting="正在加载…" read={learning} />}
        {base && value.items.length === 0 && <ConsoleEmptyState text="暂无小红书账号" />}
        {value.items.length > 0 && (
          <>
            <div className="beside">
              <Button variant="outline" size="sm" disabled={busy} onClick={() => turn(() => false)}>
                全部关闭
              </Button>
              <Button variant="outline" size="sm" disabled={busy} onClick={() => turn(canLearn)}>
                全部开启
              </Button>
            </div>
            <ul className="learning-accounts">
              {value.items.map(account => {
                const { id, name, enabled } = account
                // An account that is on can be turned off even when it can't learn any more, but
                // it can't be turned on again then.
                const note = noteOf(account)
                return (
                  <li key={id} className="beside">
                    <span className="words">
                      <span>{name}</span>
                      {note && <span className="small quiet">{note}</span>}
                    </span>
                    <Checkbox
                      className="push"
                      role="switch"
                      aria-label={`自动学习${name}`}
                      label=""
                      checked={enabled}
                      disabled={busy || (!enabled && !canLearn(account))}
                      onChange={next => turn(each => (each.id === id ? next : each.enabled))}
                    />
                  </li>
                )
              })}
            </ul>
          </>
        )}
      </div>
      <FormFoot saving={saving} disabled={!base} onCancel={onClose} onConfirm={() => void save()} />
    </>
  )
}

type AccountsWaitingProps = {
  waiting: string
  /**
   * The part of a query that is needed here. During a retry isFetching is true, so the loading
   * face replaces the old error.
   */
  read: { error: Error | null; isFetching: boolean; refetch(): unknown }
}

/** Shown while the accounts are loading, or when that failed. */
export const AccountsWaiting = ({ waiting, read: { error, isFetching, refetch } }: AccountsWaitingProps) =>
  error && !isFetching ? (
    <FailedFace title="暂时无法读取账号" text={error.message} onRetry={() => void refetch()} />
  ) : (
    <LoadingFace label={waiting} />
  )
