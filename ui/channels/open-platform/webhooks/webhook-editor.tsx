/*
 * Opens a side sheet for adding, copying or changing a webhook and saves it. A `WebhookOpening`
 * says what the sheet starts from; the sheet keeps a draft of it, passes that to `WebhookFields`
 * and sends it on confirm. The draft's state and the request's state together decide when fields
 * are locked and when leaving has to be guarded.
 */
import { isWebhookReady, webhookFormOf } from '#common/channels/open-platform/form.ts'
import type { Webhook, WebhookForm } from '#common/channels/open-platform/records.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { customerRequest, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { useOpenedRequest } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  DialogBody,
  SideSheet,
  SideSheetContent,
  SideSheetFooter,
  SideSheetTitle,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { WebhookFields } from './webhook-fields.tsx'

export type WebhookOpening = {
  /** Every opening is a form of its own. */
  key: string
  /** What is changed; null for a new one. */
  webhook: Webhook | null
  /** What a new one begins with, where it is a copy. */
  copied?: WebhookForm
}

/**
 * Call it once per opening, not on every render: each call makes a new key, and a new key remounts
 * the sheet and drops its draft.
 */
export const openingOf = (webhook: Webhook | null, copied?: WebhookForm): WebhookOpening => ({
  key: newRequestKey(),
  webhook,
  copied,
})

type WebhookEditorProps = {
  opening: WebhookOpening | null
  /** The page does one thing at a time. */
  one: ReturnType<typeof useAlone>
  onClose(): void
  onSaved(): void
}

export function WebhookEditor({ opening, ...rest }: WebhookEditorProps) {
  // `shown` can outlast `opening`, so the sheet stays mounted with its content while `open` is
  // already false.
  const shown = useLastShown(opening)
  return shown && <WebhookSheet key={shown.key} {...rest} opening={shown} open={opening !== null} />
}

type WebhookSheetProps = Omit<WebhookEditorProps, 'opening'> & { opening: WebhookOpening; open: boolean }

function WebhookSheet({ opening, open, one, onClose, onSaved }: WebhookSheetProps) {
  const { webhook, copied } = opening
  // A copy has `webhook` null and begins with `copied`; otherwise the draft is derived from the
  // stored webhook, or from null for a blank form.
  const draft = useRecordDraft({ stored: webhook, draftOf: base => copied ?? webhookFormOf(base) })
  const form = draft.value
  const { unclear, locked, submit } = useOpenedRequest<WebhookForm, unknown>({
    rule: 'with time-out',
    one,
    // A change carries the version the draft was based on, so the server can tell whether the
    // record has moved on since. A new webhook has no version and sends the request key instead.
    send: (body, key) =>
      webhook
        ? customerRequest('PUT', `/webhooks/${webhook.id}`, { ...body, expected_version: webhook.version })
        : customerRequest('POST', '/webhooks', body, key),
    onDone() {
      toast.success('已保存')
      onSaved()
      onClose()
    },
  })
  // A request whose outcome is unknown counts as unsaved work even if the draft itself is
  // unchanged. Once closed, the sheet no longer guards anything, though it may still be mounted.
  const unsaved = open && (draft.dirty || unclear)
  const isReady = isWebhookReady(form)
  // Used by the guard when the user chooses to save before leaving. An incomplete form isn't sent:
  // false is returned after a toast.
  async function saveFirst(): Promise<boolean> {
    if (isReady) return submit(form)
    toast.error('还有内容没有填写完整')
    return false
  }
  useGuardedEditor({ dirty: unsaved, locked: one.busy, save: saveFirst, discard: onClose })
  /** Rows can still be dragged, and open lists ticked, while the fields are locked. */
  const change: typeof draft.change = part => !locked && draft.change(part)

  return (
    <SideSheet open={open} onOpenChange={next => !next && !locked && onClose()}>
      <SideSheetContent
        className="webhook-editor"
        aria-describedby={undefined}
        closeDisabled={locked}
        holdsWork={unsaved}
      >
        <SideSheetTitle className="paper-title">{webhook ? '编辑 Webhook' : '添加 Webhook'}</SideSheetTitle>
        <DialogBody>
          <fieldset className="stack" disabled={locked}>
            <WebhookFields form={form} change={change} active={open} />
          </fieldset>
        </DialogBody>
        {unclear && (
          <p className="trouble" role="status">
            提交结果尚未确认。点击确定重试同一请求。
          </p>
        )}
        <SideSheetFooter>
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button busy={one.busy} disabled={!isReady} onClick={() => void submit(form)}>
            {one.busy ? '保存中...' : '确定'}
          </Button>
        </SideSheetFooter>
      </SideSheetContent>
    </SideSheet>
  )
}
