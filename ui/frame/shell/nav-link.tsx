import { createLink, useLocation } from '@tanstack/react-router'
import { type ComponentProps, type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react'
import { isRailLabel } from '#common/navigation-labels.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'

const GAP = 8

/** The business helper's own view lies over the page's tooltips, so the main process draws them there once more. */
function reportTooltip(tooltip: { label: string; x: number; y: number } | null) {
  // A tooltip that stays away isn't worth a word.
  window.dovrelDesktop?.setBusinessHelperTooltip?.(tooltip).catch(() => {})
}

/** The name of a control of which only the icon is seen. */
export function NavTooltip({ label, enabled, children }: { label: string; enabled: boolean; children: ReactElement }) {
  const control = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  // One that may not open never reports that it closed.
  if (open && !enabled) setOpen(false)
  const underHelper =
    useLocation({ select: ({ pathname }) => pathname === '/business-helper' }) && enabled && isRailLabel(label)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another label takes the copy of the old one away, too.
  useEffect(() => (underHelper ? () => reportTooltip(null) : undefined), [underHelper, label])

  function change(next: boolean) {
    setOpen(next)
    if (!underHelper || !control.current) return
    const { right, top, height } = control.current.getBoundingClientRect()
    reportTooltip(next ? { label, x: right + GAP, y: top + height / 2 } : null)
  }

  return (
    <Tooltip open={open} onOpenChange={change} disableHoverableContent>
      <TooltipTrigger asChild ref={control}>
        {children}
      </TooltipTrigger>
      <TooltipContent side="right" sideOffset={GAP}>
        {label}
      </TooltipContent>
    </Tooltip>
  )
}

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
