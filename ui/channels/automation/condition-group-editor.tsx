/*
 * Edits a group of conditions: whether any or all of them must hold, and the rows of field,
 * operator and value. `ConditionRows` draws the rows and asks `conditionKind` for what suits a
 * field: its operators, the value to begin with and the input. That input is chosen by the field's
 * type, then replaced or extended if the field brings its own options. Values are stored as a
 * boolean, a text, a number or a list, so the helpers here convert between that and what each
 * input needs. Only half-typed text is kept locally; everything else is reported to the parent at
 * once.
 */
import { useState } from 'react'
import type { AutomationConditionGroup, AutomationResources, ConditionValue } from '#common/channels/flows/records.ts'
import {
  automationLimits,
  booleanLabels,
  type ConditionFieldType,
  conditionFieldType,
  conditionOperators,
  MESSAGE_FIELD,
  needsNoValue,
} from '#common/channels/flows/vocabularies.ts'
import type { CustomerConditionField } from '#common/console/customers.ts'
import { OptionsPicker, withOptions } from '#ui/console/shared/condition-options.tsx'
import { type ConditionControlProps, type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { ChecklistPicker, DateTimeInput, Input, NativeSelect, onEnter, onLeave } from '#ui/kit/parts/index.ts'
import './condition-group.css'
import { automationCondition } from '#common/channels/flows/factories.ts'
import { KeywordTags } from '#ui/console/shared/keywords.tsx'
import { accountsApart, useTagsApart } from '#ui/console/shared/namesakes.ts'
import { Options } from '#ui/console/shared/options.tsx'

/**
 * `group` is replaced as a whole on each change, to either its mode or its items.
 */
type ConditionGroupEditorProps = {
  group: AutomationConditionGroup
  onChange(group: AutomationConditionGroup): void
  resources: Pick<AutomationResources, 'fields' | 'channel' | 'tag'>
  /** Only the message's text can be tested. */
  ofMessage?: boolean
}

/**
 * Has the same shape as the shop's fields, so the rows need no special case for messages.
 */
const messageFields: CustomerConditionField[] = [{ key: MESSAGE_FIELD, name: '消息内容', type: 'string' }]
/**
 * The field of a newly added condition, provided that the fields contain it.
 */
const FIRST_FIELD = 'remark_name'

export function ConditionGroupEditor({ group, onChange, resources, ofMessage = false }: ConditionGroupEditorProps) {
  // Only the displayed name of `dialog_source` changes. Its key, which conditions are stored
  // under, stays the same.
  const fields = ofMessage
    ? messageFields
    : resources.fields.map(field => (field.key === 'dialog_source' ? { ...field, name: '对话来源' } : field))
  const tag = useTagsApart(resources.tag)
  const isKnown = fields.some(({ key }) => key === FIRST_FIELD)
  // Falls back to the first field there is, which for a message is its text. Without any fields
  // the key is still `remark_name`, so that a new condition has one.
  const firstField = isKnown ? FIRST_FIELD : (fields[0]?.key ?? FIRST_FIELD)
  return (
    <div className="condition-group">
      <p className="beside">
        满足条件
        <NativeSelect
          aria-label="满足条件"
          value={group.mode}
          onChange={({ target }) => onChange({ ...group, mode: target.value === 'all' ? 'all' : 'any' })}
        >
          <Options
            options={[
              ['any', '任一条件'],
              ['all', '满足所有条件'],
            ]}
          />
        </NativeSelect>
      </p>
      <ConditionRows
        conditions={group.items}
        fields={fields}
        kindOf={key =>
          conditionKind(
            key,
            fields.find(field => field.key === key),
            { channel: resources.channel, tag },
          )
        }
        added={() => automationCondition(firstField, 'eq', '')}
        most={automationLimits.conditions}
        labels={place => ({
          field: `条件字段 ${place}`,
          operator: `条件运算符 ${place}`,
          remove: `移除条件 ${place}`,
        })}
        onChange={items => onChange({ ...group, items })}
      />
    </div>
  )
}

/** The operators, defaults and inputs for each type of field. */

type Kind = ConditionKind<ConditionValue>
type ControlProps = ConditionControlProps<ConditionValue>

/**
 * Seconds, like the times below.
 */
const DAY = 86_400
/**
 * Dates are stored as whole Unix seconds, whereas `Date.now()` gives milliseconds.
 */
const now = () => Math.floor(Date.now() / 1000)
/**
 * The start and end of a period that ends now: `lastDays(1)` starts 86400 seconds ago.
 */
const lastDays = (days: number) => [now() - days * DAY, now()]
/**
 * After a change of operator or field the value may not be a list, and then it counts as an empty
 * one.
 */
const listOf = (value: ConditionValue): readonly (string | number)[] => (Array.isArray(value) ? value : [])

function DateControl({ op, value, place, onChange }: ControlProps) {
  // A range has two times even if the stored list is shorter: `[100]` becomes `[100, 0]`. A single
  // value that isn't a number becomes 0.
  const times = op === 'range' ? [0, 1].map(index => Number(listOf(value)[index] ?? 0)) : [Number(value) || 0]
  // Changing one end keeps the other: with `[100, 200]`, entering 300.5 as the end reports `[100,
  // 300]`. Fractions are cut off to keep whole seconds.
  return times.map((time, index) => (
    <DateTimeInput
      // biome-ignore lint/suspicious/noArrayIndexKey: a time is its place
      key={index}
      inBeijing
      aria-label={`日期条件 ${place} ${index + 1}`}
      value={time}
      onChange={seconds => onChange(op === 'range' ? times.with(index, Math.floor(seconds)) : Math.floor(seconds))}
    />
  ))
}

/**
 * Both joins a stored list for display and splits what is typed, so the two must use the same
 * character.
 */
const SEPARATOR = '、'

/**
 * With `several`, the text stands for a list; otherwise it is stored as typed.
 */
function TextControl({ value, place, onChange, several }: ControlProps & { several: boolean }) {
  // Keeps a trailing separator while the user types: the stored list doesn't contain it.
  const [typed, setTyped] = useState<string>()
  // An absent value shows as an empty input, not as the word 'undefined'.
  const stored = Array.isArray(value) ? value.join(SEPARATOR) : String(value ?? '')
  return (
    <Input
      aria-label={`条件值 ${place}`}
      placeholder="请输入"
      maxLength={automationLimits.text}
      value={(several ? typed : undefined) ?? stored}
      onBlur={() => setTyped(undefined)}
      onChange={({ target }) => {
        setTyped(target.value)
        // Typing '红、' reports `['红']`, which alone would display as '红' and swallow the separator.
        // The typed text is therefore shown until the input loses focus. Empty parts are dropped,
        // so '红、、蓝' gives two values.
        onChange(several ? target.value.split(SEPARATOR).filter(Boolean) : target.value)
      }}
    />
  )
}

type ChoiceProps = ControlProps & { options: readonly { id: string; name: string }[]; missing: string }

/**
 * Reports ids in the order of the options, whatever order they were checked in. Stored ids without
 * an option are shown as `missing` and drop out with the next change: options a, b, c and ids c,
 * x, a give `[a, c]`.
 */
const ChoiceControl = ({ value, place, onChange, options, missing }: ChoiceProps) => (
  <ChecklistPicker
    label={`条件值 ${place}`}
    empty="暂无可选项"
    options={options}
    missing={missing}
    value={listOf(value).map(String)}
    onChange={ids => onChange(options.flatMap(({ id }) => (ids.includes(id) ? id : [])))}
  />
)

/** The value of a new condition, and the value after another operator was selected. */
const beginnings: Record<ConditionFieldType, Pick<Kind, 'fresh' | 'firstOperator' | 'renewed'>> = {
  bool: { fresh: () => false },
  id: { fresh: () => '' },
  date: { fresh: () => lastDays(30), renewed: op => (op === 'range' ? lastDays(1) : now()) },
  channel: { fresh: () => [], firstOperator: 'contain' },
  tags: { fresh: () => [] },
  multi: { fresh: () => [] },
  string: { fresh: () => '' },
}

/**
 * `tag` holds the tags prepared by `useTagsApart`, not the raw ones from the resources.
 */
type ConditionResources = Pick<AutomationResources, 'channel'> & { tag: readonly { id: string; name: string }[] }

/**
 * Returns a function that draws the input for a row. The inputs with state are returned as
 * elements, so their hooks belong to their own component and not to this function's caller.
 */
function controlOf(field: string, type: ConditionFieldType, { channel, tag }: ConditionResources): Kind['control'] {
  switch (type) {
    case 'bool': {
      // The pair is ordered false, then true. Fields without labels of their own use '否' and '是'.
      const [no, yes] = booleanLabels[field] ?? ['否', '是']
      // Only `true` itself selects the second option, so an unset value shows as the first. The
      // options' strings are turned back into a boolean before being stored.
      return ({ value, place, onChange }) => (
        <NativeSelect
          aria-label={`条件值 ${place}`}
          value={String(value === true)}
          onChange={event => onChange(event.target.value === 'true')}
        >
          <option value="false">{no}</option>
          <option value="true">{yes}</option>
        </NativeSelect>
      )
    }
    case 'date':
      return props => <DateControl {...props} />
    case 'channel':
      return props => <ChoiceControl {...props} options={accountsApart(channel)} missing="账号已失效" />
    case 'tags':
      return props => <ChoiceControl {...props} options={tag} missing="标签已失效" />
    default:
      // Serves `string`, `id` and `multi` fields.
      return props => {
        // For such operators there is nothing to enter, so no input is drawn.
        if (needsNoValue(props.op)) return null
        // Containing or not containing is tested against a list of keywords, while the other
        // operators on the message compare with a single text.
        const isSearched = field === MESSAGE_FIELD && (props.op === 'contain' || props.op === 'not_contain')
        return isSearched ? <KeywordListInput {...props} /> : <TextControl {...props} several={type === 'multi'} />
      }
  }
}

/**
 * `field` is undefined if a stored condition refers to a field that no longer exists; the type is
 * then derived from undefined and the options are empty.
 */
function conditionKind(key: string, field: CustomerConditionField | undefined, resources: ConditionResources): Kind {
  const type = conditionFieldType(field?.type)
  const kind = { operators: conditionOperators[type], ...beginnings[type], control: controlOf(key, type, resources) }
  const options = field?.options ?? []
  const labelOf = (place: number) => `条件值 ${place}`
  // Text fields go through `withOptions` even if their list of options is empty.
  if (type === 'string') return withOptions(kind, options, { whole: ['eq', 'neq'], labelOf })
  // A `multi` field without options keeps the text input, where values are typed with separators.
  if (type !== 'multi' || options.length === 0) return kind
  return {
    ...kind,
    // Replaces just the input; operators and starting value remain those of the type.
    control: ({ value, place, onChange }) => (
      <OptionsPicker label={labelOf(place)} options={options} value={keywordsIn(value)} onChange={onChange} />
    ),
  }
}

type KeywordListInputProps = {
  /** A list, a single keyword, or nothing. */
  value: ConditionValue | undefined
  onChange(keywords: string[]): void
  /** The number of its row, from 1. */
  place: number
}

/**
 * Brings stored values into one shape: a list becomes strings, a single 'a' becomes `['a']`, and
 * an empty or missing value becomes `[]`.
 */
const keywordsIn = (value: ConditionValue | undefined): string[] =>
  Array.isArray(value) ? value.map(String) : value ? [String(value)] : []

/** The keywords that a message is searched for. */
export function KeywordListInput({ value, onChange, place }: KeywordListInputProps) {
  const [typed, setTyped] = useState('')
  const keywords = keywordsIn(value)
  // Runs on Enter and on leaving the input. Since adding clears the text, leaving after Enter
  // finds nothing to add.
  function add() {
    const keyword = typed.trim()
    // Trimming comes first, so ' 退款 ' counts as a duplicate of '退款'. If a keyword is refused as a
    // duplicate or because the limit is reached, the typed text stays in the input for correction.
    if (!keyword || keywords.includes(keyword) || keywords.length >= automationLimits.keywords) return
    onChange([...keywords, keyword])
    setTyped('')
  }
  return (
    <>
      <KeywordTags className="keyword-tags" keywords={keywords} removeLabel="移除关键词" onChange={onChange} />
      <Input
        aria-label={`条件关键词输入 ${place}`}
        placeholder="输入..."
        maxLength={automationLimits.text}
        value={typed}
        onChange={event => setTyped(event.target.value)}
        onKeyDown={onEnter(add)}
        // Without Enter the keyword would be missing after saving, so leaving the input adds it, too.
        onBlur={onLeave(add)}
      />
    </>
  )
}
