/*
 * Writes a public or private answer to a comment and submits it under an idempotency key.
 * `answerTo` creates the key when the dialog is opened, `AnswerDialog` mounts a fresh `Answer` for
 * each key, and `sendAction` posts the text with it. While the outcome is unclear, the key stays
 * the same, so that submitting again asks about the same request. A refused answer gets a new key
 * and leaves the text in place.
 */
import { useRef, useState } from 'react'
import type { CommentAction, CommentItem, CommentReceipt } from '#common/channels/comments.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '#ui/console/shared/editors/unsaved-texts.ts'
import { CustomerRequestError, customerRequest, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { useOpenedRequest } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Textarea,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { isRejected, receiptText } from './rules.ts'

export type Answering = {
  comment: CommentItem
  action: 'public_reply' | 'private_reply'
  /** The idempotency key: a new one for each opening. */
  key: string
}

export const answerTo = (comment: CommentItem, action: Answering['action']): Answering => ({
  comment,
  action,
  key: newRequestKey(),
})

export const sendAction = (id: string, action: CommentAction, key: string): Promise<CommentReceipt> =>
  customerRequest('POST', `/comments/${id}/actions`, action, key)

type AnswerDialogProps = {
  answering: Answering | null
  /** The page runs one request at a time. */
  mutex: ReturnType<typeof useAlone>
  onClose(): void
  onSent(receipt: CommentReceipt): void
}

export function AnswerDialog({ answering, ...rest }: AnswerDialogProps) {
  const shown = useLastShown(answering)
  // The key of the opening is also the React key: answering the same comment a second time starts
  // with an empty text. `answering` turns null first, while `shown` still fills the closing
  // dialog.
  return shown && <Answer key={shown.key} {...rest} answering={shown} open={answering !== null} />
}

type AnswerProps = Omit<AnswerDialogProps, 'answering'> & { answering: Answering; open: boolean }

function Answer({ answering, open, mutex, onClose, onSent }: AnswerProps) {
  const { comment, action } = answering
  const { customer_name, text: quoted } = comment.data
  const [text, setText] = useState('')
  // A ref, so that `send` reads the present key at the moment of the call, without waiting for a
  // render.
  const key = useRef(answering.key)
  const { unclear, locked, submit } = useOpenedRequest<CommentAction, CommentReceipt>({
    rule: 'with time-out',
    mutex,
    async send(body) {
      const receipt = await sendAction(comment.id, body, key.current)
      // A refusal arrives as a normal receipt. It is turned into an error here, since a plain
      // return would count as success and close the dialog.
      if (!isRejected(receipt.status)) return receipt
      // The reply was refused. The text stays, and the next attempt is a new request.
      key.current = newRequestKey()
      throw new CustomerRequestError(receiptText(receipt.status), 422)
    },
    onDone(receipt) {
      onClose()
      onSent(receipt)
      toast.success('已提交，等待渠道回执')
    },
  })
  // Carries the version the comment had when the dialog was opened. The text goes out as typed;
  // only the check on the button trims it, so that blanks alone can't be sent.
  const send = () => submit({ expected_version: comment.version, action, text })
  const isPublic = action === 'public_reply'
  const title = isPublic ? '评论回复' : '私信回复'
  useUnsavedTexts(open, text)
  // The component and its text stay mounted while the dialog closes, hence the check of `open`. An
  // unclear request counts as unsaved work, too.
  useGuardedEditor({
    dirty: open && (text !== '' || unclear),
    locked: mutex.busy,
    // Saving on the way out would send a half-written answer, even a public one.
    async save() {
      // Here the answer has already been submitted once, so sending again under the same key is a
      // query and not a new answer.
      if (unclear) return send()
      toast.warning(`${title}还没有发送`, { description: '要发送，请关闭提示后点“确定”' })
      return false
    },
    discard: onClose,
  })

  return (
    <Dialog open={open} onOpenChange={next => !next && !locked && onClose()}>
      <DialogContent aria-describedby={undefined} closeDisabled={locked}>
        <DialogTitle>{title}</DialogTitle>
        <p>{`${isPublic ? '评论回复给' : '发送私信给'} ${customer_name}`}</p>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
        <blockquote className="quoted scrolls" tabIndex={0}>
          {quoted}
        </blockquote>
        <Textarea
          autoFocus
          aria-label="回复内容"
          placeholder="请输入回复内容"
          maxLength={2000}
          rows={5}
          value={text}
          disabled={locked}
          onChange={event => setText(event.target.value)}
        />
        {unclear && (
          <p className="trouble" role="status">
            提交回执未知，请查询原提交请求。
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button busy={mutex.busy} disabled={!text.trim()} onClick={() => void send()}>
            {mutex.busy ? '提交中...' : unclear ? '查询原提交请求' : '确定'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
