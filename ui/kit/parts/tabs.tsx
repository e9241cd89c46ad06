import { Tabs as Radix } from 'radix-ui'
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

export const Tabs = Radix.Root
export const TabPanel = Radix.Content

/** A pressed tab is focused by script, which the browser takes for the keyboard's doing: it would draw a frame around it. */
export const Tab = (props: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger
    {...props}
    onMouseDown={({ button, ctrlKey, currentTarget }) => {
      if (button === 0 && !ctrlKey) currentTarget.focus({ focusVisible: false })
    }}
  />
)

/** Views of the same thing, on a line. */
export const TabList = ({ className, ...rest }: ComponentProps<typeof Radix.List>) => (
  <Radix.List {...rest} className={classes('tabs', className)} />
)
