/*
 * Draws the bar above an open conversation: the name, the block and pin buttons and, unless the
 * conversation is closed, the menu for passing it on and the confirmation for ending it. Requests
 * go through `control`, which resolves to true only once the server has made the change, and
 * failures are told there, so the handlers here act on success alone. `inbox.busy` disables the
 * buttons that start a change while another write is running.
 */
import { Pin, PinOff } from 'lucide-react'
import { useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Tool,
} from '#ui/kit/parts/index.ts'
import { CustomerBlockButton } from '../../customers/index.ts'
import { letterOf } from '../list/conversation-row.tsx'
import type { TalkProps } from './talk.tsx'
import type { Control } from './use-control.ts'

/** Who the conversation is with, and what can be done with it as a whole. */
export function TalkHead({ inbox, detail, members, control }: TalkProps & { control: Control }) {
  const { busy, userId } = inbox
  const { name, status, data } = detail.conversation
  // Held here rather than inside the popover, so that `end` can close it after its request.
  const [ending, setEnding] = useState(false)
  // With nobody assigned, the current user counts as the holder and isn't offered to themselves.
  // If u1 is looking and `assigned_to` is u2, u2 is left out and u1 is offered when online.
  const holder = data.assigned_to || userId
  const others = members.filter(({ online, user_id }) => online && user_id !== holder)
  const PinIcon = data.pinned ? PinOff : Pin
  const end = async () => {
    // After a failure the question stays open, so the user can confirm again.
    if (await control('end')) setEnding(false)
  }
  /** Nothing else on the screen shows whose it is now. */
  const pass = async (member_id: string, to: string) => {
    // `member_id` takes the member's `id`, not the `user_id` that the filter above compares.
    if (await control('assign', { member_id })) toast.success(`已转接给${to}`)
  }
  return (
    <header className="beside">
      <span className="avatar" aria-hidden="true">
        {letterOf(name)}
      </span>
      <h2 className="cut" title={name}>
        {name}
      </h2>
      <span className="push" />
      <CustomerBlockButton conversationId={detail.conversation.id} customer={detail.customer} onSaved={inbox.refresh} />
      <Tool
        label={data.pinned ? '取消置顶' : '置顶'}
        disabled={busy}
        onClick={() => void control(data.pinned ? 'unpin' : 'pin')}
      >
        <PinIcon className="icon" />
      </Tool>
      {status !== 'closed' && (
        <>
          <Menu>
            <MenuTrigger asChild>
              <Button variant="outline" size="sm" disabled={busy}>
                转接
              </Button>
            </MenuTrigger>
            <MenuContent align="end">
              {others.map(({ id, name }) => (
                <MenuItem key={id} onSelect={() => void pass(id, name)}>
                  {name}
                </MenuItem>
              ))}
              {others.length === 0 && <MenuItem disabled>暂无在线客服</MenuItem>}
            </MenuContent>
          </Menu>
          <Popover open={ending} onOpenChange={setEnding}>
            <PopoverTrigger asChild>
              <Button variant="outline" size="sm" disabled={busy}>
                结束
              </Button>
            </PopoverTrigger>
            <PopoverContent aria-label="确认结束对话">
              <h3>确认结束对话</h3>
              <p>确定要结束与{name}的对话吗？</p>
              <div className="actions">
                <Button variant="ghost" size="sm" onClick={() => setEnding(false)}>
                  取消
                </Button>
                <Button size="sm" disabled={busy} onClick={end}>
                  确认结束
                </Button>
              </div>
            </PopoverContent>
          </Popover>
        </>
      )}
    </header>
  )
}
