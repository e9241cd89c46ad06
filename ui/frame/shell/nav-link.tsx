import { createLink, useLocation } from '@tanstack/react-router'
import { type ComponentProps, type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react'
import { isRailLabel } from '#common/navigation-labels.ts'
import { viewCoversPage } from '#ui/kit/desktop/views.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'

/** To where the business helper's view begins: nothing of the page's own tooltip shows beside that view. */
const GAP = 12

/** Where the business helper's view covers the page's tooltips, the main process draws them above it. */
function reportTooltip(tooltip: { label: string; x: number; y: number } | null) {
  // A missing tooltip isn't worth an error message.
  window.dovrelDesktop?.setBusinessHelperTooltip?.(tooltip).catch(() => {})
}

/** The tooltip of a control that shows only its icon. */
export function NavTooltip({ label, enabled, children }: { label: string; enabled: boolean; children: ReactElement }) {
  const control = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  // A tooltip that gets disabled while it is open never reports that it closed.
  if (open && !enabled) setOpen(false)
  const underHelper =
    useLocation({ select: ({ pathname }) => pathname === '/business-helper' }) &&
    enabled &&
    isRailLabel(label) &&
    viewCoversPage()

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of label also removes the old tooltip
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

/** `location` marks the entry above the list that contains the current page. */
type Current = 'page' | 'step' | 'location' | false

type NavEntryProps = {
  label: string
  icon?: ReactNode
  current?: Current
  /** The sidebar is collapsed to a rail of icons. */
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

/**
 * A link in the sidebar. The sidebar decides which link is current, since that doesn't follow from the URL alone.
 */
export const NavLink = createLink(NavAnchor)
