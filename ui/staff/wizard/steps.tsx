/*
 * Renders the contents of the wizard's steps and the message after creation. The components keep
 * no state: they read the draft from their props, compute a new one with the functions of
 * `draft.ts` and pass it to a callback, and the parent renders them again with the result. Moving
 * between steps is left to the parent. They share a heading that takes the focus and, where an
 * option needs a description, a group of cards.
 */
import { Check } from 'lucide-react'
import { createElement, type ReactNode } from 'react'
import type { AiStaff, StaffData } from '#common/staff/records.ts'
import type { StaffField } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { type IndustryName, industryScene, PersonaPortrait, StaffPortrait } from '#ui/kit/drawings/index.ts'
import {
  Button,
  Checkbox,
  Choices,
  Field,
  Input,
  MediaCard,
  MediaGrid,
  NativeSelect,
  onEnter as onEnterKey,
  oneStop,
} from '#ui/kit/parts/index.ts'
import { canChoose, chooseIndustry, chooseScene, setFieldMode, toggleField } from './draft.ts'
import { LEAD_STEPS, type LeadStep } from './lead-steps.ts'
import type { IndustryTemplate, TemplateField } from './templates/index.ts'

type IndustryStepProps = {
  /**
   * The scenes by industry. The order of the keys is the order of the cards.
   */
  scenes: Readonly<Record<string, readonly string[]>>
  data: StaffData
  /**
   * Locks the industry and scene choices, both during a creation and after an unclear outcome.
   */
  blocked: boolean
  creating: boolean
  /**
   * The generic card stays usable in this state and is relabelled, because pressing it asks for
   * the outcome of the earlier request. Only `creating` disables it.
   */
  unclear: boolean
  onChange(data: StaffData): void
  onGeneric(): void
}

export function IndustryStep({ scenes, data, blocked, creating, unclear, onChange, onGeneric }: IndustryStepProps) {
  // Undefined until an industry is chosen, which keeps the scene section hidden.
  const offered = scenes[data.industry]
  return (
    <>
      <StepHead title="选择 AI 员工 所在的行业" />
      <MediaGrid label="行业">
        {Object.keys(scenes).map(industry => (
          <MediaCard
            key={industry}
            picture={createElement(industryPicture(industry), { whole: true })}
            ratio="3 / 2"
            title={industry}
            chosen={industry === data.industry}
            disabled={blocked}
            onClick={() => onChange(chooseIndustry(data, industry))}
          />
        ))}
        <MediaCard
          picture={
            <span className="staff-generic">
              <PersonaPortrait persona="Vensu" size={140} />
            </span>
          }
          ratio="3 / 2"
          title={unclear ? '查询原创建请求' : '没找到合适的？'}
          text="使用通用模板"
          disabled={creating}
          onClick={onGeneric}
        />
      </MediaGrid>
      {offered && (
        <section className="stack">
          <h2>场景</h2>
          <Choices
            label="场景"
            value={data.sub_industry}
            options={offered.map(scene => ({ value: scene, label: scene, disabled: blocked }))}
            onChange={scene => onChange(chooseScene(data, scene))}
          />
        </section>
      )}
    </>
  )
}

type TemplateStepProps = {
  data: StaffData
  templates: readonly IndustryTemplate[]
  onChoose(template: IndustryTemplate): void
}

/**
 * Offers only the templates it is given, which the parent has already narrowed down to the chosen
 * industry and scene.
 */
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
        // The cards report only a value, so the template is found again by its name. Names must
        // therefore be unique among the templates offered.
        const template = templates.find(each => each.name === name)
        if (template) onChoose(template)
      }}
    />
  </>
)

/**
 * Pairs of the stored mode and its label.
 */
const modes = [
  ['active', 'AI 主动询问'],
  ['passive', '不提问只记录'],
] as const

type FieldsStepProps = {
  data: StaffData
  /**
   * Everything the template suggests. The selected fields are those in `data.fields`.
   */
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
 * Selection and mode are both read from the draft, so the checkbox and the menu can't disagree.
 * With five fields selected, the cards of the others are disabled, while the selected five can
 * still be cleared or given another mode.
 */
function WizardFieldCard({ field, data, onChange }: Omit<FieldsStepProps, 'fields'> & { field: TemplateField }) {
  const chosen = data.fields.find(({ key }) => key === field.key)
  const disabled = !canChoose(data, field)
  return (
    <li data-chosen={chosen && ''}>
      {/* The label covers the card, so that a click anywhere on it selects the field. */}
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
          // The empty value stands for no selection and is ignored. Choosing a mode for an
          // unselected field also selects it, because `setFieldMode` adds what is missing.
          if (mode) onChange(setFieldMode(data, field, mode))
        }}
      >
        <Options first={chosen ? undefined : '请选择收集方式'} options={modes} />
      </NativeSelect>
    </li>
  )
}

type LeadQuestionProps = { step: LeadStep; data: StaffData; onChange(data: StaffData): void }

/**
 * `step` must be an element of `LEAD_STEPS` itself, since `indexOf` compares identity: the second
 * question shows "2 / 3", but a copy of it would show "0 / 3". The answer is stored under the
 * question's own key, and the rest of the draft stays.
 */
export const LeadQuestion = ({ step, data, onChange }: LeadQuestionProps) => (
  <>
    <StepHead title="设计 AI 的获线对话">
      <p className="quiet">{data.template} · 获取线索</p>
    </StepHead>
    <section className="stack">
      <header className="staff-question">
        <span className="badge">
          {LEAD_STEPS.indexOf(step) + 1} / {LEAD_STEPS.length}
        </span>
        <h2>{step.question}</h2>
        <p className="quiet">{step.hint}</p>
      </header>
      <OptionCards
        label={step.question}
        value={data[step.key]}
        options={step.options}
        onChange={value => onChange({ ...data, [step.key]: value })}
      />
    </section>
  </>
)

/**
 * The limit and the counter beside the input both count UTF-16 units, so a character outside the
 * basic plane, such as most emoji, takes two.
 */
const LONGEST = 50

type NameStepProps = {
  name: string
  data: StaffData
  /** Locked after a request with an unclear outcome, which has to be repeated unchanged. */
  blocked: boolean
  onChange(name: string): void
  /**
   * Called for a blank name too, so the receiver has to check it.
   */
  onEnter(): void
}

/**
 * The heading gives up the focus here so that the input can have it. While blocked, the input is
 * read-only rather than disabled, so it still receives Enter, with which the request can be
 * repeated. An empty field list reads "不收集".
 */
export const NameStep = ({ name, data, blocked, onChange, onEnter }: NameStepProps) => (
  <>
    <StepHead title="给 AI 员工 起个名字" unfocused />
    <div className="staff-naming">
      <Field label="名字">
        <Input
          autoFocus
          placeholder="给 TA 起个好记的名字"
          maxLength={LONGEST}
          value={name}
          readOnly={blocked}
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

/**
 * The button takes the focus, since the one that was pressed to create disappears together with
 * the footer.
 */
export const Created = ({ record, onOpen }: { record: AiStaff; onOpen(): void }) => (
  <section className="face staff-created" role="status">
    <StaffPortrait id={record.id} size={160} />
    <h1>创建成功</h1>
    <p>恭喜创建成功，这些配置可以在详情页随时修改</p>
    <Button size="lg" autoFocus onClick={onOpen}>
      进入员工详情页
    </Button>
  </section>
)

/**
 * `value` is compared with the options' values. If none matches, no card appears pressed.
 */
type OptionCardsProps = {
  label: string
  value: string
  options: readonly { value: string; title: string; description: string; more?: string }[]
  onChange(value: string): void
}

/** Options with a title and a description. */
const OptionCards = ({ label, value, options, onChange }: OptionCardsProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
  <div ref={oneStop} className="staff-options" role="group" aria-label={label}>
    {options.map(option => (
      <button
        key={option.value}
        type="button"
        className="choice"
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
      >
        <b>{option.title}</b>
        <Check className="icon" />
        <span>{option.description}</span>
        {option.more && <small className="small quiet">{option.more}</small>}
      </button>
    ))}
  </div>
)

/** Each new step moves the focus to its heading. */
const focusHeading = (heading: HTMLElement | null) => heading?.focus({ preventScroll: true })

/**
 * `unfocused` is for a step in which another element takes the focus.
 */
type StepHeadProps = { title: string; children?: ReactNode; unfocused?: boolean }

/**
 * A tab index of -1 lets the heading be focused by code without making it a stop for the Tab key.
 * `focusHeading` is the same function in every render, so React calls it when the heading is
 * mounted and not on later updates. An inline function would pull the focus back to the heading
 * after each choice.
 */
const StepHead = ({ title, children, unfocused }: StepHeadProps) => (
  <header className="staff-step-head">
    <h1 ref={unfocused ? undefined : focusHeading} tabIndex={-1}>
      {title}
    </h1>
    {children}
  </header>
)

/**
 * Industries whose drawing has another name, or the same one: 医疗健康 gets 口腔诊所, for example. An
 * industry that isn't listed gets the general picture.
 */
const pictures: Readonly<Record<string, IndustryName>> = {
  教育培训: '教育培训',
  摄影写真: '摄影写真',
  医疗健康: '口腔诊所',
  母婴家政养老: '母婴护理',
  企业服务: '企业服务',
  法律服务: '律师',
  家装家居: '家装设计',
}

/**
 * The result is passed to `createElement`, so it is a component and not a finished element.
 */
export const industryPicture = (industry: string) => industryScene(pictures[industry] ?? '十大行业')
