import { createLink } from '@tanstack/react-router'
import type { ComponentProps, ReactNode } from 'react'
import { NavTooltip } from './nav-tooltip.tsx'

/** `location` is the entry above the list in which the current page stands. */
export type Current = 'page' | 'step' | 'location' | false

export type NavEntryProps = {
  label: string
  icon?: ReactNode
  current?: Current
  /** The sidebar is a rail: only the icon fits. */
  collapsed: boolean
}

type AnchorProps = Omit<ComponentProps<'a'>, 'children'> & NavEntryProps & { disabled?: boolean }

function NavAnchor({ label, icon, current, collapsed, disabled, ...rest }: AnchorProps) {
  return (
    <NavTooltip label={label} enabled={collapsed}>
      <a {...rest} className="row" aria-current={current || undefined}>
        {icon}
        {collapsed ? <span className="only-spoken">{label}</span> : label}
      </a>
    </NavTooltip>
  )
}

/** A link in the sidebar. What is current follows from the sidebar's own rules, not from the address alone. */
export const NavLink = createLink(NavAnchor)
