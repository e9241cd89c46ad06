import { Slot } from 'radix-ui'
import { type ComponentProps, type MouseEvent, useRef } from 'react'
import { classes } from './classes.ts'

export type ButtonVariant = 'default' | 'secondary' | 'outline' | 'destructive' | 'ghost' | 'link'
export type ButtonSize = 'default' | 'sm' | 'lg' | 'icon'
export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant
  size?: ButtonSize
  /** Applies the look to the single child element, such as a link. */
  asChild?: boolean
  /** The work that this button started is running: it shows a spinner, keeps the focus and can't be pressed again. */
  busy?: boolean
}

/** The class names of a button, for the rare element that can't be a `Button`. */
export const buttonVariants = ({
  variant = 'default',
  size = 'default',
}: Pick<ButtonProps, 'variant' | 'size'> = {}) =>
  size === 'icon' && variant === 'ghost'
    ? 'tool'
    : classes('button', variant !== 'default' && variant, size === 'icon' ? 'only-icon' : size !== 'default' && size)

/** A view has one Button of the default variant: its next step. */
export function Button({ variant, size, asChild, busy = false, className, onClick, children, ...rest }: ButtonProps) {
  const Element = asChild ? Slot.Root : 'button'
  /**
   * Ignores the second click of a double click if the work has already ended: it would be done, and paid for, twice.
   */
  const hasRun = useRef<boolean>(null)
  if (hasRun.current === false && (busy || rest.disabled)) hasRun.current = true
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    if (busy || (event.detail > 1 && hasRun.current)) return event.preventDefault()
    hasRun.current = false
    onClick?.(event)
  }
  return (
    <Element
      type={asChild ? undefined : 'button'}
      {...rest}
      className={classes(buttonVariants({ variant, size }), className)}
      aria-busy={busy || undefined}
      aria-disabled={busy || rest['aria-disabled']}
      onClick={press}
    >
      {busy && <Spinner />}
      <Slot.Slottable>{children}</Slot.Slottable>
    </Element>
  )
}

/** Says that something is running; the words beside it say what. */
export const Spinner = ({ className }: { className?: string }) => (
  <span className={classes('spinner', className)} aria-hidden="true" />
)
