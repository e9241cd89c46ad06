/*
 * Form controls for staff skills: a list editor for the customer data to collect, a choice between
 * methods, and a fixed rule. They are controlled, so the caller owns the values: an edit builds a
 * new value, hands it to onChange and shows once the caller passes it back. In the list editor, a
 * row's place in the array is its identity, and a new row stays without a field until one is
 * chosen.
 */
import { Plus, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import type { StaffField } from '#common/staff/skills.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { Button, Checkbox, Choices, NativeSelect, RemoveTool, Textarea } from '#ui/kit/parts/index.ts'
import type { FieldChoices } from './rules.ts'

type StaffFieldListEditorProps = {
  fields: readonly StaffField[]
  onChange(fields: StaffField[]): void
  choices: FieldChoices
  /** The AI asks for these fields. Otherwise it only notes what the customer mentions. */
  active?: boolean
}

/**
 * Only the button for adding looks at this limit. A longer list that is passed in is still shown
 * in full, and its rows can be edited and removed.
 */
const MOST = 5

/** The customer data to collect, with instructions for recognising it. */
export function StaffFieldListEditor({ fields, onChange, choices, active = false }: StaffFieldListEditorProps) {
  const formerOf = useFormerContent<string>()
  const isTaken = (key: string) => fields.some(field => field.key === key)
  // Copies the array with one row replaced, because fields is read-only and belongs to the caller.
  const put = (index: number, field: StaffField) => onChange(fields.with(index, field))

  function choose(index: number, field: StaffField, key: string) {
    // A key that isn't among the choices serves as its own name and gets an empty rule.
    const { name = key, rule = '' } = choices.items.find(choice => choice.key === key) ?? {}
    // Key, name and rule change together, while the row's mode stays. What formerOf gives for the
    // new key wins over the choice's default rule, even if it is an empty string, since ?? passes
    // over only null and undefined.
    put(index, { ...field, key, name, rule: formerOf(field.key, field.rule, key) ?? rule })
  }
  // Each select offers its own field and those no other row has taken: with rows a and b and
  // choices a, b and c, the first row lists a and c. A stored key that is missing from the choices
  // gets an option of its own, or the select couldn't show it.
  return (
    <div className="stack" data-guide={active ? undefined : 'extract'}>
      <header>
        <h4>{active ? '信息收集' : '信息提取'}</h4>
        <p className="quiet">{active ? '获取顾客额外信息，并记录到名片中' : '提取顾客信息，记录到名片中'}</p>
      </header>
      {choices.error && (
        <p className="small trouble" role="alert">
          {choices.error}
        </p>
      )}
      {fields.length > 0 && (
        <ol className="stack">
          {fields.map((field, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a row without a field is only its place
            <li key={index} className="skill-entry">
              <header className="beside">
                <NativeSelect
                  aria-label={`第${index + 1}个提取字段`}
                  value={field.key}
                  onChange={event => choose(index, field, event.target.value)}
                >
                  {!field.key && (
                    <option value="" disabled>
                      字段名称
                    </option>
                  )}
                  {field.key && !choices.items.some(({ key }) => key === field.key) && (
                    <option value={field.key}>{field.name || field.key}</option>
                  )}
                  {choices.items
                    .filter(({ key }) => key === field.key || !isTaken(key))
                    .map(({ key, name }) => (
                      <option key={key} value={key}>
                        {name || key}
                      </option>
                    ))}
                </NativeSelect>
                <RemoveTool
                  className="push"
                  label={`删除第${index + 1}个提取字段`}
                  onClick={() => onChange(fields.toSpliced(index, 1))}
                >
                  <Trash2 className="icon" />
                </RemoveTool>
              </header>
              <Textarea
                aria-label={`${field.name || '未选择字段'}提取描述`}
                placeholder="完整填写顾客描述，有助于提升识别准确率"
                value={field.rule}
                onChange={event => put(index, { ...field, rule: event.target.value })}
              />
            </li>
          ))}
        </ol>
      )}
      <Button
        variant="link"
        className="start"
        disabled={fields.length >= MOST}
        onClick={() => onChange([...fields, { key: '', name: '', mode: active ? 'active' : 'passive', rule: '' }])}
      >
        <Plus className="icon" />
        添加字段
      </Button>
    </div>
  )
}

type WayChoiceProps<Value extends string> = {
  label: string
  /**
   * Wider than Value on purpose of the lookup below: a string that matches none of the ways leaves
   * the choice without a selection, while onChange still gives out only a Value.
   */
  value: string
  ways: readonly (readonly [value: Value, name: string, help: string])[]
  onChange(value: Value): void
}

/** A choice between two methods, each with a line of help. */
export const WayChoice = <Value extends string>({ label, value, ways, onChange }: WayChoiceProps<Value>) => (
  <div className="way-choice">
    <Choices
      label={label}
      value={ways.find(([way]) => way === value)?.[0]}
      options={ways.map(([way, name, help]) => ({
        value: way,
        label: (
          <>
            {name} <small>{help}</small>
          </>
        ),
      }))}
      onChange={onChange}
    />
  </div>
)

/** A rule that can't be switched off, shown for information. */
export const FixedRule = ({ label }: { label: ReactNode }) => (
  <Checkbox label={label} checked disabled onChange={() => {}} />
)
