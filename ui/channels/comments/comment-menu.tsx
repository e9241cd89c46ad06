/*
 * Offers the actions for one comment behind an icon button and reports the selected one to the
 * owner, without sending a request itself. Replies and video interactions appear for wx_video
 * only, while the query item is there for either platform. The busy flag disables the items, but
 * not the button that opens the menu.
 */
import { Ellipsis } from 'lucide-react'
import type { CommentItem, CommentPlatform } from '#common/channels/comments.ts'
import { Button, Menu, MenuContent, MenuItem, MenuLabel, MenuSeparator, MenuTrigger } from '#ui/kit/parts/index.ts'

type CommentMenuProps = {
  comment: CommentItem
  platform: CommentPlatform
  busy: boolean
  onAnswer(action: 'public_reply' | 'private_reply'): void
  onInteract(action: 'fav' | 'like'): void
  onQuery(): void
}

export function CommentMenu({ comment, platform, busy, onAnswer, onInteract, onQuery }: CommentMenuProps) {
  // Either interaction has its own flag, so a comment with fav_status set can still be given a
  // like. Without has_finder both are disabled, whatever the flags say.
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
