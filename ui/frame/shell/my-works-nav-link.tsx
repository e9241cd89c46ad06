/*
 * Renders the sidebar link to the user's works, marked as the current page only when the path is
 * exactly `/my-videos`.
 */
import { useLocation } from '@tanstack/react-router'
import { Clapperboard } from 'lucide-react'
import { NavLink } from './nav-link.tsx'

const label = '我的作品'

/**
 * Collapsed, it has no native title, since `NavLink` then shows a tooltip of its own.
 */
export function MyWorksNavLink({ collapsed }: { collapsed: boolean }) {
  const current = useLocation({ select: ({ pathname }) => pathname === '/my-videos' })
  return (
    <NavLink
      to="/my-videos"
      label={label}
      title={collapsed ? undefined : label}
      icon={<Clapperboard className="icon" />}
      collapsed={collapsed}
      current={current && 'page'}
    />
  )
}
