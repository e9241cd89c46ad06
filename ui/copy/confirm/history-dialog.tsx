/*
 * Shows the history of written copies as a list of cards in a dialog, lets one be picked for a
 * variant, and puts a question about deletion beside it. It keeps no state of its own: everything
 * is read from the store of `history`, and each press goes back to an operation of `history`,
 * whose change to the store renders the dialog again. `busy` comes from outside and only holds
 * back a new order, while `varying` marks one that this dialog has under way.
 */
import { Check, Trash2 } from 'lucide-react'
import type { CopyHistoryEntry } from '#ui/creation/model/workflow/state.ts'
import {
  Button,
  ChoiceDialog,
  ConfirmDialog,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { openingOf } from '../requests/index.ts'
import type { CopyHistory } from './history.ts'

/**
 * Built once, since making a formatter costs far more than using it. It takes milliseconds, and
 * entries carry seconds: a `created_at` of 1700000000 is passed in as 1700000000000. No time zone
 * is given, so the user's own applies.
 */
const dateAndTime = new Intl.DateTimeFormat('zh-CN', { dateStyle: 'medium', timeStyle: 'short' })

type CardProps = { item: CopyHistoryEntry; selected: boolean; disabled: boolean; onSelect(): void; onDelete(): void }

/**
 * The bin is a sibling of the card's button, as a button may not stand inside another; so a press
 * on it doesn't choose the card as well.
 */
function CopyHistoryCard({ item: { title, content, createdAt }, selected, disabled, onSelect, onDelete }: CardProps) {
  // An empty title counts as none, hence `||`: the opening of the content then names both the card
  // and its delete button.
  const name = title || openingOf(content)
  return (
    <div className="history-card">
      {/* biome-ignore lint/a11y/useSemanticElements: Enter chooses it, too, which it wouldn't do for a radio input */}
      <button type="button" role="radio" aria-checked={selected} disabled={disabled} onClick={onSelect}>
        <b>{name}</b>
        <span className="words quiet">{openingOf(content, 400)}</span>
        <span className="beside small quiet">
          {createdAt}
          {selected && <Check className="icon push" />}
        </span>
      </button>
      <Tool label={`删除${name}`} disabled={disabled} onClick={onDelete}>
        <Trash2 className="icon" />
      </Tool>
    </div>
  )
}

/** Earlier copies, of which one can be the start of a variant. */
export function HistoryDialog({ history, busy }: { history: CopyHistory; busy: boolean }) {
  const { open, items, loading, error, selected, doomed, deleting, varying } = useStore(history.store)
  // Decides where a failure shows. A load that fails leaves the earlier entries in the store, so
  // they stay listed with the failure above them; with no entries the failure takes the whole
  // list's place.
  const isEmpty = items.length === 0
  // Opening again is the retry. That resets the selection, so it is barred while a variant is
  // being made from the selected entry.
  const retry = (
    <Button variant="outline" size="sm" disabled={varying} onClick={history.open}>
      重试
    </Button>
  )
  // `loading` is asked first, so entries left from an earlier load don't show during a new one.
  // The count is left out for an empty list with an error, where 0 would be a guess, but an empty
  // list that did load says 0. While `varying`, the confirm button is marked busy instead of
  // disabled.
  return (
    <>
      <ChoiceDialog
        open={open}
        className="copy-history"
        title="文案历史列表"
        text="选一条写过的文案，裂变出一个新说法。"
        toolbar={error && !isEmpty && <Failure title="历史文案没有全部读到" cause={error} action={retry} />}
        note={!loading && !(isEmpty && error) && `共 ${items.length} 条历史文案`}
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
          <EmptyFace title="暂无文案历史数据" text="重新生成过、配过音的文案，都会留在这里。" />
        ) : (
          <div className="history-cards" role="radiogroup" aria-label="历史文案">
            {items.map(({ created_at, ...item }) => (
              <CopyHistoryCard
                key={item.id}
                item={{ ...item, createdAt: dateAndTime.format(created_at * 1000) }}
                selected={item.id === selected}
                disabled={varying}
                onSelect={() => history.select(item.id)}
                onDelete={() => history.askToDelete(item.id)}
              />
            ))}
          </div>
        )}
      </ChoiceDialog>
      <ConfirmDialog
        open={doomed !== null}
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
