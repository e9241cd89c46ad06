/*
 * Runs the dialog that creates, edits or deletes one card. An edit first loads the stored
 * definition into a draft; a new card starts from an empty draft, and a deletion needs neither.
 * The footer button and the question about unsaved changes share one submit function, which sends
 * the operation or, if the last outcome is unknown, asks about it. Until that is settled the
 * dialog can't be closed, and the parent is told so.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { ChannelAccount, ChannelCard } from '#common/channels/accounts.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { UnsavedFile, unsavedFile } from '#ui/console/shared/files/unsaved-file.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  FailedFace,
  LoadingFace,
} from '#ui/kit/parts/index.ts'
import { CardFields, contentOf, draftOf, isComplete, type StoredCard } from './card-fields.tsx'
import { useCardOperation } from './card-operations.ts'

type ChannelCardFormProps = {
  account: ChannelAccount
  /** Null creates a new card. */
  card: ChannelCard | null
  /**
   * Turns the dialog into a confirmation for `card`, which must then be given.
   */
  deletes: boolean
  /** False while the dialog fades out. */
  open: boolean
  /** True while the dialog can't be closed. */
  onBlockedChange(blocked: boolean): void
  onClose(): void
  onSaved(): void
  /** Registers an operation before it is sent; an empty key settles it. Resolves to false if that fails. */
  onPending(key: string): Promise<boolean>
}

/**
 * `stored` has three states: null for a new card, undefined until the definition has loaded, and
 * otherwise the card itself. The form relies on the difference between null and undefined.
 */
function useStoredCard(account: string, card: ChannelCard | null, enabled: boolean) {
  const query = useQuery({
    queryKey: consoleKey('channel-card-definition', account, card?.id),
    // The optional id never reaches the address as undefined, because the query is disabled
    // without a card.
    queryFn: () => customerRequest('GET', `/channels/${account}/card-definitions/${card?.id}`),
    select: (answer): StoredCard => ({ ...answer, id: card?.id ?? '' }),
    enabled: enabled && card !== null,
    retry: false,
    // No cache: every opening loads the current card.
    gcTime: 0,
  })
  return { ...query, stored: card ? query.data : null }
}

export function ChannelCardForm(props: ChannelCardFormProps) {
  const { account, card, deletes, open, onBlockedChange, onClose, onSaved, onPending } = props
  const { stored, error, isFetching, refetch } = useStoredCard(account.id, card, !deletes)
  const draft = useRecordDraft({ stored, draftOf, contentOf, open: open && !deletes })
  const [imageBusy, setImageBusy] = useState(false)
  const operation = useCardOperation({
    account: account.id,
    onPending,
    // Runs only once the operation has completed, and closes the dialog before the list is told.
    onDone() {
      onClose()
      onSaved()
    },
    // Reloads the list, so that the next opening has the current version.
    onOutdated: onSaved,
  })
  const { phase, busy } = operation
  const isUnknown = phase === 'unknown'
  // A new card is ready at once, since null isn't undefined; a deletion doesn't wait for a
  // definition at all.
  const isReady = deletes || stored !== undefined
  // The 'working' phase doesn't block by itself: between requests the dialog may be closed, as the
  // operation is already registered with the parent.
  const blocked = open && (busy || isUnknown)

  useEffect(() => {
    onBlockedChange(blocked)
    // Without this, a form removed while blocked would leave the parent believing that its dialog
    // can't be closed.
    return () => onBlockedChange(false)
  }, [blocked, onBlockedChange])

  // Resolves to true only if the operation has succeeded, which tells the editor guard whether the
  // work was saved.
  async function submit(): Promise<boolean> {
    if (busy || !isReady) return false
    if (imageBusy) {
      // Reached only by saving from the question about unsaved changes: the form's own button is disabled.
      toast.error(unsavedFile.picture)
      return false
    }
    // Comes before any sending, so that no new request goes out while the outcome of the last one
    // is open.
    if (isUnknown) return operation.query()
    // Uses the version from the list, as no definition is loaded for a deletion.
    if (deletes && card)
      return operation.submit({
        operation: 'delete',
        type: card.type,
        card_id: card.id,
        expected_version: card.version,
      })
    if (!isComplete(draft.value)) {
      // Appears in the same alert as errors from the server.
      operation.refuse('请完整填写卡片内容')
      return false
    }
    const content = contentOf(draft.value)
    // The draft's base decides between the two: with a base at version 4 this is an update
    // expecting version 4, without one it creates a card.
    return operation.submit(
      draft.base
        ? { operation: 'update', ...content, card_id: draft.base.id, expected_version: draft.base.version }
        : { operation: 'create', ...content },
    )
  }
  // An unknown outcome or a busy image counts as unsaved work even if the fields are unchanged.
  useGuardedEditor({
    dirty: open && (isUnknown || imageBusy || (!deletes && draft.dirty)),
    locked: blocked,
    save: submit,
    discard: onClose,
  })

  // Also covers 'working', where submitting repeats the body already sent, so edits made then
  // would be ignored.
  const isLocked = busy || phase !== 'editing'
  // An unknown outcome takes precedence even when deleting, because the button then only asks for
  // the result.
  const confirmLabel = isUnknown ? '查询操作结果' : deletes ? '删除' : '完成'
  return (
    <DialogContent
      className="douyin-card-form"
      closeDisabled={blocked}
      holdsWork={false}
      {...(!deletes && { 'aria-describedby': undefined })}
    >
      <DialogTitle>{deletes ? '删除卡片' : card ? '编辑' : '新建'}</DialogTitle>
      {deletes && <DialogDescription>{`确定删除“${card?.name}”？删除后不能继续发送该卡片。`}</DialogDescription>}
      {!isReady &&
        (error && !isFetching ? (
          <FailedFace title="暂时无法读取卡片内容" text={error.message} onRetry={() => void refetch()} />
        ) : (
          <LoadingFace label="正在读取卡片内容…" />
        ))}
      {!deletes && isReady && (
        // Focusable while it is locked, so that the keyboard can scroll it.
        <DialogBody tabIndex={isLocked ? 0 : undefined}>
          <CardFields draft={draft} disabled={isLocked} onImageBusy={setImageBusy} />
        </DialogBody>
      )}
      {operation.error && (
        <p className="trouble" role="alert">
          {operation.error}
        </p>
      )}
      {(isUnknown || operation.message) && (
        <p role="status">{isUnknown ? '操作结果尚未确认，请查询原请求。' : operation.message}</p>
      )}
      <DialogFooter>
        {imageBusy && <UnsavedFile />}
        <Button variant="outline" disabled={blocked} onClick={onClose}>
          取消
        </Button>
        <Button
          variant={deletes && !isUnknown ? 'destructive' : 'default'}
          busy={busy}
          disabled={!isReady || imageBusy}
          onClick={() => void submit()}
        >
          {confirmLabel}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}
