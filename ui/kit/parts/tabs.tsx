import { Tabs as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

export const Tabs = Radix.Root
export const TabPanel = Radix.Content

/** Radix focuses a pressed tab by script, which the browser takes for keyboard use: it would draw a focus ring. */
export const Tab = (props: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger
    {...props}
    onMouseDown={({ button, ctrlKey, currentTarget }) => {
      if (button === 0 && !ctrlKey) currentTarget.focus({ focusVisible: false })
    }}
  />
)

/** A row of tabs for several views of the same thing. */
export const TabList = ({ className, ...rest }: ComponentProps<typeof Radix.List>) => (
  <Radix.List {...rest} className={classes('tabs', className)} />
)
