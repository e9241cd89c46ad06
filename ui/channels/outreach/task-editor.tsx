/*
 * Holds the form of one mass task until it is sent or left. Edits go into a single form state; a
 * change of the audience also drops the estimate, because its numbers belong to the audience that
 * was counted. Saving runs in a fixed order: local rules, tags read again, a new count, the
 * question to the user, then the write. Counting and saving share `writes`, whose busy and unclear
 * states lock the fields. While the outcome of a save is unclear, the same button asks about the
 * earlier request, and the checks are skipped.
 */
import { ArrowLeft, Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  type MassAudience,
  massLimits,
  type OutreachEstimate,
  type OutreachResources,
} from '#common/channels/outreach.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { useEditorGuard, useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '#ui/console/shared/editors/unsaved-texts.ts'
import { UnsavedFile, unsavedFile } from '#ui/console/shared/files/unsaved-file.tsx'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ConfirmDialog,
  catchFocus,
  Field,
  Input,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  PageHead,
  ScrollTabs,
  Textarea,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { AudienceFields } from './audience-fields.tsx'
import { OutreachMediaUploader } from './outreach-media-uploader.tsx'
import { accountTrouble, hasTags, recipientsOf, tagTrouble, taskTrouble } from './rules.ts'
import { sentAudience, type TaskForm, taskDataOf } from './task-form.ts'
import { useQuestion } from './use-question.ts'

type TaskEditorProps = {
  /**
   * Read into the state on the first render only, and afterwards the yardstick for unsaved
   * changes. Showing another task needs a new mount.
   */
  start: TaskForm
  /** A copy counts as unsaved from the start. */
  isCopy: boolean
  /**
   * The chosen accounts are checked against this list both before counting and before saving.
   */
  accounts: readonly { id: string; name: string }[]
  resources: OutreachResources
  /** Reads accounts and tags again; rejects if that fails. */
  onReadResources(): Promise<OutreachResources | undefined>
  /**
   * Shared by the count and the save. Its `busy` covers both, which is why the editor keeps a flag
   * of its own for counting.
   */
  writes: ReturnType<typeof useRecordWrites>
  onClose(): void
}

/**
 * The first entry of each pair matches the `data-tab` of a section below, so both must change
 * together.
 */
const tabs = [
  ['basic', '基本设置'],
  ['users', '筛选用户'],
  ['content', '发送内容'],
] as const

export function TaskEditor(props: TaskEditorProps) {
  const { start, isCopy, accounts, resources, onReadResources, writes, onClose } = props
  const { navigate } = useEditorGuard()
  const [form, setForm] = useState(start)
  // Null as long as the present audience has no count. The rules then skip the test for zero
  // recipients, and the question names no counted number.
  const [estimate, setEstimate] = useState<OutreachEstimate | null>(null)
  // Tells a count from a save, so that the save button doesn't claim to be saving while people are
  // counted.
  const [counting, setCounting] = useState(false)
  const counter = useRef<HTMLButtonElement>(null)
  /** Files are waiting or uploading. */
  const [uploading, setUploading] = useState(false)
  const { name, audience, text, media } = form
  const { busy, unclear } = writes
  const sending = useQuestion()
  const shown = useShown()
  const saving = busy && !counting
  const locked = busy || unclear
  // Merges into the latest state instead of the rendered one, so two changes in a row to different
  // fields both survive.
  const change = (part: Partial<TaskForm>) => setForm(current => ({ ...current, ...part }))
  // The old estimate must go together with the old audience: otherwise a count of 0 would keep
  // blocking the save after the conditions were widened.
  function changeAudience(part: Partial<MassAudience>) {
    setEstimate(null)
    change({ audience: { ...audience, ...part } })
  }

  /** A colleague may have deleted a tag since the form was opened, so the tags are read again. */
  async function currentTagTrouble(): Promise<string> {
    // Without tag conditions there is nothing to compare, and with an unclear save the earlier
    // request is being looked up, so neither case costs a reading.
    if (unclear || !hasTags(audience)) return ''
    // A failed reading and one that brings nothing both end as undefined, and both stop the
    // sending: an unchecked tag is treated like a bad one.
    const fresh = await onReadResources().catch(() => undefined)
    return fresh ? tagTrouble(audience, fresh) : '标签暂时无法核对，任务没有发送，请稍后重试'
  }
  // Uses the cleaned conditions, the same that `taskDataOf` puts into the task, so the number fits
  // what will be sent.
  const estimateNow = () => customerRequest('POST', '/outreach/estimate', sentAudience(audience))
  /** Counts again what was counted, as the question before sending names that number. */
  async function recount(): Promise<OutreachEstimate | null> {
    // Without an earlier estimate no request is made and the result stays null. A failed recount
    // gives null as well, which doesn't stop the save; the question then falls back to the number
    // of chosen customers or to "所有符合条件的顾客".
    const counted = estimate && (await estimateNow().catch(() => null))
    setEstimate(counted)
    return counted
  }
  // Serves the save button and the editor guard. True means that the task was stored; false covers
  // a refusal, a cancelled question and a failed write alike.
  async function save(): Promise<boolean> {
    if (uploading) return false
    // Taken before the first wait, so the data that was checked is the data that is written.
    const data = taskDataOf(form)
    // Run twice: with null before any request, then with the new count, where a `sendable_count`
    // of 0 is refused. For an unclear save it finds no trouble, as the earlier request may already
    // have gone through.
    const troubleWith = (counted: OutreachEstimate | null) =>
      unclear ? '' : taskTrouble(name, data, { accounts, estimate: counted })
    // An incomplete form is refused here without a request. An empty text falls through each `||`
    // to the next check, so the recount happens only if the tags are in order.
    const trouble =
      troubleWith(null) || (await writes.alone(async () => (await currentTagTrouble()) || troubleWith(await recount())))
    // After the waiting the editor may be gone, and then neither a message nor the question should
    // appear. A null result ends the save without a message of its own.
    if (trouble === null || !shown.current) return false
    if (trouble) toast.error(trouble)
    if (trouble) return false
    // The query sends the task if the first request never arrived.
    if (!(await sending.ask())) return false
    // Null means not stored: the editor stays open with the form intact.
    const stored = await writes.save({ kind: 'mass_send', name: name.trim(), data })
    if (stored) onClose()
    return stored !== null
  }
  // Asks for a valid account but not for a name or content, as these don't affect how many people
  // are counted.
  async function count() {
    const trouble = accountTrouble(audience.channel_ids, accounts)
    if (trouble) return toast.error(trouble)
    setCounting(true)
    // On failure the earlier estimate stays in place and a toast tells why. `toastFailure` also
    // handles the rejection, so the line that ends the counting is reached.
    await writes.alone(() => estimateNow().then(setEstimate, toastFailure))
    setCounting(false)
    // The fieldset around the button is disabled while `writes` is busy, and a disabled button can
    // lose the keyboard focus.
    catchFocus(counter.current)
  }
  // Compared by content, not by identity: typing a letter and deleting it again leaves the form
  // unchanged.
  useUnsavedTexts(!deepEqual(form, start), form, start)
  // An unclear save counts as unsaved even if the form equals its start, because leaving would
  // give up the chance to ask about the request. The guard is handed the same `save` as the
  // button, so leaving through it passes the same checks and the same question.
  useGuardedEditor({
    dirty: isCopy || unclear || uploading || !deepEqual(form, start),
    locked: busy || (uploading && unsavedFile.media),
    save,
    discard: onClose,
  })
  // Goes through the guard instead of calling `onClose` directly, so that unsaved changes are
  // taken into account.
  const back = () => !locked && !uploading && navigate(onClose)

  return (
    <section className="mass-task" aria-label="新建任务">
      <PageHead
        title="新建任务"
        lead={
          <Button variant="ghost" disabled={locked || uploading} onClick={back}>
            <ArrowLeft className="icon" />
            企微群发任务
          </Button>
        }
        actions={
          <>
            {uploading && <UnsavedFile kind="media" />}
            <Button busy={saving} disabled={uploading || counting} onClick={() => void save()}>
              {saving ? '保存中...' : unclear ? '查询原保存请求' : '保存'}
            </Button>
          </>
        }
      />
      {unclear && (
        <p className="trouble" role="status">
          保存结果待确认，请保留原请求查询。
        </p>
      )}
      <div className="task-scroll">
        <ScrollTabs label="任务的部分" tabs={tabs}>
          <fieldset className="stack parts" disabled={locked}>
            <section className="stack" data-tab="basic" aria-label="基本设置">
              <h2>基本设置</h2>
              <Field label="任务名称">
                <Input
                  placeholder="请输入任务名称"
                  maxLength={160}
                  value={name}
                  onChange={event => change({ name: event.target.value })}
                />
              </Field>
            </section>
            <section className="stack" data-tab="users" aria-label="筛选用户">
              <h2>筛选用户</h2>
              <AudienceFields audience={audience} accounts={accounts} resources={resources} onChange={changeAudience} />
              <section className="stack" aria-label="预计发送人数">
                <h3>预计发送人数</h3>
                <p className="small quiet">根据筛选条件动态计算，以群发任务发送时的数据为准</p>
                <dl className="counts" aria-live="polite">
                  <dt>符合条件</dt>
                  <dd>{estimate?.estimated_count ?? '-'}</dd>
                  <dt>流失/拉黑过滤</dt>
                  <dd>{estimate?.non_sendable_count ?? '-'}</dd>
                  <dt>可发送数量</dt>
                  <dd>{estimate?.sendable_count ?? '-'}</dd>
                </dl>
                <Button
                  ref={counter}
                  busy={counting}
                  variant="outline"
                  size="sm"
                  className="start"
                  onClick={() => void count()}
                >
                  更新预计人数
                </Button>
              </section>
            </section>
            <section className="stack" data-tab="content" aria-label="发送内容">
              <h2>发送内容</h2>
              {text !== null && (
                <div className="block">
                  <Field label="文本内容" hint={`${text.length}/${massLimits.text}`}>
                    <Textarea
                      rows={5}
                      placeholder="请输入群发文本内容"
                      maxLength={massLimits.text}
                      value={text}
                      onChange={event => change({ text: event.target.value })}
                    />
                  </Field>
                  <Tool label="删除文本内容" onClick={() => change({ text: null })}>
                    <Trash2 className="icon" />
                  </Tool>
                </div>
              )}
              {media !== null && (
                <div className="block">
                  <OutreachMediaUploader
                    ids={media}
                    disabled={locked}
                    onChange={next => setForm(current => ({ ...current, media: next(current.media ?? []) }))}
                    onBusy={setUploading}
                  />
                  <Tool label="删除图片视频内容" disabled={uploading} onClick={() => change({ media: null })}>
                    <Trash2 className="icon" />
                  </Tool>
                </div>
              )}
              <Menu>
                <MenuTrigger asChild>
                  <Button variant="outline" size="sm" className="start" disabled={text !== null && media !== null}>
                    <Plus className="icon" />
                    添加内容
                  </Button>
                </MenuTrigger>
                <MenuContent align="start">
                  {text === null && <MenuItem onSelect={() => change({ text: '' })}>文本内容</MenuItem>}
                  {media === null && <MenuItem onSelect={() => change({ media: [] })}>图片/视频</MenuItem>}
                </MenuContent>
              </Menu>
            </section>
          </fieldset>
        </ScrollTabs>
      </div>
      <ConfirmDialog
        key={sending.count}
        open={sending.isOpen}
        title={unclear ? '查询原保存请求' : '立即群发'}
        text={`${unclear ? '如果原请求没有送达，消息' : ''}将立即发送给${recipientsOf(audience, estimate)}，发出后不能撤回`}
        confirmLabel={unclear ? '继续查询' : '发送'}
        onConfirm={() => sending.answer(true)}
        onCancel={() => sending.answer(false)}
      />
    </section>
  )
}
