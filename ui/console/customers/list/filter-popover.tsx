import { ListFilter } from 'lucide-react'
import { useState } from 'react'
import type { CustomerCondition, CustomerConditionField, CustomerResources } from '#common/console/customers.ts'
import {
  Button,
  ChecklistPicker,
  DateTimeInput,
  Input,
  NativeSelect,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Tool,
} from '#ui/kit/parts/index.ts'
import { OptionSelect, OptionsPicker } from '../../shared/condition-options.tsx'
import { type ConditionControlProps, type ConditionKind, ConditionRows } from '../../shared/condition-rows.tsx'

/** The filter conditions for customers. */

type Value = CustomerCondition['value']
type Control = ConditionControlProps<Value>
type Operators = ConditionKind<Value>['operators']

const MONTH = 31 * 24 * 60 * 60
const now = () => Date.now() / 1000

type Range = (string | number)[]
/** Ranges whose end the user hasn't chosen. They end at the moment of filtering. */
const untilNow = new WeakSet<Range>()
const isUntilNow = (value: Value): value is Range => Array.isArray(value) && untilNow.has(value)
function rangeUntilNow(start: number): Range {
  const range = [start, now()]
  untilNow.add(range)
  return range
}
const lastMonth = () => rangeUntilNow(now() - MONTH)

/** The same conditions at this moment. */
export const conditionsNow = (conditions: readonly CustomerCondition[]): CustomerCondition[] =>
  conditions.map(each => (isUntilNow(each.value) ? { ...each, value: rangeUntilNow(Number(each.value[0])) } : each))

const labels = {
  range: '范围',
  gt: '大于',
  lt: '小于',
  eq: '等于',
  neq: '不等于',
  contain: '包含',
  not_contain: '不包含',
  not_exist: '为空',
  exist: '不为空',
}
const operators = (...ops: (keyof typeof labels)[]): Operators => ops.map(op => [op, labels[op]])
const withoutValue = ['exist', 'not_exist']

const textsOf = (value: Value) => (Array.isArray(value) ? value.map(String) : [])

const freshDate = (op: string) => (op === 'range' ? lastMonth() : now())
const dates: ConditionKind<Value> = {
  operators: operators('range', 'gt', 'lt'),
  fresh: freshDate,
  renewed: freshDate,
  control({ op, value, place, onChange }: Control) {
    if (op !== 'range') return <DateTimeInput aria-label={`时间 ${place}`} value={Number(value)} onChange={onChange} />
    const [start = 0, end = 0] = Array.isArray(value) ? value.map(Number) : []
    return (
      <>
        <DateTimeInput
          aria-label={`开始时间 ${place}`}
          value={start}
          onChange={next => onChange(isUntilNow(value) ? rangeUntilNow(next) : [next, end])}
        />
        <DateTimeInput aria-label={`结束时间 ${place}`} value={end} onChange={next => onChange([start, next])} />
      </>
    )
  },
}

/** `missing` is the name of chosen options that no longer exist. */
const several = (label: string, options: readonly { id: string; name: string }[], ops: Operators, missing: string) =>
  ({
    operators: ops,
    fresh: () => [],
    control: ({ value, place, onChange }: Control) => (
      <ChecklistPicker
        label={`${label} ${place}`}
        options={options}
        value={textsOf(value)}
        most={100}
        missing={missing}
        onChange={onChange}
      />
    ),
  }) satisfies ConditionKind<Value>

const flag = (onlyYes: boolean): ConditionKind<Value> => ({
  operators: operators('eq'),
  fresh: () => true,
  control: ({ value, place, onChange }) => (
    <NativeSelect
      aria-label={`条件值 ${place}`}
      value={String(value)}
      onChange={event => onChange(event.target.value === 'true')}
    >
      <option value="true">是</option>
      {!onlyYes && <option value="false">否</option>}
    </NativeSelect>
  ),
})

const choice = (options: readonly string[]): ConditionKind<Value> => ({
  operators: operators('eq', 'neq', 'not_exist', 'exist'),
  fresh: () => '',
  control: ({ op, value, place, onChange }) =>
    !withoutValue.includes(op) && (
      <OptionSelect label={`条件值 ${place}`} options={options} value={String(value)} onChange={onChange} />
    ),
})

const text: ConditionKind<Value> = {
  operators: operators('eq', 'neq', 'contain', 'not_contain', 'not_exist', 'exist'),
  fresh: () => '',
  control: ({ op, value, place, onChange }) =>
    !withoutValue.includes(op) && (
      <Input
        aria-label={`条件值 ${place}`}
        placeholder="请输入"
        maxLength={2000}
        value={Array.isArray(value) ? value.join('、') : String(value)}
        onChange={event => onChange(event.target.value)}
      />
    ),
}

export function conditionKind(
  field: CustomerConditionField | undefined,
  { tag, channel }: Pick<CustomerResources, 'tag' | 'channel'>,
): ConditionKind<Value> {
  const options = field?.options ?? []
  switch (field?.type) {
    case 'date':
      return dates
    case 'bool':
      return flag(field.key === 'manual_tag_resource')
    case 'id':
      return { ...text, operators: operators('eq') }
    case 'select':
      return choice(options)
    case 'tags':
      return several('顾客标签', tag, operators('contain', 'not_contain'), '标签已失效')
    case 'multi':
      return {
        operators: operators('contain', 'not_contain'),
        fresh: () => [],
        control: ({ value, place, onChange }) => (
          <OptionsPicker
            label={`${field.name} ${place}`}
            options={options}
            value={textsOf(value)}
            onChange={onChange}
          />
        ),
      }
    case 'channel':
      return several('渠道', channel, operators('eq', 'neq', 'contain', 'not_contain'), '账号已失效')
    default:
      return text
  }
}

export const initialConditions = (): CustomerCondition[] => [{ field: 'created_at', op: 'range', value: lastMonth() }]
const addedCondition = (): CustomerCondition => ({ field: 'remark_name', op: 'eq', value: '' })

/** The error messages by the index of their condition. */
export function conditionErrors(conditions: readonly CustomerCondition[]): Record<number, string> {
  const isMissing = ({ op, value }: CustomerCondition) =>
    !withoutValue.includes(op) && (value === '' || (Array.isArray(value) && value.length === 0))
  return Object.fromEntries(conditions.flatMap((each, index) => (isMissing(each) ? [[index, '此项不能为空']] : [])))
}

const MOST = 20

type CustomerFilterPopoverProps = {
  /** Undefined until they have been fetched. */
  resources: CustomerResources | undefined
  conditions: CustomerCondition[]
  /** The number of matching customers; undefined while no filter is applied. */
  found: number | undefined
  onChange(conditions: CustomerCondition[]): void
  onApply(conditions: CustomerCondition[]): void
  onReset(): void
}

export function CustomerFilterPopover(props: CustomerFilterPopoverProps) {
  const { resources, conditions, found, onChange, onApply, onReset } = props
  const [open, setOpen] = useState(false)
  const [errors, setErrors] = useState<Record<number, string>>({})
  const turn = (next: boolean) => {
    setErrors({})
    setOpen(next)
    if (next) onChange(conditionsNow(conditions))
  }
  function apply() {
    const wrong = conditionErrors(conditions)
    setErrors(wrong)
    if (Object.keys(wrong).length > 0) return
    onApply(conditionsNow(conditions))
    turn(false)
  }
  return (
    <Popover open={open} onOpenChange={turn}>
      <PopoverTrigger asChild disabled={!resources}>
        <Tool
          className="customer-filter"
          label="过滤选项"
          tip={found === undefined ? undefined : `筛选结果 ${found} 条`}
          data-active={found !== undefined || undefined}
        >
          <ListFilter className="icon" />
          {found !== undefined && <span>{found}</span>}
        </Tool>
      </PopoverTrigger>
      {resources && (
        <PopoverContent className="customer-conditions" align="start" aria-label="顾客筛选">
          <header>
            <h2>顾客筛选</h2>
            <p className="small quiet">符合以下所有条件</p>
          </header>
          <ConditionRows
            conditions={conditions}
            fields={resources.fields}
            missing="字段已失效"
            kindOf={key =>
              conditionKind(
                resources.fields.find(field => field.key === key),
                resources,
              )
            }
            onChange={next => {
              setErrors({})
              onChange(next as CustomerCondition[])
            }}
            added={addedCondition}
            most={MOST}
            errors={errors}
          />
          <footer className="actions">
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                setErrors({})
                onReset()
              }}
            >
              重置
            </Button>
            <Button size="sm" onClick={apply}>
              筛选
            </Button>
          </footer>
        </PopoverContent>
      )}
    </Popover>
  )
}
