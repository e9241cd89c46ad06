import { Check } from 'lucide-react'
import { DropdownMenu as Radix } from 'radix-ui'
import { type ComponentProps, useRef } from 'react'
import { classes } from '../classes.ts'
import { keepNewFocus } from './return-focus.ts'

/** The systems' usual interval of a double click. */
const DOUBLE_PRESS_MS = 500

type Outside = CustomEvent<{ originalEvent: PointerEvent }>

/**
 * A menu covers its own button, so the second click of a double click counts as one outside the menu: it must not close
 * it.
 */
export function useStaysOpen(onPointerDownOutside?: (event: Outside) => void) {
  const openedAt = useRef(0)
  const opened = useRef<Element>(null)
  return {
    ref(panel: Element | null) {
      // React calls the ref again on every render.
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
      collisionPadding={8}
      {...rest}
      {...useStaysOpen(rest.onPointerDownOutside)}
      onCloseAutoFocus={keepNewFocus(rest.onCloseAutoFocus)}
      className={classes('menu', className)}
    />
  </Radix.Portal>
)

/** An entry. `asChild` makes its child, such as a link, the entry; `destructive` marks one that removes something. */
export const MenuItem = ({
  className,
  destructive,
  ...rest
}: ComponentProps<typeof Radix.Item> & { destructive?: boolean }) => (
  <Radix.Item {...rest} className={classes('row', destructive && 'danger', className)} />
)
/** An entry that is on or off; the menu stays open. */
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
