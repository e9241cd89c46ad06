import { Popover as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from '../classes.ts'

export const Popover = Radix.Root
export const PopoverTrigger = Radix.Trigger
/** Where the panel opens, if not at its trigger. */
export const PopoverAnchor = Radix.Anchor

/** A small panel beside the button that opens it. Name it with `aria-label`. */
export const PopoverContent = ({ className, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content
      align="end"
      sideOffset={8}
      collisionPadding={16}
      {...rest}
      className={classes('menu', 'popover', 'stack', className)}
    />
  </Radix.Portal>
)
