/*
 * Renders the sidebar button for the user's own pages and the menu it opens. Some entries are
 * router links, while contact, tour and settings call back into the parent, and the update check
 * and signing out run from here. A callback from the parent isn't called on selection: it waits in
 * a ref until the menu has closed. Signing out asks two guards first, then ends the session, then
 * goes to the start page.
 */
import { createLink, useRouter } from '@tanstack/react-router'
import { Compass, FolderHeart, Gift, Headset, LogOut, RefreshCw, Settings, UserRound } from 'lucide-react'
import { type ComponentProps, type RefObject, useRef } from 'react'
import { mayLeave } from '#ui/kit/navigation.ts'
import { tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { Menu, MenuContent, MenuItem, MenuLabel, MenuSeparator, MenuTrigger } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { mayEndPosters } from '#ui/posters/poster-page.ts'
import { NavTooltip } from './nav-link.tsx'

/**
 * `current` and `disabled` are taken out before the rest is spread, because an anchor has no such
 * attributes; they become ARIA states instead.
 */
type MenuAnchorProps = ComponentProps<'a'> & { current: boolean; disabled?: boolean }

/**
 * `createLink` adds the router's typed `to` and `search` to the plain anchor. The role stands
 * after the spread, so it wins over one that is passed in. False states become `undefined`, which
 * leaves the attribute out.
 */
const MenuLink = createLink(({ current, disabled, ...rest }: MenuAnchorProps) => (
  <a {...rest} role="menuitem" aria-disabled={disabled || undefined} aria-current={current ? 'page' : undefined} />
))

type UserMenuProps = {
  path: string
  collapsed: boolean
  shellBusy: boolean
  loading: boolean
  button: RefObject<HTMLButtonElement | null>
  onOpenTour(): void
  onOpenContact(): void
  onOpenSettings(): void
}

/**
 * The three `onOpen…` callbacks are gathered in `open`, apart from the values that the markup
 * reads.
 */
export function UserMenu({ path, collapsed, shellBusy, loading, button, ...open }: UserMenuProps) {
  const { user, logout } = useSession()
  // Dialogs open after the menu has closed: otherwise both would fight for the focus.
  const next = useRef<(() => void) | null>(null)
  // Only stores the callback. Choosing 设置, for example, puts `onOpenSettings` into `next`; the
  // menu closes, and `onCloseAutoFocus` then calls it.
  const afterwards = (run: () => void) => () => {
    next.current = run
  }
  const router = useRouter()
  // The guards run in turn: if the first refuses, the second isn't asked and the session stays.
  const signOut = async () => {
    // Signing out discards unsaved work, so the screen's navigation blockers run first.
    if (!(await mayLeave('/')) || !(await mayEndPosters())) return
    try {
      await tellWhile('正在退出登录…', logout())
    } catch {
      // Returning here keeps the user on the present screen, since the session may not have ended.
      return void toast.error('退出失败，请检查网络后重试')
    }
    // The URL may contain the id of a record that the next account doesn't have.
    await router.navigate({ to: '/' })
  }
  const name = user?.phone_masked ?? '界面预览'
  // Compares whole paths, so the trigger is marked as current on exactly these three pages.
  const own = ['/account', '/my-referral', '/my-context'].includes(path)
  return (
    <Menu>
      <NavTooltip label="我的" enabled={collapsed}>
        <MenuTrigger
          ref={button}
          className="row me"
          aria-label={collapsed ? '我的' : undefined}
          aria-current={own || undefined}
        >
          <span className="avatar">
            <UserRound className="icon" />
          </span>
          {!collapsed && (
            <span>
              <b>我的</b>
              <small className="quiet">{name}</small>
            </span>
          )}
        </MenuTrigger>
      </NavTooltip>
      <MenuContent
        side="right"
        align="end"
        onCloseAutoFocus={() => {
          // Cleared after the call; otherwise closing the menu later without a choice would open
          // the same dialog again.
          next.current?.()
          next.current = null
        }}
      >
        <MenuLabel>{name}</MenuLabel>
        <MenuSeparator />
        <MenuItem asChild>
          <MenuLink to="/my-context" search={{}} current={path === '/my-context'}>
            <FolderHeart className="icon" />
            我的资料
          </MenuLink>
        </MenuItem>
        <MenuItem asChild disabled={shellBusy}>
          <MenuLink to="/my-referral" disabled={shellBusy} current={path === '/my-referral'}>
            <Gift className="icon" />
            推广与奖励
          </MenuLink>
        </MenuItem>
        <MenuItem onSelect={afterwards(open.onOpenContact)}>
          <Headset className="icon" />
          联系客服
        </MenuItem>
        <MenuSeparator />
        <MenuItem disabled={shellBusy || loading} onSelect={afterwards(open.onOpenTour)}>
          <Compass className="icon" />
          新手引导
        </MenuItem>
        <MenuItem asChild>
          <MenuLink to="/account" current={path === '/account'}>
            <UserRound className="icon" />
            账号信息
          </MenuLink>
        </MenuItem>
        <MenuItem onSelect={afterwards(open.onOpenSettings)}>
          <Settings className="icon" />
          设置
        </MenuItem>
        <MenuItem onSelect={checkForUpdate}>
          <RefreshCw className="icon" />
          检查更新
        </MenuItem>
        <MenuSeparator />
        <MenuItem disabled={!user} onSelect={signOut}>
          <LogOut className="icon" />
          退出登录
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}

/** The update dialog shows the result. A program that runs from its sources doesn't check for updates. */
function checkForUpdate() {
  const desktop = window.dovrelDesktop
  // Covers both a page without the desktop bridge and a bridge that lacks this method.
  if (!desktop?.checkForUpdate) return void toast.info('请在桌面客户端检查更新')
  tellWhile('正在检查更新…', desktop.checkForUpdate()).then(
    ({ status }) => status === 'idle' && toast.info('当前为开发版本，不检查更新'),
    () => toast.error('暂时无法检查更新，请稍后重试'),
  )
}
