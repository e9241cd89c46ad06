/*
 * Frames the editing of one skill with a title, an on/off switch and a close button, and picks the
 * body by the skill's id. Silence and extract have bodies of their own, and the others share
 * SkillSections. The field choices are worked out here once and handed to whichever body is shown.
 */
import { X } from 'lucide-react'
import { type Ref, useId } from 'react'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { Checkbox, type ScrollTabsHandle, Tool } from '#ui/kit/parts/index.ts'
import { STAFF_SKILL_NODES } from '#ui/staff/shared/vocabularies.ts'
import type { Catalogue, StaffForm } from '../../shared/form.ts'
import { fieldChoices, isSkillOn, switchSkill } from '../rules.ts'
import { SilencePanel } from '../silence/silence-panel.tsx'
import { SkillSections } from './skill-sections.tsx'
import { StaffFieldListEditor } from './staff-field-list-editor.tsx'

type SkillPanelProps = {
  form: StaffForm
  skill: StaffSkillId
  /** Where to begin, if not at the top. */
  start?: string
  /**
   * Not used here: it passes through `rest` to SkillSections, as do `start`, `spaces` and
   * `channels`.
   */
  tabs: Ref<ScrollTabsHandle>
  spaces: Catalogue
  channels: Catalogue
  customerFields: Catalogue
  close(): void
}

/** Everything about one skill. */
export function SkillPanel({ form, skill, customerFields, close, ...rest }: SkillPanelProps) {
  const title = useId()
  const label = STAFF_SKILL_NODES.find(([id]) => id === skill)?.[1] ?? ''
  // The staff member's own fields win by key: if both lists have `age`, there is one choice, with
  // the own name and rule but the catalogue's options. The object is new on each render, so a
  // memoized child has to compare it by value.
  const choices = { items: fieldChoices(customerFields.items, form.data.fields), error: customerFields.error }
  // A skill without a stored setting counts as on, except silence, which counts as off. The body
  // stays editable while the switch is off.
  return (
    <section className="skill-panel" aria-labelledby={title}>
      <header className="beside">
        <h3 id={title}>编辑·{label}</h3>
        <Checkbox
          role="switch"
          className="push"
          label={<span className="only-spoken">{label}编辑开关</span>}
          checked={isSkillOn(form.data, skill)}
          onChange={enabled => switchSkill(form, skill, enabled)}
        />
        <Tool label="关闭技能编辑" onClick={close}>
          <X className="icon" />
        </Tool>
      </header>
      <div className="skill-scroll">
        {skill === 'silence' && <SilencePanel form={form} choices={choices.items} />}
        {skill === 'extract' && (
          <StaffFieldListEditor
            fields={form.data.fields}
            choices={choices}
            onChange={fields => form.change('fields', fields)}
          />
        )}
        {skill !== 'silence' && skill !== 'extract' && (
          <SkillSections form={form} skill={skill} label={label} choices={choices} {...rest} />
        )}
      </div>
    </section>
  )
}
