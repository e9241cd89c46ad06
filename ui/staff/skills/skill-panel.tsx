/*
 * Shows the settings of one skill: a header with its switch and, below, a body that depends on the
 * skill. Silence and extraction have editors of their own; the other skills share SkillSections,
 * which draws the tabs listed in `tabsOf` and fills each from `own` or else with a text editor.
 * Values are read from `form.data` and written back through `change` or the helpers from the
 * rules, so the form stays the one store.
 */
import { Plus, X } from 'lucide-react'
import { memo, type ReactNode, type Ref, useId } from 'react'
import type { ServiceSkill, SkillTexts, StaffSkillId } from '#common/staff/skills.ts'
import { Button, Checkbox, ScrollTabs, type ScrollTabsHandle, Tool } from '#ui/kit/parts/index.ts'
import { type Catalogue, RecordMultiSelect, type StaffForm } from '../shared/form.tsx'
import { MarkdownLiteField } from '../shared/markdown/markdown-lite-editor.tsx'
import { SKILL_PANEL_SECTIONS, STAFF_SKILL_NODES } from '../shared/vocabularies.ts'
import { StaffFieldListEditor, WayChoice } from './controls.tsx'
import { FilterDone, FilterTarget } from './filter-target.tsx'
import { LeadWay } from './lead-way.tsx'
import {
  dropKnowledge,
  type FieldChoices,
  fieldChoices,
  isSkillOn,
  type KnowingSkill,
  putSkill,
  switchSkill,
} from './rules.ts'
import { SilencePanel } from './silence-panel.tsx'

type SkillPanelProps = {
  form: StaffForm
  skill: StaffSkillId
  /** The tab to show first. */
  start?: string
  /**
   * Handed on to ScrollTabs, which lets the parent reach the tabs. Silence and extraction have no
   * tabs, so nothing is attached for them.
   */
  tabs: Ref<ScrollTabsHandle>
  spaces: Catalogue
  channels: Catalogue
  customerFields: Catalogue
  close(): void
}

/** The settings of one skill. */
export function SkillPanel({ form, skill, customerFields, close, ...rest }: SkillPanelProps) {
  // Ties the section to its heading with an id that is unique to this instance.
  const title = useId()
  // The vocabulary holds tuples that start with id and label. A skill it doesn't list gets an
  // empty label.
  const label = STAFF_SKILL_NODES.find(([id]) => id === skill)?.[1] ?? ''
  // Joins the shop's catalogue with the staff member's own fields from the form, so a field edited
  // under extraction shows up in the choices of the other skills. The catalogue's error goes along
  // for the editors; SilencePanel takes the items alone.
  const choices = { items: fieldChoices(customerFields.items, form.data.fields), error: customerFields.error }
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

/** The flow can open this tab, too. */
export const KNOWLEDGE = 'knowledge'

/**
 * One shared entry, as all three skills below end with this tab.
 */
const knowledge = [KNOWLEDGE, '业务知识'] as const
/**
 * The order here is the order of the tabs. An id that has no entry in `own` is taken for the name
 * of a text of the skill, and is read and written under that name, so it must be a key of
 * SkillTexts. The filter skill takes just `style` and `scripts` from the common sections.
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

/** The sections of the skills that talk to customers. */
function SkillSections({ form, skill, label, choices, spaces, channels, start, tabs }: SkillSectionsProps) {
  const { change } = form
  // The defaults let the editors show before any of these skills has been stored.
  const { filter = {}, lead: { guidance, fields } = {}, service = {} } = form.data.skills ?? {}
  const texts: SkillTexts = form.data.skills?.[skill] ?? {}
  // Contents by tab id. All of these elements are created on each render, but a component runs
  // only if its element is returned below, so those for the tabs of other skills stay unused.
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
  // For the filter skill, `whom` and `done` are found in `own`. `style` isn't, so it becomes a
  // SkillText showing `texts.style`.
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
 * The memo compares props one by one with `Object.is`, so they are strings and `change` rather
 * than the form. It works as long as `change` keeps its identity between renders. On writing, `id`
 * becomes the key: `style` gives `{ style: text }`.
 */
type SkillTextProps = { label: string; value: string; skill: KnowingSkill; id: string; change: StaffForm['change'] }

/** Memoised, so that typing into one text doesn't render the other editors again. */
const SkillText = memo(({ label, value, skill, id, change }: SkillTextProps) => (
  <MarkdownLiteField label={label} value={value} onChange={text => putSkill({ change }, skill, { [id]: text })} />
))

type SkillKnowledgeProps = { form: StaffForm; skill: KnowingSkill; label: string; spaces: Catalogue }

/** The skill's own knowledge, which replaces that of the staff member. */
function SkillKnowledge({ form, skill, label, spaces }: SkillKnowledgeProps) {
  // Absent and empty differ. Without ids the default knowledge applies and the button to add is
  // shown; an empty array is truthy and shows the select with nothing chosen. That is why adding
  // stores `[]`, and why going back to the default takes `dropKnowledge` and not an empty list.
  const ids = form.data.skills?.[skill]?.knowledge_ids
  const put = (knowledge_ids: string[]) => putSkill(form, skill, { knowledge_ids })
  return (
    <>
      <p className="quiet">设置技能专属业务知识，给顾客更好的沟通体验</p>
      {ids ? (
        <>
          <RecordMultiSelect
            label={`${label}专属业务知识`}
            placeholder="请选择学习资料"
            catalogue={spaces}
            value={ids}
            onChange={put}
          />
          <p className="small quiet">此处为技能专属知识，优先级高于默认业务知识</p>
          <Button variant="link" className="start" onClick={() => dropKnowledge(form, skill)}>
            移除技能专属知识，使用默认业务知识
          </Button>
        </>
      ) : (
        <Button variant="outline" className="start" onClick={() => put([])}>
          <Plus className="icon" />
          添加技能专属知识
        </Button>
      )}
    </>
  )
}

type ServiceModeProps = {
  skill: ServiceSkill
  choices: FieldChoices
  /**
   * Called with `mode` or `fields` alone, never with both.
   */
  put(part: ServiceSkill): void
}

/** Whether the AI only answers, or asks for information, too. */
function ServiceMode({ skill, choices, put }: ServiceModeProps) {
  // With no mode stored, the AI only answers. The list of fields shows under `collect` alone, and
  // choosing a mode sends no `fields`.
  const { mode = 'normal', fields = [] } = skill
  return (
    <>
      <WayChoice
        label="服务模式"
        value={mode}
        ways={[
          ['normal', '只服务', '解答顾客问题，不主动追问'],
          ['collect', '服务和收集', '服务过程中主动收集顾客信息'],
        ]}
        onChange={next => put({ mode: next })}
      />
      {mode === 'collect' && (
        <StaffFieldListEditor active fields={fields} choices={choices} onChange={next => put({ fields: next })} />
      )}
    </>
  )
}
