/*
 * Shows either a button that blocks the customer or, when the record says they are blocked, one
 * that lifts it. Blocking is confirmed in a dialog, whereas unblocking is written straight from
 * the button. Both go through `write`, and an unclear outcome of either opens the dialog, whose
 * main button then reads the customer again.
 */
import './editing.css'
import { Ban, CircleSlash, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
  Tool,
} from '#ui/kit/parts/index.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { type CustomerWidgetProps, useCustomerWrite, widgetKey } from './use-customer-write.ts'

/** Blocks a customer: messages are neither received from them nor sent to them. */
export const CustomerBlockButton = (props: CustomerWidgetProps) => <BlockButton key={widgetKey(props)} {...props} />

/**
 * Mounted afresh whenever the wrapper's `widgetKey` changes, which resets the dialog and hover
 * state.
 */
function BlockButton(props: CustomerWidgetProps) {
  const { customer, conversationId } = props
  const [asking, setAsking] = useState(false)
  const [hovered, setHovered] = useState(false)
  const { busy, unclear, locked, save, check } = useCustomerWrite(props, 'block', {
    rule: 'standard',
    // Reads by conversation if the widget has one, otherwise by customer id.
    find: () =>
      customerRequest('GET', conversationId ? `/conversations/${conversationId}` : `/records/customer/${customer.id}`),
  })
  // Compared strictly, so a missing value counts as not blocked.
  const isBlocked = customer.data.is_blocked === true

  async function write(is_blocked: boolean) {
    const change = {
      id: 'block',
      part: 'block',
      what: is_blocked ? '屏蔽' : '取消屏蔽',
      // Ignores the customer it could be given: the target state is fixed by the click.
      of: () => ({ is_blocked }),
    }
    // Without a successful save there is no toast and the dialog stays as it is.
    if (!(await save(change))) return
    setAsking(false)
    toast.success(is_blocked ? '已屏蔽该顾客' : '已取消屏蔽该顾客')
  }
  // On hover, icon and text switch from the current state to what a click will do.
  const Mark = hovered ? Undo2 : CircleSlash
  return (
    <>
      {isBlocked ? (
        <Button
          className="customer-blocked"
          variant="outline"
          size="sm"
          title="取消屏蔽"
          aria-label="取消屏蔽该顾客"
          disabled={locked}
          onPointerEnter={() => setHovered(true)}
          onPointerLeave={() => setHovered(false)}
          onClick={() => write(false)}
        >
          <Mark className="icon" />
          <span className="cut">{hovered ? '取消屏蔽' : '该顾客已被屏蔽'}</span>
        </Button>
      ) : (
        <Tool label="屏蔽该顾客" disabled={locked} onClick={() => setAsking(true)}>
          <Ban className="icon" />
        </Tool>
      )}
      <AlertDialog open={asking || unclear} onOpenChange={open => !open && !locked && setAsking(false)}>
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>确认屏蔽该顾客?</AlertDialogTitle>
            <AlertDialogDescription>屏蔽后，将接收不到顾客发送的消息，客服也不能发送消息给顾客</AlertDialogDescription>
          </AlertDialogHeader>
          {unclear && <p role="alert">操作结果待确认，请刷新顾客状态。</p>}
          <AlertDialogFooter>
            <Button variant="outline" disabled={locked} onClick={() => setAsking(false)}>
              取消
            </Button>
            <Button
              busy={busy}
              onClick={async () => {
                // While the outcome is unclear, a click checks instead of writing a second time.
                // Clearing `asking` alone wouldn't close the dialog then, as `unclear` also holds
                // it open.
                if (!unclear) return write(true)
                if (await check()) setAsking(false)
              }}
            >
              {busy ? '处理中…' : unclear ? '刷新顾客状态' : '确认'}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </>
  )
}
