import type { LeadSkill } from '#common/staff/skills.ts'
import type { Catalogue, StaffForm } from '../../shared/form.ts'
import { StaffFieldListEditor } from '../panel/staff-field-list-editor.tsx'
import { WayChoice } from '../panel/way-choice.tsx'
import { type FieldChoice, putSkill } from '../rules.ts'
import { LeadDone, LeadGuidanceEditor } from './lead-guidance-editor.tsx'

export type LeadWayProps = {
  form: StaffForm
  skill: LeadSkill
  choices: readonly FieldChoice[]
  channels: Catalogue
}

/** How a customer's contact is won. */
export const LeadWay = ({ form, skill, choices, channels }: LeadWayProps) => (
  <>
    <WayChoice
      label="获线方式"
      value={form.data.lead_method}
      ways={[
        ['push_card', '发名片', '发送客服名片，让顾客添加'],
        ['request_card', '问名片', '询问顾客的联系方式'],
      ]}
      onChange={method => form.change('lead_method', method)}
    />
    <LeadGuidanceEditor
      value={skill.guidance ?? []}
      channels={channels}
      onChange={guidance => putSkill(form, 'lead', { guidance })}
    />
    <LeadDone />
    <StaffFieldListEditor
      active
      fields={skill.fields ?? []}
      choices={choices}
      onChange={fields => putSkill(form, 'lead', { fields })}
    />
  </>
)
