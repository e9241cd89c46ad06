import { ChecklistPicker, NativeSelect } from '#ui/kit/parts/index.ts'
import type { ConditionKind } from './condition-rows.tsx'
import { Options } from './options.tsx'

/** Conditions on customer fields with fixed options. A chosen value that is no longer an option stays visible. */

const offered = (options: readonly string[], chosen: readonly string[]) =>
  [...new Set([...options, ...chosen])].filter(name => name.trim())

type OptionProps<Value> = {
  /** The control's accessible name. */
  label: string
  options: readonly string[]
  value: Value
  onChange(value: Value): void
}

export const OptionSelect = ({ label, options, value, onChange }: OptionProps<string>) => (
  <NativeSelect aria-label={label} value={value} onChange={event => onChange(event.target.value)}>
    <Options first="请选择" options={offered(options, [value]).map(name => [name, name])} />
  </NativeSelect>
)

export const OptionsPicker = ({ label, options, value, onChange }: OptionProps<string[]>) => (
  <ChecklistPicker
    label={label}
    options={offered(options, value).map(name => ({ id: name, name }))}
    value={value}
    most={100}
    onChange={onChange}
  />
)

type Comparison = {
  /** The operators that compare with a whole option; the others look for a part of one in a text. */
  whole: readonly string[]
  labelOf(place: number): string
}

/** The same kind of text field for customers who have one of the options. Without any it stays as it is. */
export const withOptions = <Value,>(
  kind: ConditionKind<Value | string>,
  options: readonly string[] = [],
  { whole, labelOf }: Comparison,
): ConditionKind<Value | string> =>
  options.length === 0
    ? kind
    : {
        ...kind,
        // A part that was searched for is no option, nor is another field's value. An option that a colleague has removed
        // stays.
        renewed: (op, value, before = '') =>
          whole.includes(op) && !whole.includes(before) && !options.includes(String(value)) ? '' : value,
        control: props =>
          whole.includes(props.op) ? (
            <OptionSelect
              label={labelOf(props.place)}
              options={options}
              value={String(props.value ?? '')}
              onChange={props.onChange}
            />
          ) : (
            kind.control(props)
          ),
      }
