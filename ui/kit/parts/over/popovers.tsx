import { Popover as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from '../classes.ts'
import { keepNewFocus } from './return-focus.ts'

export const Popover = Radix.Root
/** Many users double-click everything: the second click must not close what the first has opened. */
export const PopoverTrigger = ({ onClick, ...rest }: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger
    {...rest}
    onClick={event => {
      onClick?.(event)
      if (event.detail > 1) event.preventDefault()
    }}
  />
)
/** Where the panel opens, if not at its trigger. */
export const PopoverAnchor = Radix.Anchor

/** A small panel beside the button that opens it. Name it with `aria-label`. */
export const PopoverContent = ({ className, onCloseAutoFocus, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content
      align="end"
      sideOffset={8}
      collisionPadding={16}
      {...rest}
      onCloseAutoFocus={keepNewFocus(onCloseAutoFocus)}
      className={classes('menu', 'popover', 'stack', className)}
    />
  </Radix.Portal>
)
