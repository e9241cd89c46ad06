/*
 * Lets the user pick the customer fields to collect and how each one is collected. The step holds
 * no state: each card reads its tick and mode from the draft in data, and each change passes a new
 * draft from the draft helpers to onChange, after which the parent renders again.
 */
import type { StaffData } from '#common/staff/records.ts'
import type { StaffField } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Checkbox, NativeSelect } from '#ui/kit/parts/index.ts'
import { canChoose, setFieldMode, toggleField } from '../draft.ts'
import type { TemplateField } from '../templates/index.ts'
import { StepHead } from './step-head.tsx'

const modes = [
  ['active', 'AI 主动询问'],
  ['passive', '不提问只记录'],
] as const

/**
 * The fields are those on offer, while data.fields holds the chosen ones; the two are matched by
 * key.
 */
type FieldsStepProps = {
  data: StaffData
  fields: readonly TemplateField[]
  onChange(data: StaffData): void
}

export const FieldsStep = ({ data, fields, onChange }: FieldsStepProps) => (
  <>
    <StepHead title="需要收集顾客的哪些信息？">
      <p className="quiet">
        {data.sub_industry} · {data.template} · 收集 {data.fields.length} 个字段
      </p>
      <p className="small quiet">最多选择 5 个字段；如果在对话中顾客提到了对应信息，AI会自动记录到顾客名片中</p>
      <p className="small quiet">如果需要AI主动提问，可选收集方式「AI主动询问」</p>
    </StepHead>
    <ul className="staff-fields" aria-label="收集字段">
      {fields.map(field => (
        <WizardFieldCard key={field.key} field={field} data={data} onChange={onChange} />
      ))}
    </ul>
  </>
)

/**
 * The lookup by key gives both the tick and the mode, so they cannot disagree. One canChoose
 * result disables the checkbox and the select together.
 */
function WizardFieldCard({ field, data, onChange }: Omit<FieldsStepProps, 'fields'> & { field: TemplateField }) {
  const chosen = data.fields.find(({ key }) => key === field.key)
  const disabled = !canChoose(data, field)
  return (
    <li data-chosen={chosen && ''}>
      {/* The label covers the card, so that a press anywhere on it ticks the field. */}
      <Checkbox
        label={<b>{field.name}</b>}
        checked={chosen !== undefined}
        disabled={disabled}
        onChange={() => onChange(toggleField(data, field))}
      />
      <small className="small quiet">{field.type}</small>
      <p className="small quiet" title={field.rule}>
        {field.rule}
      </p>
      <NativeSelect
        aria-label={`${field.name}收集方式`}
        value={chosen?.mode ?? ''}
        disabled={disabled}
        onChange={event => {
          const mode = event.target.value as StaffField['mode'] | ''
          // An empty value stands for no mode, so it is dropped and the draft stays as it was.
          if (mode) onChange(setFieldMode(data, field, mode))
        }}
      >
        <Options first={chosen ? undefined : '请选择收集方式'} options={modes} />
      </NativeSelect>
    </li>
  )
}
