/*
 * Asks for the staff member's name above a summary of the draft's industry, scene, template and
 * fields. The parent owns the name and receives each edit.
 */
import type { StaffData } from '#common/staff/records.ts'
import { Field, Input, onEnter as onEnterKey } from '#ui/kit/parts/index.ts'
import { StepHead } from './step-head.tsx'

/**
 * Serves both the input's limit and the counter. Both count UTF-16 units, so an emoji such as 😀
 * takes two of the 50.
 */
const LONGEST = 50

type NameStepProps = {
  name: string
  data: StaffData
  /** What was sent stands: it can only go out again as it was. */
  held: boolean
  onChange(name: string): void
  onEnter(): void
}

/**
 * The heading is left unfocused because the input takes the focus.
 */
export const NameStep = ({ name, data, held, onChange, onEnter }: NameStepProps) => (
  <>
    <StepHead title="给 AI 员工 起个名字" unfocused />
    <div className="staff-naming">
      <Field label="名字">
        <Input
          autoFocus
          placeholder="给 TA 起个好记的名字"
          maxLength={LONGEST}
          value={name}
          readOnly={held}
          onChange={event => onChange(event.target.value)}
          onKeyDown={onEnterKey(onEnter)}
        />
        <small className="push">
          {name.length}/{LONGEST}
        </small>
      </Field>
      <dl>
        <dt>行业/场景</dt>
        <dd>
          {data.industry}/{data.sub_industry} · {data.template}
        </dd>
        <dt>收集字段</dt>
        <dd>{data.fields.map(field => field.name).join('\u3000') || '不收集'}</dd>
      </dl>
    </div>
  </>
)
