import { Tooltip as Radix } from 'radix-ui'
import { type ComponentProps, createContext, useContext, useState } from 'react'
import { Button, type ButtonProps } from '../buttons.tsx'
import { classes } from '../classes.ts'

const Provided = createContext(false)

/** Lets neighbouring tips follow each other without a wait. */
export const TooltipProvider = ({ children, ...rest }: ComponentProps<typeof Radix.Provider>) => (
  <Radix.Provider {...rest}>
    <Provided value={true}>{children}</Provided>
  </Radix.Provider>
)

export const Tooltip = (props: ComponentProps<typeof Radix.Root>) => {
  const tip = <Radix.Root {...props} />
  return useContext(Provided) ? tip : <Radix.Provider>{tip}</Radix.Provider>
}

/** Shows its tip for the pointer and the keyboard, not when a closing menu or dialog hands the focus back. */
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
  /** Its name, which is also its tip. */
  label: string
  /** Where the tip says something else than the name. */
  tip?: string
}

/** A button that is only an icon. */
export function Tool({ label, tip, variant = 'ghost', ...rest }: ToolProps) {
  const [shown, setShown] = useState(false)
  // Ended, not only hidden: it would come back over the dialog that the menu opens, and take its Escape.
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

/** Takes a row away. The next one then lies under the pointer, and isn't meant by the second press of a double click. */
export const RemoveTool = ({ onClick, ...rest }: ToolProps) => (
  <Tool {...rest} onClick={event => event.detail < 2 && onClick?.(event)} />
)
