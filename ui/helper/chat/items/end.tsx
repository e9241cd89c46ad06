/*
 * Closes a turn of the helper in the conversation. Without a reason the turn is still running and
 * a status line is shown; with one, the reason's kind selects the failure card, the note about
 * stopping or length, and the way to continue. Copying takes the item's text through a replacement
 * that matches fenced code first and puts it back whole, so signs inside it survive.
 */
import { Copy } from 'lucide-react'
import { memo } from 'react'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { Failure } from '#ui/kit/parts/faces.tsx'
import { Tool } from '#ui/kit/parts/over/tooltips.tsx'
import { useConversations, usePage, useSessionId } from '../services/use-page.ts'
import type { ItemOf } from '../talk/item.ts'

/** Copies an answer without the signs of bold text and headings, which other programs would show. Code stays as it is. */
const copy = (text: string) =>
  copyText(text.replace(/(```[\s\S]*?```)|^#{1,6} +|\*\*(.+?)\*\*/gm, '$1$2')).then(
    () => void toast.success('已复制'),
    toastFailure,
  )

/** The line below an answer: the progress while it runs, then its actions. Its height doesn't change. */
export const End = memo(({ item: { reason, text, doing }, isLast }: { item: ItemOf<'end'>; isLast: boolean }) => {
  const { conversations } = usePage()
  const sessionId = useSessionId()
  // Undefined when the session has no row, which counts as saved.
  const unsaved = useConversations(({ rows }) => rows[sessionId]?.unsaved)
  // Continuing is an ordinary message of the user, sent to the talk of this session. The buttons
  // for it appear only at the last end, since the message goes to the end of the conversation.
  const goOn = () => void conversations.talkOf(sessionId)?.send([{ type: 'text', text: '请继续' }])

  // The fallback sentence goes to screen readers only; sighted users see the moving mark until
  // `doing` has words.
  if (!reason) {
    return (
      <div className="end" role="status">
        <span className="at-work" aria-hidden="true" />
        <span className={doing ? 'quiet cut' : 'only-spoken'}>{doing ?? '帮手正在处理'}</span>
      </div>
    )
  }
  // An error without text shows just the failure card, and one with text also gets the row for
  // copying. The notice about saving is separate and can follow any reason, but is left out when
  // the error itself is 'session/not-saved', which would tell the same twice.
  return (
    <>
      {reason.kind === 'error' && (
        <Failure
          role="status"
          title="这次没有完成"
          cause={reason.error?.message ?? '生意帮手中断了，已写好的内容都在。'}
          action={
            isLast && (
              <Button variant="outline" size="sm" onClick={goOn}>
                接着做
              </Button>
            )
          }
        />
      )}
      {(text || reason.kind !== 'error') && (
        <div className="end">
          {text && (
            <Tool label="复制回答" onClick={() => copy(text)}>
              <Copy className="icon" />
            </Tool>
          )}
          {reason.kind === 'interrupted' && <span className="quiet">已停止</span>}
          {reason.kind === 'max-tokens' && (
            <>
              <span className="quiet">回答太长，先写到这里</span>
              {isLast && (
                <Button variant="link" size="sm" onClick={goOn}>
                  接着写
                </Button>
              )}
            </>
          )}
        </div>
      )}
      {isLast && unsaved && reason.error?.code !== 'session/not-saved' && (
        <Failure
          role="status"
          title="上面的内容还没有保存"
          cause="电脑的磁盘可能满了。请腾出一些空间，程序会自动再保存；在那之前不要关闭它。"
        />
      )}
    </>
  )
})
