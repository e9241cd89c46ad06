/*
 * Lists the comments of one platform and lets the member filter them, reply, interact and ask for
 * the outcome of an earlier request. Requests use the applied filter, not the one being typed. A
 * receipt from any of these actions goes through told, which shows it above the table and starts a
 * refresh. Interactions and queries run under one mutex, which the answer dialog receives too, and
 * its busy flag disables the row actions. The parent must remount the component for another
 * platform, because filter, receipt and dialogs are kept in its state.
 */
import { useQuery } from '@tanstack/react-query'
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { CommentItem, CommentPage, CommentPlatform, CommentReceipt } from '#common/channels/comments.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type Column, RecordTable, SizedFoot, type usePageSize } from '#ui/console/shared/lists/record-table.tsx'
import { useFilter, usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { consoleKey, useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, isOutdated, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  Failure,
  Menu,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuTrigger,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { AnswerDialog, type Answering, answerTo, sendAction } from './answer-dialog.tsx'
import { CommentCustomerPanel } from './comment-customer-panel.tsx'
import { CommentFilterBar } from './comment-filter.tsx'
import { defaultCommentFilter, isRejected, receiptText, replyStateLabel, searchOf } from './rules.ts'

/**
 * The row is kept whole, since the comment view reads its data directly, while the customer view
 * needs only its id.
 */
type Shown = { comment: CommentItem; what: 'comment' | 'customer' }

type PlatformCommentsProps = {
  platform: CommentPlatform
  /** Shared by all platforms. */
  pageSize: ReturnType<typeof usePageSize>
}

export function PlatformComments({ platform, pageSize: [size, setSize] }: PlatformCommentsProps) {
  const filter = useFilter(defaultCommentFilter(platform))
  const list = usePagedList<CommentItem>({
    key: ['comments', filter.applied, size],
    // searchOf runs for each request, so the day of the video tab is worked out when a page is
    // read. The limit must equal the size given to the list: with size 20, offset 40 is the start
    // of the third page.
    read: (offset): Promise<CommentPage> =>
      customerRequest('POST', '/comments/search', { ...searchOf(filter.applied), offset, limit: size }),
    size,
  })
  // Supplies the accounts for both the filter and the account column. Until it succeeds the list
  // of accounts is empty, but comments load regardless. The failure notice needs an error without
  // data, so a failed reload leaves the known accounts in use.
  const resources = useQuery({
    queryKey: consoleKey('comments', 'resources', platform),
    queryFn: () => customerRequest('GET', `/comments/resources/${platform}`),
    retry: false,
  })
  const accounts = resources.data?.items ?? []
  const refresh = useConsoleRefresh()
  const mutex = useAlone()
  const [receipt, setReceipt] = useState<CommentReceipt | null>(null)
  const [answering, setAnswering] = useState<Answering | null>(null)
  const [detail, setDetail] = useState<Shown | null>(null)

  // Goes back to the first page as well, since the current offset may lie beyond the end of the
  // new result.
  function search() {
    filter.apply()
    list.first()
  }
  function reset() {
    // Builds the defaults anew, so that a reset after midnight selects the current day and not the
    // one on which the tab was opened.
    filter.apply(defaultCommentFilter(platform))
    list.first()
  }
  function answer(comment: CommentItem, action: Answering['action']) {
    // Drops the previous receipt, so that it can't be taken for the outcome of the reply now being
    // written.
    setReceipt(null)
    setAnswering(answerTo(comment, action))
  }
  // Also serves the answer dialog as onSent. The refresh isn't awaited, so an action can finish
  // before the list has reloaded.
  function told(answer: CommentReceipt) {
    setReceipt(answer)
    void refresh()
  }
  // Failures end here as a toast, so the work passed in may simply throw, and its remaining steps
  // are skipped. For an outdated error the data is refreshed too, because the row still holds the
  // old version and another try would send that again.
  const run = (work: () => Promise<void>) =>
    void mutex.alone(async () => {
      try {
        await work()
      } catch (error) {
        toast.error(cleanBridgeError(error, '操作失败'))
        if (isOutdated(error)) void refresh()
      }
    })
  const interact = ({ id, version }: CommentItem, action: 'fav' | 'like') =>
    run(async () => {
      // Sends the version of the row as it was displayed, along with a new request key for each
      // selection. The text is empty because an interaction carries no message.
      const receipt = await sendAction(id, { expected_version: version, action, text: '' }, newRequestKey())
      told(receipt)
      // Only failed and cancelled count as rejected. Any other status, unknown included, gets the
      // message that the interaction was submitted and awaits its receipt.
      if (isRejected(receipt.status)) toast.error(receiptText(receipt.status))
      else toast.success('互动已提交，等待渠道回执')
    })
  // Asks about the request already made for this comment, so it needs neither a version nor a new
  // request key.
  const query = ({ id }: CommentItem) =>
    run(async () => {
      const receipt = await customerRequest('POST', `/comments/${id}/query`)
      told(receipt)
      // A toast, because the notice above the table may be out of sight.
      toast[isRejected(receipt.status) ? 'error' : 'info'](receiptText(receipt.status))
    })

  const isRedbook = platform === 'xiaohongshu'
  // Built on each render, because the cells read the current accounts and busy flag.
  const columns: Column<CommentItem>[] = [
    {
      title: isRedbook ? '笔记名称' : '视频',
      className: 'words',
      width: '20%',
      cell: comment => (
        <>
          <span title={comment.data.source_title}>{comment.data.source_title || '—'}</span>
          <Button variant="link" onClick={() => setDetail({ comment, what: 'comment' })}>
            查看
          </Button>
        </>
      ),
    },
    {
      title: '评论内容',
      className: 'words two-lines',
      width: '22%',
      cell: ({ data }) => <span title={data.text}>{data.text}</span>,
    },
    {
      title: isRedbook ? '小红书账号' : '视频号',
      className: 'words two-lines',
      width: '10%',
      // Comments carry only the channel's id. The name is a dash while the accounts are loading,
      // or if the account isn't among them.
      cell({ data }) {
        const name = accounts.find(({ id }) => id === data.channel_id)?.name ?? '—'
        return <span title={name}>{name}</span>
      },
    },
    { title: '回复状态', className: 'state', cell: ({ data }) => replyStateLabel(platform, data) },
    {
      title: '评论用户',
      className: 'words',
      width: '13%',
      cell: comment => (
        <Button variant="link" onClick={() => setDetail({ comment, what: 'customer' })}>
          <span className="cut" title={comment.data.customer_name}>
            {comment.data.customer_name}
          </span>
        </Button>
      ),
    },
    ...(isRedbook ? [] : [interactions]),
    {
      title: '评论时间',
      className: 'time',
      // Relies on a space between day and time in the formatted text. Separate spans with a space
      // between them let a narrow column break there.
      cell({ data }) {
        const [day, time] = formatLocalDateTime(data.comment_at).split(' ')
        return (
          <>
            <span>{day}</span> <span>{time}</span>
          </>
        )
      },
    },
    {
      title: '操作',
      // For xiaohongshu this button is the way to reply, as the menu offers replies for wx_video
      // only. It needs the state unreplied, so a comment in the state timeout has no button.
      cell: comment => (
        <span className="beside tools">
          {isRedbook && comment.data.reply_state === 'unreplied' && (
            <Button variant="ghost" size="sm" disabled={mutex.busy} onClick={() => answer(comment, 'private_reply')}>
              回复
            </Button>
          )}
          <CommentMenu
            comment={comment}
            platform={platform}
            busy={mutex.busy}
            onAnswer={action => answer(comment, action)}
            onInteract={action => interact(comment, action)}
            onQuery={() => query(comment)}
          />
        </span>
      ),
    },
  ]

  return (
    <>
      <CommentFilterBar filter={filter} accounts={accounts} onSearch={search} onReset={reset} />
      {resources.error && !resources.data && (
        <Failure
          title="账号暂时无法读取"
          cause={resources.error.message}
          action={
            <Button variant="outline" size="sm" onClick={() => void resources.refetch()}>
              重试
            </Button>
          }
        />
      )}
      {receipt && (
        <p role="status" className={isRejected(receipt.status) ? 'trouble' : undefined}>
          {receiptText(receipt.status)}
        </p>
      )}
      <RecordTable label="评论" list={list} columns={columns} empty="暂无数据" loadingText="加载中…" />
      <SizedFoot {...list} size={size} onSize={setSize} />
      <AnswerDialog answering={answering} mutex={mutex} onClose={() => setAnswering(null)} onSent={told} />
      <DetailDialog detail={detail} onClose={() => setDetail(null)} />
    </>
  )
}

/**
 * Stands outside the component because it depends on no props or state. It is read only during
 * rendering, when the module has been fully evaluated, so it may be defined below its use.
 */
const interactions: Column<CommentItem> = {
  id: 'interactions',
  className: 'state',
  title: (
    <Tooltip>
      <TooltipTrigger asChild>
        <span>视频互动</span>
      </TooltipTrigger>
      <TooltipContent>评论的用户如有视频号，对用户的第一个视频做互动。每个用户可互动1次点赞或点心</TooltipContent>
    </Tooltip>
  ),
  // With only fav_status set the cell reads 已点赞, with both flags 已点赞，已点心. With neither, the joined
  // text is empty and becomes a dash.
  cell: ({ data }) => [data.fav_status && '已点赞', data.like_status && '已点心'].filter(Boolean).join('，') || '—',
}

function DetailDialog({ detail, onClose }: { detail: Shown | null; onClose(): void }) {
  // Whether the dialog is open follows detail, while title and body follow shown, so the body
  // needn't vanish at the moment detail becomes null. The customer panel is keyed by comment id
  // and so starts afresh for another comment.
  const shown = useLastShown(detail)
  const isCustomer = shown?.what === 'customer'
  return (
    <Dialog open={detail !== null} onOpenChange={next => !next && onClose()}>
      <DialogContent aria-describedby={undefined} className={isCustomer ? 'comment-customer' : undefined}>
        <DialogTitle>{isCustomer ? '客户详情' : '评论详情'}</DialogTitle>
        {shown && isCustomer && <CommentCustomerPanel key={shown.comment.id} id={shown.comment.id} />}
        {shown && !isCustomer && (
          <>
            <b>{shown.comment.data.source_title || '—'}</b>
            <blockquote className="quoted">{shown.comment.data.text}</blockquote>
            <p>{shown.comment.data.customer_name}</p>
            <p className="quiet">暂无笔记／视频内容</p>
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

type CommentMenuProps = {
  comment: CommentItem
  platform: CommentPlatform
  busy: boolean
  onAnswer(action: 'public_reply' | 'private_reply'): void
  onInteract(action: 'fav' | 'like'): void
  onQuery(): void
}

/**
 * Selections go to the callbacks, which the table binds to the row's comment. For xiaohongshu the
 * query is the only item.
 */
function CommentMenu({ comment, platform, busy, onAnswer, onInteract, onQuery }: CommentMenuProps) {
  // The two flags are independent: after a fav the like is still offered. A customer without
  // has_finder can be given neither.
  const { customer_name, fav_status, like_status, has_finder } = comment.data
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={`操作 ${customer_name}`}>
          <Ellipsis className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        {platform === 'wx_video' && (
          <>
            <MenuLabel>回复评论</MenuLabel>
            <MenuItem disabled={busy} onSelect={() => onAnswer('public_reply')}>
              评论回复
            </MenuItem>
            <MenuItem disabled={busy} onSelect={() => onAnswer('private_reply')}>
              私信回复
            </MenuItem>
            <MenuSeparator />
            <MenuLabel>用户主页首个视频互动</MenuLabel>
            <MenuItem disabled={busy || fav_status || !has_finder} onSelect={() => onInteract('fav')}>
              点赞
            </MenuItem>
            <MenuItem disabled={busy || like_status || !has_finder} onSelect={() => onInteract('like')}>
              点小心心
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        <MenuItem disabled={busy} onSelect={onQuery}>
          查询原请求
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}
