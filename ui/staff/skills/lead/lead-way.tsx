/*
 * Puts together the settings for winning a contact and sends their edits to two places in the
 * staff data. The method is a member of its own, `lead_method`, while guidance and fields are
 * merged into the `lead` skill by putSkill, which leaves the skill's other members alone.
 */
import { memo } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import type { LeadSkill } from '#common/staff/skills.ts'
import type { Catalogue, StaffForm } from '../../shared/form.ts'
import { StaffFieldListEditor } from '../panel/staff-field-list-editor.tsx'
import { WayChoice } from '../panel/way-choice.tsx'
import { type FieldChoices, putSkill } from '../rules.ts'
import { LeadDone, LeadGuidanceEditor } from './lead-guidance-editor.tsx'

/**
 * Takes `change` rather than the whole form, whose data differs after every edit and would defeat
 * the comparison in `memo`.
 */
type LeadWayProps = Pick<StaffForm, 'change'> &
  Pick<LeadSkill, 'guidance' | 'fields'> & {
    /**
     * With a value that is neither way, WayChoice shows none as selected.
     */
    method: string
    choices: FieldChoices
    channels: Catalogue
  }

/** How a customer's contact is won. A key in one of the skill's texts leaves it as it is. */
export const LeadWay = memo(
  ({ method, guidance = [], fields = [], choices, channels, change }: LeadWayProps) => (
    <>
      <WayChoice
        label="获线方式"
        value={method}
        ways={[
          ['push_card', '发名片', '发送客服名片，让顾客添加'],
          ['request_card', '问名片', '询问顾客的联系方式'],
        ]}
        onChange={next => change('lead_method', next)}
      />
      <LeadGuidanceEditor
        value={guidance}
        channels={channels}
        onChange={next => putSkill({ change }, 'lead', { guidance: next })}
      />
      <LeadDone />
      <StaffFieldListEditor
        active
        fields={fields}
        choices={choices}
        onChange={next => putSkill({ change }, 'lead', { fields: next })}
      />
    </>
  ),
  deepEqual,
)
