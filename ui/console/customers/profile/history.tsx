import './history.css'
import { useInfiniteQuery } from '@tanstack/react-query'
import { Share2, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { HistoryPage } from '#common/console/conversations.ts'
import type { Customer, CustomerShare } from '#common/console/customers.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  FailedFace,
  LoadingFace,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { ConsoleEmptyState } from '../../shared/lists/record-table.tsx'
import { keepRows, readFurther } from '../../shared/lists/use-paged-list.ts'
import { consoleKey } from '../../shared/requests/catalog.ts'
import { CustomerRequestError, customerRequest, queryOf, workspaceScopeKey } from '../../shared/requests/request.ts'
import { orNothing, type Settled, usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import { MessageThread } from '../../shared/thread/message-thread.tsx'
import { timeText } from '../../shared/times.ts'
import { tellCopied } from './stop-sharing.ts'

/** The cursor of a page of a customer's history. */
type Cursor = { conversation_id?: string; before_id?: string }

/** The cursor of older messages, in the same conversation or in the one before. */
export function olderThan({ conversation_id, before_id, previous_conversation_id }: HistoryPage): Cursor | undefined {
  if (conversation_id && before_id) return { conversation_id, before_id }
  return previous_conversation_id ? { conversation_id: previous_conversation_id } : undefined
}

/** The messages from the oldest to the newest, without duplicates between pages. */
export function messagesOf(pages: readonly HistoryPage[]) {
  const seen = new Set<string>()
  return [...pages]
    .reverse()
    .flatMap(({ items }) => items)
    .filter(({ id }) => !seen.has(id) && seen.add(id))
}

type CustomerHistoryPanelProps = { customerId: string; name: string; onClose(): void }

/** All messages between a customer and the shop. Another customer needs another `key`. */
export function CustomerHistoryPanel({ customerId, name, onClose }: CustomerHistoryPanelProps) {
  const query = useInfiniteQuery({
    queryKey: consoleKey('records', 'customer-history', customerId),
    queryFn: ({ pageParam }) =>
      customerRequest(
        'GET',
        `/customers/${customerId}/history${queryOf({
          limit: 100,
          conversation_id: pageParam.conversation_id,
          before_id: pageParam.before_id,
        })}`,
      ),
    initialPageParam: {} as Cursor,
    getNextPageParam: olderThan,
    structuralSharing: keepRows,
    retry: false,
  })
  const { data, error } = query
  const messages = useMemo(() => messagesOf(data?.pages ?? []), [data])
  const older = () => void readFurther(query)
  const again = () => (query.isFetchNextPageError ? older() : void query.refetch())
  return (
    <section className="customer-history" aria-label="顾客对话记录">
      <header className="beside">
        <h2>对话记录</h2>
        <span className="push" />
        <Tool label="关闭对话记录" onClick={onClose}>
          <X className="icon" />
        </Tool>
      </header>
      {!data && error ? (
        <FailedFace title="对话记录没有加载出来" text={error.message} onRetry={again} />
      ) : !data ? (
        <LoadingFace label="正在加载对话记录…" />
      ) : messages.length === 0 && !query.hasNextPage ? (
        <ConsoleEmptyState text="暂无对话记录" />
      ) : (
        <MessageThread
          messages={messages}
          customer={name}
          time={timeText}
          label="对话记录"
          hasOlder={query.hasNextPage}
          loadingOlder={query.isFetchingNextPage}
          onOlder={older}
          trouble={error ? { text: error.message, retry: again } : undefined}
        />
      )}
    </section>
  )
}

const isLoopback = (host: string) => host === 'localhost' || host === '[::1]' || /^127(\.\d+){3}$/.test(host)

/** Validates the URL of a shared history; throws unless it is exactly as the cloud creates it. */
export function checkedShareLink(url: unknown): string {
  const link = typeof url === 'string' && URL.canParse(url) ? new URL(url) : null
  const isSafe = link?.protocol === 'https:' || (link?.protocol === 'http:' && isLoopback(link.hostname))
  const isBare = link && !link.username && !link.password && !/[?#]/.test(link.href)
  if (!isSafe || !isBare || !/^\/chat-history\/[A-Za-z0-9_-]{43}$/.test(link.pathname))
    throw new Error('分享链接格式无效')
  return link.href
}

async function checked(answer: Promise<CustomerShare>): Promise<CustomerShare> {
  const { id, url } = await answer
  return { id, url: checkedShareLink(url) }
}

/** Creates a public page with a customer's history, for anyone who has its URL. */
export function CustomerShareButton({ customer }: { customer: Pick<Customer, 'id' | 'name'> }) {
  const [link, setLink] = useState<CustomerShare | null>(null)
  const [open, setOpen] = useState(false)
  const [copying, setCopying] = useState(false)
  const shown = useShown()
  const path = `/customers/${customer.id}/shares` as const
  const share = usePendingRequest<object, CustomerShare>({
    rule: 'standard',
    send: (body, key) => checked(customerRequest('POST', path, body, key)),
    find: key =>
      orNothing(
        'standard',
        checked(customerRequest('GET', `${path}/requests/${key}`)).catch(error => {
          const isUnknown = error instanceof CustomerRequestError && error.status === 404
          throw isUnknown ? new Error('原分享请求尚未确认，请稍后查询或取消') : error
        }),
      ),
  })
  const { unclear } = share
  const busy = share.busy || copying

  function show(outcome: Settled<CustomerShare>) {
    if (!shown.current || outcome.state === 'changed' || outcome.state === 'missing') return
    if (outcome.state === 'done') setLink(outcome.value)
    else toast.error(outcome.message || '生成分享链接失败，请稍后重试')
    if (outcome.state !== 'refused') setOpen(true)
  }
  const ask = async () => show(await share.query())
  async function press() {
    if (unclear) return ask()
    setLink(null)
    show(await share.send({}))
  }
  function close() {
    if (busy) return
    setOpen(false)
    setLink(null)
    share.forget()
  }
  async function copy() {
    if (!link) return
    const scope = workspaceScopeKey()
    setCopying(true)
    try {
      await copyText(link.url)
      if (shown.current && scope === workspaceScopeKey()) {
        tellCopied(link.id, customer)
        setOpen(false)
        setLink(null)
      }
    } catch {
      toast.error('复制失败，请重试')
    }
    setCopying(false)
  }

  return (
    <>
      <Button variant="outline" size="sm" disabled={!customer.id || busy} onClick={press}>
        <Share2 className="icon" />
        {busy ? '生成中' : '分享'}
      </Button>
      <Dialog open={open} onOpenChange={next => !next && close()}>
        <DialogContent closeDisabled={busy}>
          <DialogTitle>分享对话记录</DialogTitle>
          <DialogDescription>
            任何获得该链接的人无需登录即可查看这位顾客的完整对话内容和顾客信息，请谨慎分享
          </DialogDescription>
          {link && <code className="share-link">{link.url}</code>}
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
