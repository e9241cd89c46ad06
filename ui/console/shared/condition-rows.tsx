import './conditions.css'
import { Plus, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'

export type Condition<Value = unknown> = { field: string; op: string; value: Value }

/** What a kind of field can be asked. The tables of each subject give them. */
export type ConditionKind<Value> = {
  operators: readonly (readonly [op: string, label: string])[]
  /** What a condition begins with when its field is chosen. */
  fresh(op: string): Value
  firstOperator?: string
  /** What it goes on with under another operator; without it the value stays. */
  renewed?(op: string): Value
  /** All fields are asked alike: another one leaves the operator and the value as they are. */
  alike?: boolean
  /** Draws what the value is given with; nothing for an operator that needs none. */
  control(props: ConditionControlProps<Value>): ReactNode
}
export type ConditionControlProps<Value> = {
  op: string
  value: Value
  /** Its place from 1, for the names of the controls. */
  place: number
  onChange(value: Value): void
}

export type ConditionRowsProps<Value> = {
  conditions: readonly Condition<Value>[]
  fields: readonly { key: string; name: string }[]
  kindOf(field: string): ConditionKind<Value>
  onChange(conditions: Condition<Value>[]): void
  /** What "添加条件" adds. */
  added(): Condition<Value>
  most: number
  /** What is wrong with a condition, by its index. */
  errors?: Readonly<Record<number, string>>
  removeLabel?: string
  /** Stands there while no field is chosen. */
  placeholder?: string
  /** How the controls of a condition are called, by its place from 1. */
  labels?(place: number): { field: string; operator: string; remove: string }
}

/** A condition for a field that has just been chosen. */
export function freshCondition<Value>(field: string, kind: ConditionKind<Value>): Condition<Value> {
  const op = kind.firstOperator ?? kind.operators[0]?.[0] ?? ''
  return { field, op, value: kind.fresh(op) }
}

/** Conditions below each other: a field, how it is compared, and with what. */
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
  labels = place => ({ field: `条件字段 ${place}`, operator: `条件运算符 ${place}`, remove: removeLabel }),
}: ConditionRowsProps<Value>) {
  const put = (index: number, condition: Condition<Value>) => onChange(conditions.toSpliced(index, 1, condition))
  return (
    <div className="conditions">
      <ol>
        {conditions.map((condition, index) => {
          const { field, op, value } = condition
          const kind = kindOf(field)
          const place = index + 1
          const names = labels(place)
          const changeField = (next: string) =>
            put(index, kind.alike ? { ...condition, field: next } : freshCondition(next, kindOf(next)))
          const changeOperator = (next: string) =>
            put(index, { field, op: next, value: kind.renewed ? kind.renewed(next) : value })
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may be alike, and one is its place
            <li key={index}>
              <NativeSelect aria-label={names.field} value={field} onChange={event => changeField(event.target.value)}>
                {!fields.some(({ key }) => key === field) && <option value={field}>{field || placeholder}</option>}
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
              <RemoveTool label={names.remove} onClick={() => onChange(conditions.toSpliced(index, 1))}>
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
