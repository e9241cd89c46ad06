import { ChevronDown, Search } from 'lucide-react'
import { type ComponentProps, createContext, type ReactNode, useContext, useId } from 'react'
import { latestDates } from '#common/latest-dates.ts'
import { classes } from '../classes.ts'

type FieldParts = { id: string; helpId?: string; invalid: boolean }
const FieldContext = createContext<FieldParts | null>(null)

type Named = {
  id?: string
  'aria-label'?: string
  'aria-labelledby'?: string
  'aria-describedby'?: string
  'aria-invalid'?: ComponentProps<'input'>['aria-invalid']
}

/** Adds what the surrounding Field knows about its control: id, help and whether the value is invalid. */
export function useFieldControl<Props extends Named>(props: Props): Props {
  const field = useContext(FieldContext)
  if (!field) return props
  return {
    ...props,
    id: props.id ?? field.id,
    'aria-describedby': props['aria-describedby'] ?? field.helpId,
    'aria-invalid': props['aria-invalid'] ?? (field.invalid || undefined),
  }
}

export type FieldProps = {
  label: ReactNode
  hint?: ReactNode
  /** The error message, shown in place of the hint. */
  error?: ReactNode
  /** The control's id, where the control sets one itself. */
  htmlFor?: string
  className?: string
  children: ReactNode
}

/** A label, its control and one line of help that turns into the error. */
export function Field({ label, hint, error, htmlFor, className, children }: FieldProps) {
  const own = useId()
  const id = htmlFor ?? `${own}control`
  const help = error || hint
  const helpId = help ? `${own}help` : undefined
  return (
    <div className={classes('field', className)}>
      <label htmlFor={id} className="beside">
        {label}
      </label>
      <FieldContext value={{ id, helpId, invalid: Boolean(error) }}>{children}</FieldContext>
      {help && (
        <small id={helpId} role={error ? 'alert' : undefined}>
          {help}
        </small>
      )}
    </div>
  )
}

export const Input = ({ className, ...rest }: ComponentProps<'input'>) => (
  <input
    max={latestDates[rest.type as keyof typeof latestDates]}
    {...useFieldControl(rest)}
    className={classes('input', className)}
  />
)

/** Filters what is below it as the user types. */
export const SearchInput = ({ className, ...rest }: ComponentProps<'input'>) => (
  <span className={classes('search', className)}>
    <Search className="icon" aria-hidden="true" />
    <input type="search" {...useFieldControl(rest)} className="input" />
  </span>
)

export const Textarea = ({ className, ...rest }: ComponentProps<'textarea'>) => (
  <textarea {...useFieldControl(rest)} className={classes('input', className)} />
)

/** The platform's own select; `className` goes on its frame. */
export const NativeSelect = ({ className, ...rest }: ComponentProps<'select'>) => (
  <span className={classes('select', className)}>
    <select data-slot="native-select" {...useFieldControl(rest)} className="input" />
    <ChevronDown className="icon" aria-hidden="true" />
  </span>
)

export type CheckboxProps = Omit<ComponentProps<'input'>, 'onChange' | 'type' | 'children'> & {
  label: ReactNode
  checked: boolean
  onChange(checked: boolean): void
}

/** A choice that is on or off. `role="switch"` is for settings that take effect at once. */
export const Checkbox = ({ label, onChange, className, ...rest }: CheckboxProps) => (
  <label className={classes('check', className)}>
    <input type="checkbox" {...rest} onChange={event => onChange(event.target.checked)} />
    {label}
  </label>
)

export type SliderProps = Omit<ComponentProps<'input'>, 'onChange' | 'type' | 'value' | 'min' | 'max'> & {
  value: number
  min?: number
  max?: number
  onChange(value: number): void
}

/** One value on a track. Name it with `aria-label` or `aria-labelledby`, or put it in a Field. */
export const Slider = ({ value, min = 0, max = 100, onChange, className, style, ...rest }: SliderProps) => {
  const filled = max > min ? ((value - min) / (max - min)) * 100 : 0
  return (
    <input
      type="range"
      {...useFieldControl(rest)}
      min={min}
      max={max}
      value={value}
      className={classes('slider', className)}
      style={{ ...style, ['--value' as string]: `${filled}%` }}
      onChange={event => onChange(event.target.valueAsNumber)}
    />
  )
}
