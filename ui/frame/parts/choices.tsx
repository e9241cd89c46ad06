/*
 * Dresses Radix's select and tabs in the house classes. Radix keeps the state and shares it by
 * context, so the parts work only inside their own root, Select or Tabs.
 */
import { Check, ChevronDown } from 'lucide-react'
import { Select as RadixSelect, Tabs as RadixTabs } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'
import { useFieldControl } from './fields.tsx'

/** A select whose entries can hold more than text. For plain texts `NativeSelect` is lighter. */
export const Select = RadixSelect.Root
export const SelectValue = RadixSelect.Value

/**
 * The props pass through useFieldControl before they are spread; className comes last, so the
 * house classes stay.
 */
export const SelectTrigger = ({ className, children, ...rest }: ComponentProps<typeof RadixSelect.Trigger>) => (
  <RadixSelect.Trigger {...useFieldControl(rest)} className={classes('input', 'select-trigger', className)}>
    <span className="cut">{children}</span>
    <RadixSelect.Icon asChild>
      <ChevronDown className="icon" />
    </RadixSelect.Icon>
  </RadixSelect.Trigger>
)

/**
 * `position` and `sideOffset` stand before the spread, so a caller can override them; the offset
 * counts only with "popper".
 */
export const SelectContent = ({ className, children, ...rest }: ComponentProps<typeof RadixSelect.Content>) => (
  <RadixSelect.Portal>
    <RadixSelect.Content position="popper" sideOffset={4} {...rest} className={classes('menu', className)}>
      <RadixSelect.Viewport>{children}</RadixSelect.Viewport>
    </RadixSelect.Content>
  </RadixSelect.Portal>
)

/**
 * Radix copies what is in ItemText into SelectValue once chosen. The tick stays outside it, or it
 * would show in the trigger too. Radix refuses an empty string as `value`.
 */
export const SelectItem = ({ className, children, ...rest }: ComponentProps<typeof RadixSelect.Item>) => (
  <RadixSelect.Item {...rest} className={classes('row', className)}>
    <RadixSelect.ItemText>{children}</RadixSelect.ItemText>
    <RadixSelect.ItemIndicator className="push">
      <Check className="icon" />
    </RadixSelect.ItemIndicator>
  </RadixSelect.Item>
)

/**
 * A Tab opens the TabPanel with the same `value`; Radix unmounts the content of the others unless
 * forced.
 */
export const Tabs = RadixTabs.Root
export const TabPanel = RadixTabs.Content
export const Tab = RadixTabs.Trigger
export const TabList = ({ className, ...rest }: ComponentProps<typeof RadixTabs.List>) => (
  <RadixTabs.List {...rest} className={classes('tabs', className)} />
)
