/*
 * Requests a share link for a customer's history, checks it and offers it in a dialog for copying.
 * usePendingRequest carries the request, and its unclear flag decides what the buttons do: while
 * the outcome is unknown, they query the earlier request instead of sending another or copying.
 * Sending and querying both end in show, which stores the link or reports the failure. Closing the
 * dialog drops the link and forgets the request.
 */
import './history.css'
import { Share2 } from 'lucide-react'
import { useState } from 'react'
import type { CustomerShare } from '#common/console/customers.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { CustomerRequestError, customerRequest, workspaceScopeKey } from '../../shared/requests/request.ts'
import { orNothing, type Settled, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import { checkedShareLink } from './share-link.ts'

/**
 * A link that fails the check rejects the promise, so a malformed answer counts as a failed
 * request and doesn't reach the dialog.
 */
const checked = async (answer: Promise<CustomerShare>) => checkedShareLink((await answer).url)

/** Makes a page of all that a customer and the shop have said, for anybody who has its address. */
export function CustomerShareButton({ customerId }: { customerId: string }) {
  const [link, setLink] = useState('')
  const [open, setOpen] = useState(false)
  const [copying, setCopying] = useState(false)
  const shown = useShown()
  const path = `/customers/${customerId}/shares` as const
  const share = usePendingRequest<object, string>({
    rule: 'standard',
    // The key travels with the POST, so that find can later look up the same request by it.
    send: (body, key) => checked(customerRequest('POST', path, body, key)),
    find: key =>
      orNothing(
        'standard',
        checked(customerRequest('GET', `${path}/requests/${key}`)).catch(error => {
          // A 404 goes on as a plain Error with its own message, so orNothing doesn't see a
          // CustomerRequestError for it. Other errors pass unchanged.
          const isUnknown = error instanceof CustomerRequestError && error.status === 404
          throw isUnknown ? new Error('原分享请求尚未确认，请稍后查询或取消') : error
        }),
      ),
  })
  const { unclear } = share
  // Covers both the request and the copying, so the buttons and close are blocked during either.
  const busy = share.busy || copying

  function show(outcome: Settled<string>) {
    // The outcomes 'changed' and 'missing' leave the link and the dialog as they are.
    if (!shown.current || outcome.state === 'changed' || outcome.state === 'missing') return
    if (outcome.state === 'done') setLink(outcome.value)
    else toast.error(outcome.message || '生成分享链接失败，请稍后重试')
    // A refusal ends with the toast. Otherwise the dialog opens, with the link when done, or with
    // the button for querying while the request is unclear.
    if (outcome.state !== 'refused') setOpen(true)
  }
  const ask = async () => show(await share.query())
  async function press() {
    if (unclear) return ask()
    // Clears the former link first, so that a failed attempt can't leave it on display as the new
    // one.
    setLink('')
    show(await share.send({}))
  }
  function close() {
    // Escape also arrives here through onOpenChange, so disabling the cancel button alone wouldn't
    // keep the dialog open during work.
    if (busy) return
    setOpen(false)
    setLink('')
    share.forget()
  }
  async function copy() {
    // Compared again after the wait: if the workspace has changed meanwhile, the success toast and
    // the closing are left out.
    const scope = workspaceScopeKey()
    setCopying(true)
    try {
      await copyText(link)
      if (shown.current && scope === workspaceScopeKey()) {
        toast.success('分享链接已复制')
        setOpen(false)
        setLink('')
      }
    } catch {
      toast.error('复制失败，请重试')
    }
    // Reached after a failure too, because the catch above swallows it; otherwise the buttons
    // would stay disabled.
    setCopying(false)
  }

  return (
    <>
      <Button variant="outline" size="sm" disabled={!customerId || busy} onClick={press}>
        <Share2 className="icon" />
        {busy ? '生成中' : '分享'}
      </Button>
      <Dialog open={open} onOpenChange={next => !next && close()}>
        <DialogContent closeDisabled={busy}>
          <DialogTitle>分享对话记录</DialogTitle>
          <DialogDescription>
            任何获得该链接的人无需登录即可查看这位顾客的完整对话内容和顾客信息，请谨慎分享
          </DialogDescription>
          {link && <code className="share-link">{link}</code>}
          {unclear && <p role="status">生成结果待确认，请查询原分享请求。</p>}
          <DialogFooter>
            <Button variant="outline" disabled={busy} onClick={close}>
              取消
            </Button>
            <Button disabled={busy || !(link || unclear)} onClick={unclear ? ask : copy}>
              {busy ? '处理中…' : unclear ? '查询原分享请求' : '复制链接'}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>
  )
}
