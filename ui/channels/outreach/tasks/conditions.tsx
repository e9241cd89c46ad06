/*
 * Describes how each kind of audience condition is edited and hands these descriptions to the
 * shared condition rows. A kind brings its operators, the value a fresh condition starts with and
 * the control for that value. Values are of unknown type, so the controls turn whatever they get
 * into something they can show.
 */
import {
  MASS_CONDITION_FIELDS,
  MASS_CONDITION_OPERATORS,
  type MassCondition,
  massLimits,
  type OutreachResources,
} from '#common/channels/outreach.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { DateTimeInput, Input, NativeSelect } from '#ui/kit/parts/index.ts'
import { OutreachPicker } from './outreach-picker.tsx'

/**
 * In seconds, like the times of a period.
 */
const DAY = 86_400
/**
 * Pairs each operator with its label; an id without a label is shown as it is.
 */
const operators = (...ids: string[]) => ids.map(id => [id, MASS_CONDITION_OPERATORS[id] ?? id] as const)
const inList = operators('contain', 'not_contain')
const textOperators = operators('eq', 'neq', 'contain', 'not_contain')

/**
 * Has one operator, as "否" already expresses the opposite.
 */
const yesOrNo: ConditionKind<unknown> = {
  operators: operators('eq'),
  fresh: () => true,
  // Anything but a real `true` shows as "否". The select works with texts, so its answer is turned
  // back into a boolean.
  control: ({ value, place, onChange }) => (
    <NativeSelect
      aria-label={`条件值 ${place}`}
      value={String(value === true)}
      onChange={event => onChange(event.target.value === 'true')}
    >
      <option value="true">是</option>
      <option value="false">否</option>
    </NativeSelect>
  ),
}
/**
 * A pair of start and end in seconds since 1970.
 */
const period: ConditionKind<unknown> = {
  operators: operators('range'),
  // Starts with the last 24 hours. `Date.now()` gives milliseconds, hence the division:
  // 1,700,000,000,000 becomes 1,700,000,000, and the start lies 86,400 before it.
  fresh() {
    const now = Date.now() / 1000
    return [now - DAY, now]
  },
  // A value that is no list shows as two zeros. `with` returns a copy, so the condition held by
  // the owner isn't changed in place.
  control({ value, onChange }) {
    const times = Array.isArray(value) ? value.map(Number) : [0, 0]
    return [0, 1].map(index => (
      <DateTimeInput
        key={index}
        aria-label={`日期 ${index + 1}`}
        value={times[index] ?? 0}
        onChange={seconds => onChange(times.with(index, seconds))}
      />
    ))
  },
}
/**
 * Also the fallback for a field without a kind of its own. A fresh one is empty, which the rules
 * refuse for a name.
 */
const words: ConditionKind<unknown> = {
  operators: textOperators,
  fresh: () => '',
  control: ({ value, place, onChange }) => (
    <Input
      aria-label={`条件值 ${place}`}
      placeholder="请输入"
      value={String(value ?? '')}
      onChange={event => onChange(event.target.value)}
    />
  ),
}
/**
 * Made per tag list, since customer tags and WeCom tags have separate ids. A chosen tag that is no
 * longer in the list is labelled as expired.
 */
const tagged = (tags: OutreachResources['tag']): ConditionKind<unknown> => ({
  operators: inList,
  fresh: () => [],
  control: ({ value, onChange }) => (
    <OutreachPicker
      label="请选择标签"
      choices={tags}
      value={Array.isArray(value) ? value.map(String) : []}
      missing="标签已失效"
      onChange={onChange}
    />
  ),
})

type MassConditionsProps = {
  conditions: readonly MassCondition[]
  resources: OutreachResources
  onChange(conditions: MassCondition[]): void
}

/**
 * Starts an added row as a customer tag condition without tags, which the tag check refuses until
 * one is picked.
 */
export function MassConditions({ conditions, resources, onChange }: MassConditionsProps) {
  // Built while rendering because two kinds need the current tags. The keys must match those of
  // `MASS_CONDITION_FIELDS`, or a field gets the plain text input.
  const kinds: Record<string, ConditionKind<unknown>> = {
    customer_tag: tagged(resources.tag),
    name: words,
    is_resource: yesOrNo,
    created_at: period,
    spoken_24h: yesOrNo,
    wecom_tag: tagged(resources.wecom_tag),
  }
  return (
    <ConditionRows
      conditions={conditions}
      fields={Object.entries(MASS_CONDITION_FIELDS).map(([key, name]) => ({ key, name }))}
      kindOf={field => kinds[field] ?? words}
      added={() => ({ field: 'customer_tag', op: 'contain', value: [] })}
      most={massLimits.conditions}
      labels={place => ({ field: `条件字段 ${place}`, operator: `条件运算 ${place}`, remove: '删除条件' })}
      onChange={onChange}
    />
  )
}
