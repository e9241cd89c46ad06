import { useLocation } from '@tanstack/react-router'
import { type ReactElement, useEffect, useRef, useState } from 'react'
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
