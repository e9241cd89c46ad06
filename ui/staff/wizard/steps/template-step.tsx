/*
 * Offers the templates as cards and hands the chosen template to the parent, which gets the whole
 * object rather than its name.
 */
import type { StaffData } from '#common/staff/records.ts'
import { OptionCards } from '../option-cards.tsx'
import type { IndustryTemplate } from '../templates/index.ts'
import { StepHead } from './step-head.tsx'

type TemplateStepProps = {
  data: StaffData
  templates: readonly IndustryTemplate[]
  onChoose(template: IndustryTemplate): void
}

export const TemplateStep = ({ data, templates, onChoose }: TemplateStepProps) => (
  <>
    <StepHead title="这位 AI 员工 主要做什么？">
      <p className="quiet">{data.sub_industry}</p>
    </StepHead>
    <OptionCards
      label="模板"
      value={data.template}
      options={templates.map(template => ({
        value: template.name,
        title: template.name,
        description: template.description,
        more: template.tags.join(' · '),
      }))}
      onChange={name => {
        // The cards report a name, so names must be unique within the list: find returns the first
        // match. An unknown name chooses nothing.
        const template = templates.find(each => each.name === name)
        if (template) onChoose(template)
      }}
    />
  </>
)
