/*
 * Passes the Radix tooltip parts on under local names and styles the content.
 */
import { Tooltip as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

export const TooltipProvider = Radix.Provider
export const Tooltip = Radix.Root
export const TooltipTrigger = Radix.Trigger

/**
 * sideOffset precedes the spread, so callers can replace it; className follows it, so theirs joins
 * "tip".
 */
export const TooltipContent = ({ className, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content sideOffset={4} {...rest} className={classes('tip', className)} />
  </Radix.Portal>
)
