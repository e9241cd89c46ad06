/*
 * Draws the dialogs of the copy step: the revision with its notes, the report of the legal check,
 * and the history with its question before deleting. The revision form calls `reviseCopy` itself,
 * while the report only passes presses on to its owner. The history dialog holds no state of its
 * own: it reads the store of `CopyHistory` and hands every press back to its methods. What is
 * locked or shown as busy therefore follows from the store and from the page's `busy`.
 */
import { Check, ShieldAlert, ShieldCheck, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { GIVE_UP } from '#ui/creation/cloud/give-up.ts'
import { openingOf } from '#ui/creation/model/workflow/copy-history.ts'
import type { CopyHistoryEntry } from '#ui/creation/model/workflow/state.ts'
import {
  Button,
  ChoiceDialog,
  ConfirmDialog,
  classes,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Failure,
  Field,
  focusWhole,
  intoView,
  LoadingFace,
  Textarea,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { MAX_NOTES, PENDING_COPY, type TextWork } from '../requests/index.ts'
import { type LegalCheckReport, reviseCopy } from './actions.ts'
import type { CopyHistory } from './history.ts'

type RevisionProps = {
  open: boolean
  work: TextWork
  /**
   * A text request is running. Until it ends, the dialog can be neither closed nor sent again.
   */
  busy: boolean
  /** An earlier revision is pending, and is looked up instead of a new one. */
  pending: boolean
  /**
   * Called on cancelling and after a revision that brought its text, also when that text went to
   * the history only.
   */
  onClose(): void
}

/**
 * While busy, `onOpenChange` is ignored and the close button is locked, so the dialog stays until
 * the request has an outcome.
 */
export const RevisionDialog = ({ open, ...props }: RevisionProps) => (
  <Dialog open={open} onOpenChange={() => !props.busy && props.onClose()}>
    <DialogContent className="revision-dialog" closeDisabled={props.busy}>
      <RevisionForm {...props} />
    </DialogContent>
  </Dialog>
)

/** Remounted at every opening, so that the notes start empty. */
function RevisionForm({ work, busy, pending, onClose }: Omit<RevisionProps, 'open'>) {
  // Sent only with a new revision. A pending one is fetched with the request already made, which
  // is why the field is locked then.
  const [notes, setNotes] = useState('')
  const revise = async () => {
    // On `false` the dialog stays open and the notes are kept for another try. The reason has its
    // own notice where there is one.
    if (await reviseCopy(work, notes)) onClose()
  }
  return (
    <>
      <DialogHeader>
        <DialogTitle>重新生成文案？</DialogTitle>
        <DialogDescription>
          {pending
            ? '上次生成的结果尚待确认，将查询同一请求。'
            : '不填写时，按最初的创作条件重新生成；填写后，结合当前文案按意见修改。'}
        </DialogDescription>
      </DialogHeader>
      <Field label="修改意见（选填）">
        <Textarea
          rows={5}
          value={notes}
          maxLength={MAX_NOTES}
          placeholder={pending ? undefined : '例如：开头更直接一些，缩短到150字，语气更亲切'}
          disabled={busy || pending}
          onChange={event => setNotes(event.target.value)}
        />
      </Field>
      <DialogFooter>
        {pending && (
          <Button variant="ghost" disabled={busy} onClick={work.giveUp}>
            {GIVE_UP}
          </Button>
        )}
        <Button variant="outline" disabled={busy} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} onClick={revise}>
          {busy ? '生成中…' : pending ? '查询结果' : '重新生成'}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * An undefined `report` closes the dialog, so the owner needs no separate flag for it.
 */
type CheckProps = { report: LegalCheckReport | undefined; onClose(): void; onApply(): void }

/** The checked copy beside the reviewed one, and why each wording was replaced. */
export function LegalCheckDialog({ report, onClose, onApply }: CheckProps) {
  // `report` becomes undefined at the moment of closing. Drawing the last one meanwhile keeps the
  // dialog from losing its contents as it goes. Before the first report there is nothing to draw.
  const shown = useLastShown(report)
  if (!shown) return null
  // `change_count` is shown as the cloud reports it and is not compared with the segments or the
  // issues. Two issues with three changes thus read as 违规数量 2 and 已替换 3.
  const { issues, segments, change_count: changes } = shown
  // The verdict depends on the issues alone: a report with changes but no issue still counts as
  // free of evident risk.
  const isRisky = issues.length > 0
  // Any way of closing only drops the report; the copy changes through `onApply` alone.
  // `aria-describedby` is explicitly undefined because this dialog has no description to point to.
  return (
    <Dialog open={report !== undefined} onOpenChange={onClose}>
      <DialogContent className="legal-check" aria-describedby={undefined} holdsWork onOpenAutoFocus={focusWhole}>
        <DialogHeader>
          <DialogTitle>AI法务检查结果</DialogTitle>
        </DialogHeader>
        <div className="summary">
          <b className={classes('verdict', isRisky && 'risky')}>
            {isRisky ? <ShieldAlert className="icon" /> : <ShieldCheck className="icon" />}
            {isRisky ? '存在风险' : '未发现明显风险'}
          </b>
          <span>违规数量 {issues.length}</span>
          <span>已替换 {changes}</span>
          <p className="small quiet push">
            <del>原始文案删除</del> · <ins>审查文案新增</ins> · 共标出 {changes} 处改动
          </p>
        </div>
        <div className="both">
          <Column name="原始文案" segments={segments} side="original" />
          <Column name="审查后的文案" segments={segments} side="replacement" />
        </div>
        <h3>违规内容（{issues.length} 项）</h3>
        <DialogBody className="issues">
          {!isRisky && <p className="quiet">文案保持不变。</p>}
          {issues.map(({ risk, original, reason, replacement }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a report never changes, and a wording may stand twice in it
            <article key={at}>
              <span className="badge danger">存在风险 · {risk}</span>
              <p>
                违禁词：<b>{original}</b>
              </p>
              <p className="quiet">原因：{reason}</p>
              <p>
                建议替换：<b>{replacement}</b>
              </p>
            </article>
          ))}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            关闭
          </Button>
          <Button onClick={onApply}>应用审查后的文案</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * `side` picks both the text read from each segment and the way its changes are marked.
 */
type ColumnProps = Pick<LegalCheckReport, 'segments'> & { name: string; side: 'original' | 'replacement' }

/**
 * Both columns walk the same segments in the same order, so together they show the whole original
 * and the whole reviewed copy.
 */
function Column({ name, segments, side }: ColumnProps) {
  // A changed segment with '最好' and '很好' appears as a deleted '最好' on the left and an inserted
  // '很好' on the right. Unchanged segments stay plain text.
  const Mark = side === 'original' ? 'del' : 'ins'
  return (
    <div>
      <h3>{name}</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long copy scrolls by the keyboard, too. */}
      <section aria-label={name} tabIndex={0}>
        {/* biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing but their order */}
        {segments.map((piece, at) => (piece.changed ? <Mark key={at}>{piece[side]}</Mark> : piece[side]))}
      </section>
    </div>
  )
}

/**
 * Made once and shared by all cards. Without a time zone of its own it uses that of the machine.
 */
const dateAndTime = new Intl.DateTimeFormat('zh-CN', { dateStyle: 'medium', timeStyle: 'short' })

type CardProps = {
  /**
   * Its `createdAt` is already formatted for reading when it gets here.
   */
  item: CopyHistoryEntry
  selected: boolean
  /** The outcome of its last variant is unknown. */
  waiting: boolean
  /**
   * Locks choosing and deleting alike, so the selection can't change while a variant is being
   * written.
   */
  disabled: boolean
  onSelect(): void
  onDelete(): void
}

function CopyHistoryCard({ item, selected, waiting, disabled, onSelect, onDelete }: CardProps) {
  const { title, content, createdAt } = item
  // An entry without a title goes by the opening of its text, and the delete button's label uses
  // the same name.
  const name = title || openingOf(content)
  // The selected card is brought into view. This matters when the dialog opens on an entry with an
  // open variant, which may lie far down the list.
  return (
    <div ref={selected ? intoView : undefined} className="history-card">
      {/* biome-ignore lint/a11y/useSemanticElements: Enter chooses it, too, which it wouldn't do for a radio input */}
      <button type="button" role="radio" aria-checked={selected} disabled={disabled} onClick={onSelect}>
        <b>{name}</b>
        <span className="words quiet">{openingOf(content, 400)}</span>
        <span className="beside small quiet">
          {waiting ? <b>{PENDING_COPY}</b> : createdAt}
          {selected && <Check className="icon push" />}
        </span>
      </button>
      <Tool label={`删除${name}`} disabled={disabled} onClick={onDelete}>
        <Trash2 className="icon" />
      </Tool>
    </div>
  )
}

/** The history of copies. Variants can be written of its entries. */
export function HistoryDialog({ history, busy }: { history: CopyHistory; busy: boolean }) {
  // `selected` and `waiting` are ids and may differ: another entry can be chosen while the variant
  // of an earlier one is still open.
  const { open, items, loading, error, selected, waiting, toDelete, deleting, varying } = useStore(history.store)
  const isEmpty = items.length === 0
  // Offered when entries are shown in spite of an error; an empty list has its own retry in
  // `FailedFace`. Opening again is what reads the list anew.
  const retry = (
    <Button variant="outline" size="sm" disabled={varying} onClick={history.open}>
      重试
    </Button>
  )
  // Loading hides everything else, then an error without entries, then the empty list, and only
  // then come the cards. An error with entries goes to the toolbar, so the list stays usable.
  // During a variant the confirm button counts as busy, not disabled. `created_at` is in seconds,
  // so 1 becomes 1000 milliseconds for the formatter.
  return (
    <>
      <ChoiceDialog
        open={open}
        className="copy-history"
        title="文案历史列表"
        text="选一条写过的文案，直接使用，或裂变出一个新说法。"
        toolbar={error && !isEmpty && <Failure title="历史文案没有全部读到" cause={error} action={retry} />}
        note={!loading && !(isEmpty && error) && `共 ${items.length} 条历史文案`}
        otherWay={
          <Button variant="outline" disabled={!selected || busy || varying} onClick={history.take}>
            使用这条文案
          </Button>
        }
        confirmLabel={varying ? '文案裂变中...' : '文案裂变'}
        confirmDisabled={!varying && (!selected || busy)}
        busy={varying}
        onConfirm={history.vary}
        onClose={history.close}
      >
        {loading ? (
          <LoadingFace label="加载中..." />
        ) : isEmpty && error ? (
          <FailedFace title="历史文案没有读到" text={error} onRetry={history.open} />
        ) : isEmpty ? (
          <EmptyFace title="暂无文案历史数据" text="重新生成过、换下来和配过音的文案，都会留在这里。" />
        ) : (
          <div className="history-cards" role="radiogroup" aria-label="历史文案">
            {items.map(({ created_at, ...item }) => (
              <CopyHistoryCard
                key={item.id}
                item={{ ...item, createdAt: dateAndTime.format(created_at * 1000) }}
                selected={item.id === selected}
                waiting={item.id === waiting}
                disabled={varying}
                onSelect={() => history.select(item.id)}
                onDelete={() => history.askToDelete(item.id)}
              />
            ))}
          </div>
        )}
      </ChoiceDialog>
      <ConfirmDialog
        open={toDelete !== null}
        title="删除这条文案？"
        text="确定要删除这条文案历史吗？"
        confirmLabel="删除"
        destructive
        busy={deleting}
        onConfirm={history.remove}
        onCancel={() => history.askToDelete(null)}
      />
    </>
  )
}
