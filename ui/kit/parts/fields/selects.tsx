/*
 * Gives Radix's select the kit's classes and passes the trigger's props through `useFieldControl`.
 * Root and value are Radix's own, so open state and choice stay with Radix.
 */
import { Check, ChevronDown } from 'lucide-react'
import { Select as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from '../classes.ts'
import { useStaysOpen } from '../over/double-click.ts'
import { useFieldControl } from './fields.tsx'

/** A select whose entries hold more than text. For plain texts `NativeSelect` is lighter. */
export const Select = Radix.Root
export const SelectValue = Radix.Value

/**
 * `className` and `children` are taken out first, so `useFieldControl` gets neither.
 */
export const SelectTrigger = ({ className, children, ...rest }: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger {...useFieldControl(rest)} className={classes('input', 'select-trigger', className)}>
    <span className="cut">{children}</span>
    <Radix.Icon asChild>
      <ChevronDown className="icon" />
    </Radix.Icon>
  </Radix.Trigger>
)

/**
 * A caller can override `position` and `sideOffset`, which precede `rest`. The hook's props come
 * last and win, so the caller's `onPointerDownOutside` is handed to the hook.
 */
export const SelectContent = ({ className, children, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content
      position="popper"
      sideOffset={4}
      {...rest}
      {...useStaysOpen(rest.onPointerDownOutside)}
      className={classes('menu', className)}
    >
      <Radix.Viewport>{children}</Radix.Viewport>
    </Radix.Content>
  </Radix.Portal>
)

/**
 * Radix repeats the content of `ItemText` in the trigger, so the check mark stays outside it.
 */
export const SelectItem = ({ className, children, ...rest }: ComponentProps<typeof Radix.Item>) => (
  <Radix.Item {...rest} className={classes('row', className)}>
    <Radix.ItemText>{children}</Radix.ItemText>
    <Radix.ItemIndicator asChild>
      <Check className="icon push" />
    </Radix.ItemIndicator>
  </Radix.Item>
)
