import { Check } from 'lucide-react'
import { DropdownMenu as Radix } from 'radix-ui'
import { type ComponentProps, useRef } from 'react'
import { classes } from '../classes.ts'

/** As long as the systems take a second press for one half of a double one. */
const DOUBLE_PRESS_MS = 500

type Outside = CustomEvent<{ originalEvent: PointerEvent }>

/** A menu covers its own button: the second press would fall beside the menu that the first has opened, and close it. */
export function useStaysOpen(onPointerDownOutside?: (event: Outside) => void) {
  const openedAt = useRef(0)
  const opened = useRef<Element>(null)
  return {
    ref(panel: Element | null) {
      // Drawn again, an open menu is told of anew.
      if (!panel || panel === opened.current) return
      opened.current = panel
      openedAt.current = performance.now()
    },
    onPointerDownOutside(event: Outside) {
      if (event.detail.originalEvent.timeStamp - openedAt.current < DOUBLE_PRESS_MS) event.preventDefault()
      else onPointerDownOutside?.(event)
    },
  }
}

export const Menu = Radix.Root
export const MenuTrigger = Radix.Trigger

export const MenuContent = ({ className, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content
      sideOffset={4}
      {...rest}
      {...useStaysOpen(rest.onPointerDownOutside)}
      className={classes('menu', className)}
    />
  </Radix.Portal>
)

/** One entry. `asChild` makes its child, such as a link, the entry; `destructive` marks what removes something. */
export const MenuItem = ({
  className,
  destructive,
  ...rest
}: ComponentProps<typeof Radix.Item> & { destructive?: boolean }) => (
  <Radix.Item {...rest} className={classes('row', destructive && 'danger', className)} />
)
/** One of several that can be on; the menu stays open. */
export const MenuCheckItem = ({ className, children, ...rest }: ComponentProps<typeof Radix.CheckboxItem>) => (
  <Radix.CheckboxItem onSelect={event => event.preventDefault()} {...rest} className={classes('row', className)}>
    {children}
    <Radix.ItemIndicator asChild>
      <Check className="icon push" />
    </Radix.ItemIndicator>
  </Radix.CheckboxItem>
)
export const MenuLabel = ({ className, ...rest }: ComponentProps<typeof Radix.Label>) => (
  <Radix.Label {...rest} className={classes('label', className)} />
)
export const MenuSeparator = (props: ComponentProps<typeof Radix.Separator>) => (
  <Radix.Separator {...props} asChild>
    <hr />
  </Radix.Separator>
)
