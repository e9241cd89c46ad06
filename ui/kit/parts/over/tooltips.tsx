import { Tooltip as Radix } from 'radix-ui'
import { type ComponentProps, createContext, useContext, useState } from 'react'
import { Button, type ButtonProps } from '../buttons.tsx'
import { classes } from '../classes.ts'

const Provided = createContext(false)

/** Shares the delay: next to a tooltip that was just shown the following one appears at once. */
export const TooltipProvider = ({ children, ...rest }: ComponentProps<typeof Radix.Provider>) => (
  <Radix.Provider {...rest}>
    <Provided value={true}>{children}</Provided>
  </Radix.Provider>
)

export const Tooltip = (props: ComponentProps<typeof Radix.Root>) => {
  const tip = <Radix.Root {...props} />
  return useContext(Provided) ? tip : <Radix.Provider>{tip}</Radix.Provider>
}

/** Opens for the pointer and for keyboard focus, but not when a closing menu or dialog returns the focus. */
export const TooltipTrigger = (props: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger
    {...props}
    onFocus={event => {
      props.onFocus?.(event)
      if (!event.currentTarget.matches(':focus-visible')) event.preventDefault()
    }}
  />
)

export const TooltipContent = ({ className, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content sideOffset={4} collisionPadding={8} {...rest} className={classes('tip', className)} />
  </Radix.Portal>
)

export type ToolProps = Omit<ButtonProps, 'aria-label' | 'size' | 'asChild'> & {
  /** The accessible name, which is also the tooltip. */
  label: string
  /** A tooltip that differs from the name. */
  tip?: string
}

/** A button that is only an icon. */
export function Tool({ label, tip, variant = 'ghost', ...rest }: ToolProps) {
  const [shown, setShown] = useState(false)
  // Closed, not only hidden: it would reappear over the dialog that the menu opens, and take its Escape.
  if (shown && rest['aria-expanded']) setShown(false)
  return (
    <Tooltip open={shown} onOpenChange={setShown}>
      <TooltipTrigger asChild>
        {/* A tip that says only the name needn't be spoken twice. */}
        <Button
          {...rest}
          variant={variant}
          size="icon"
          aria-label={label}
          {...(!tip && { 'aria-describedby': rest['aria-describedby'] })}
        />
      </TooltipTrigger>
      <TooltipContent>{tip ?? label}</TooltipContent>
    </Tooltip>
  )
}

/** Removes a row. The next row then lies under the pointer, so the second click of a double click is ignored. */
export const RemoveTool = ({ onClick, ...rest }: ToolProps) => (
  <Tool {...rest} onClick={event => event.detail < 2 && onClick?.(event)} />
)
