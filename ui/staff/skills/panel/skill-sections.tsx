/*
 * Lays out the tabs and sections of the filter, lead and service skills. `tabsOf` decides which
 * sections a skill has and in what order. An id with an entry in `own` gets that special editor,
 * and any other id is taken as the name of one of the skill's texts and gets a SkillText. Edits
 * end in the form's `change`, mostly by way of putSkill.
 */
import { memo, type ReactNode, type Ref } from 'react'
import type { SkillTexts } from '#common/staff/skills.ts'
import { ScrollTabs, type ScrollTabsHandle } from '#ui/kit/parts/index.ts'
import { SKILL_PANEL_SECTIONS } from '#ui/staff/shared/vocabularies.ts'
import type { Catalogue, StaffForm } from '../../shared/form.ts'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-field.tsx'
import { FilterDone, FilterTarget } from '../filter/filter-target.tsx'
import { LeadWay } from '../lead/lead-way.tsx'
import { type FieldChoices, type KnowingSkill, putSkill } from '../rules.ts'
import { ServiceMode } from './service-mode.tsx'
import { SkillKnowledge } from './skill-knowledge.tsx'

/** The tab that the flow leads to, too. */
export const KNOWLEDGE = 'knowledge'

/**
 * `as const` makes it a pair; as a plain string array it wouldn't fit the type of `tabsOf`.
 */
const knowledge = [KNOWLEDGE, '业务知识'] as const
/**
 * An id added here needs an entry in `own` or must be a member of SkillTexts, because the cast
 * below would hide a mistake. Filter takes only two of the shared sections.
 */
const tabsOf: Record<KnowingSkill, readonly (readonly [id: string, label: string])[]> = {
  filter: [
    ['whom', '筛选目标'],
    ['done', '成功标志'],
    ...SKILL_PANEL_SECTIONS.filter(([id]) => id === 'style' || id === 'scripts'),
    knowledge,
  ],
  lead: [['lead', '获线方式'], ...SKILL_PANEL_SECTIONS, knowledge],
  service: [['service', '服务模式'], ...SKILL_PANEL_SECTIONS, knowledge],
}

type SkillSectionsProps = {
  form: StaffForm
  skill: KnowingSkill
  label: string
  choices: FieldChoices
  spaces: Catalogue
  channels: Catalogue
  start?: string
  tabs: Ref<ScrollTabsHandle>
}

/** The parts of a skill that meets customers, below each other. */
export function SkillSections({ form, skill, label, choices, spaces, channels, start, tabs }: SkillSectionsProps) {
  const { change } = form
  // Skills that were never edited are missing, hence the defaults. Of `lead` only guidance and
  // fields are taken, so typing in one of its texts leaves the props of LeadWay equal.
  const { filter = {}, lead: { guidance, fields } = {}, service = {} } = form.data.skills ?? {}
  const texts: SkillTexts = form.data.skills?.[skill] ?? {}
  // Elements for all ids are created, but only those in the current skill's tabs are mounted. For
  // filter, `whom` finds FilterTarget, while `style` finds nothing and falls back to a SkillText
  // with `texts.style`.
  const own: Record<string, ReactNode> = {
    whom: <FilterTarget skill={filter} put={part => putSkill(form, 'filter', part)} />,
    done: <FilterDone skill={filter} put={part => putSkill(form, 'filter', part)} />,
    lead: (
      <LeadWay
        guidance={guidance}
        fields={fields}
        choices={choices}
        channels={channels}
        change={change}
        method={form.data.lead_method}
      />
    ),
    service: <ServiceMode skill={service} choices={choices} put={part => putSkill(form, 'service', part)} />,
    [KNOWLEDGE]: <SkillKnowledge form={form} skill={skill} label={label} spaces={spaces} />,
  }
  return (
    <ScrollTabs ref={tabs} label={`${label}设置`} tabs={tabsOf[skill]} start={start}>
      {tabsOf[skill].map(([id, name]) => (
        <section key={id} data-tab={id} data-guide={id === 'lead' ? id : undefined} className="stack">
          <h4>{name}</h4>
          {own[id] ?? (
            <SkillText
              label={`${label}·${name}`}
              value={texts[id as keyof SkillTexts] ?? ''}
              skill={skill}
              id={id}
              change={change}
            />
          )}
        </section>
      ))}
    </ScrollTabs>
  )
}

/**
 * Strings and one function, so the shallow comparison of `memo` is enough as long as `change`
 * keeps its identity. Passing the form or all texts instead would render each field on every key.
 */
type SkillTextProps = { label: string; value: string; skill: KnowingSkill; id: string; change: StaffForm['change'] }

/** There are five of them, and a key in one leaves the others as they are. */
const SkillText = memo(({ label, value, skill, id, change }: SkillTextProps) => (
  <MarkdownLiteField label={label} value={value} onChange={text => putSkill({ change }, skill, { [id]: text })} />
))
