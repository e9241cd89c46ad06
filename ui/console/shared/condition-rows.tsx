import './conditions.css'
import { Plus, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { useFormerContent } from './editors/use-former-content.ts'

type Condition<Value = unknown> = { field: string; op: string; value: Value }

/** How a kind of field can be compared; each feature has its own table of kinds. */
export type ConditionKind<Value> = {
  operators: readonly (readonly [op: string, label: string])[]
  /** The initial value when the field is chosen. */
  fresh(op: string): Value
  firstOperator?: string
  /**
   * The value after the operator `before` was changed, or the field if all are alike (without `before`). By default the
   * value is kept.
   */
  renewed?(op: string, value: Value, before?: string): Value
  /** All fields have the same operators: changing the field keeps the value and an operator that was chosen. */
  alike?: boolean
  /** Renders the control for the value; nothing for an operator without a value. */
  control(props: ConditionControlProps<Value>): ReactNode
}
export type ConditionControlProps<Value> = {
  op: string
  value: Value
  /** The condition's position from 1, for accessible names. */
  place: number
  onChange(value: Value): void
}

type ConditionRowsProps<Value> = {
  conditions: readonly Condition<Value>[]
  fields: readonly { key: string; name: string }[]
  kindOf(field: string): ConditionKind<Value>
  onChange(conditions: Condition<Value>[]): void
  /** The condition that "添加条件" adds. */
  added(): Condition<Value>
  most: number
  /** Error messages by the index of the condition. */
  errors?: Readonly<Record<number, string>>
  removeLabel?: string
  /** Shown while no field is chosen. */
  placeholder?: string
  /** The name of a chosen field that no longer exists. */
  missing?: string
  /** Accessible names by the position from 1. */
  labels?(place: number): { field: string; operator: string; remove: string }
}

const firstOperator = <Value,>(kind: ConditionKind<Value>) => kind.firstOperator ?? kind.operators[0]?.[0] ?? ''

/** The condition for a newly chosen field. */
function freshCondition<Value>(field: string, kind: ConditionKind<Value>): Condition<Value> {
  const op = firstOperator(kind)
  return { field, op, value: kind.fresh(op) }
}

/** A list of conditions, each with a field, an operator and a value. */
export function ConditionRows<Value>({
  conditions,
  fields,
  kindOf,
  onChange,
  added,
  most,
  errors = {},
  removeLabel = '删除条件',
  placeholder,
  missing,
  labels = place => ({ field: `条件字段 ${place}`, operator: `条件运算符 ${place}`, remove: removeLabel }),
}: ConditionRowsProps<Value>) {
  const [removals, setRemovals] = useState(0)
  const formerOf = useFormerContent<Condition<Value>>()
  /** The rows below a removed one move up, and what its fields were left with isn't theirs. */
  const keyOf = (index: number, field: string) => `${removals} ${index} ${field}`
  const put = (index: number, condition: Condition<Value>) => onChange(conditions.toSpliced(index, 1, condition))
  function remove(index: number) {
    setRemovals(removals + 1)
    onChange(conditions.toSpliced(index, 1))
  }
  return (
    <div className="conditions">
      <ol>
        {conditions.map((condition, index) => {
          const { field, op, value } = condition
          const kind = kindOf(field)
          const place = index + 1
          const names = labels(place)
          const renewed = (to: ConditionKind<Value>, next: string, before?: string) =>
            to.renewed ? to.renewed(next, value, before) : value
          const changeField = (next: string) => {
            const former = formerOf(keyOf(index, field), condition, keyOf(index, next))
            const to = kindOf(next)
            const kept = op === firstOperator(kind) ? firstOperator(to) : op
            const carried = { field: next, op: kept, value: renewed(to, kept) }
            put(index, kind.alike ? carried : (former ?? freshCondition(next, to)))
          }
          const changeOperator = (next: string) => put(index, { field, op: next, value: renewed(kind, next, op) })
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may be equal, so only the position identifies one
            <li key={index}>
              <NativeSelect aria-label={names.field} value={field} onChange={event => changeField(event.target.value)}>
                {!fields.some(({ key }) => key === field) && (
                  <option value={field}>{field ? (missing ?? field) : placeholder}</option>
                )}
                {fields.map(({ key, name }) => (
                  <option key={key} value={key}>
                    {name}
                  </option>
                ))}
              </NativeSelect>
              <NativeSelect
                aria-label={names.operator}
                value={op}
                onChange={event => changeOperator(event.target.value)}
              >
                {kind.operators.map(([id, label]) => (
                  <option key={id} value={id}>
                    {label}
                  </option>
                ))}
              </NativeSelect>
              <div key={field} className="value">
                {kind.control({ op, value, place, onChange: next => put(index, { field, op, value: next }) })}
              </div>
              <RemoveTool label={names.remove} onClick={() => remove(index)}>
                <X className="icon" />
              </RemoveTool>
              {errors[index] && (
                <p className="small trouble" role="alert">
                  {errors[index]}
                </p>
              )}
            </li>
          )
        })}
      </ol>
      <Button variant="link" disabled={conditions.length >= most} onClick={() => onChange([...conditions, added()])}>
        <Plus className="icon" />
        添加条件
      </Button>
    </div>
  )
}
