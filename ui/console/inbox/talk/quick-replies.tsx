import { memo, type RefObject, useState } from 'react'
import { Button, oneStop, Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'
import { openingOf } from '../../materials/messages.ts'
import { useResourceQuery } from '../use-inbox.ts'
import type { QuickReply } from './conversation-actions.ts'

type QuickRepliesProps = {
  open: boolean
  onOpen(open: boolean): void
  disabled: boolean
  /** The text after the "/" in the composer. */
  search: string
  /** The reply whose outcome is unclear: choosing it again queries the outcome. */
  unclear: string | undefined
  onChoose(reply: QuickReply, byKeyboard: boolean): void
  /** The composer's text field, which keeps the focus. */
  box: RefObject<HTMLTextAreaElement | null>
}

/** Memoised, since formatted text has to be parsed for it. Rendered only while the list is open. */
const Opening = memo(({ data }: Pick<QuickReply, 'data'>) => <span className="cut quiet">{openingOf(data)}</span>)

/** Canned replies, opened by a button or by typing "/" at the beginning. */
export function QuickReplies(props: QuickRepliesProps) {
  const { open, onOpen, disabled, unclear, onChoose, box } = props
  // The list keeps its entries while it fades out: the search leaves the field with the choice.
  const [search, setSearch] = useState(props.search)
  if (open && search !== props.search) setSearch(props.search)
  const { data, error, refetch } = useResourceQuery<QuickReply>('quick_reply')
  const wanted = search.toLowerCase()
  const shown = data?.items.filter(({ name }) => name.toLowerCase().includes(wanted)) ?? []
  const isTyping = () => document.activeElement === box.current
  return (
    <Popover open={open} onOpenChange={onOpen}>
      <PopoverAnchor virtualRef={box as RefObject<HTMLTextAreaElement>} />
      <PopoverTrigger asChild>
        <Button variant="ghost" size="sm" disabled={disabled}>
          快捷回复 /
        </Button>
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="start"
        className="quick-replies"
        aria-label="快捷回复"
        onOpenAutoFocus={event => isTyping() && event.preventDefault()}
        onCloseAutoFocus={event => {
          event.preventDefault()
          box.current?.focus()
        }}
        onInteractOutside={event => event.target === box.current && event.preventDefault()}
      >
        {data ? (
          shown.length === 0 && <p className="quiet">暂无快捷回复{search && '。要把这段话发给顾客，请点“发送”'}</p>
        ) : error ? (
          <p className="beside small trouble" role="alert">
            {error.message}
            <Button variant="link" className="small" onClick={() => void refetch()}>
              重试
            </Button>
          </p>
        ) : (
          <p className="quiet">正在加载快捷回复…</p>
        )}
        <div ref={oneStop}>
          {shown.map(reply => (
            <button
              key={reply.id}
              type="button"
              className="row"
              onClick={({ detail }) => onChoose(reply, detail === 0)}
            >
              <span className="words">
                <b className="cut">{reply.name}</b>
                <Opening data={reply.data} />
              </span>
              {reply.id === unclear && <span className="badge">查询原请求</span>}
            </button>
          ))}
        </div>
      </PopoverContent>
    </Popover>
  )
}
