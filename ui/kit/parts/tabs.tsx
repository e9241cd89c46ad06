import { Tabs as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

export const Tabs = Radix.Root
export const Tab = Radix.Trigger
export const TabPanel = Radix.Content

/** Views of the same thing, on a line. */
export const TabList = ({ className, ...rest }: ComponentProps<typeof Radix.List>) => (
  <Radix.List {...rest} className={classes('tabs', className)} />
)
