/*
 * Edits whom to follow up after silence, with which messages and in what style. SilencePanel reads
 * the `silence` skill from the form and writes it back with putSkill; nothing below it keeps
 * state. An edit climbs from a script or step to its list, then to the target or the default
 * steps, and each level copies its own part before calling the next. Targets, steps and scripts
 * have no ids, so their position is their identity throughout.
 */
import { Plus, Trash2 } from 'lucide-react'
import { newFollowupStep, type SilenceFollowup, type SilenceStep, type SilenceTarget } from '#common/staff/skills.ts'
import { withOptions } from '#ui/console/shared/condition-options.tsx'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, Input, NativeSelect, NumberInput, RemoveTool, Textarea } from '#ui/kit/parts/index.ts'
import { comparesValue } from '../shared/blanks.ts'
import type { StaffForm } from '../shared/form.tsx'
import { MarkdownLiteField } from '../shared/markdown/markdown-lite-editor.tsx'
import { FOLLOWUP_CONTENT_MODES, SILENCE_CONDITION_OPERATORS } from '../shared/vocabularies.ts'
import { type FieldChoice, putSkill } from './rules.ts'

/** The settings of the skill "沉默追问", which writes to customers who have stopped answering. */
export function SilencePanel({ form, choices }: { form: StaffForm; choices: readonly FieldChoice[] }) {
  // The skill is missing until its first edit; reading it this way stores nothing.
  const value = form.data.skills?.silence ?? {}
  return (
    <div className="stack">
      <SilenceFollowupEditor value={value} fields={choices} onChange={next => putSkill(form, 'silence', next)} />
      <p className="small quiet">当顾客沉默时，AI 将主动发起对话进行挽回</p>
      <h4>对话风格</h4>
      <MarkdownLiteField
        label="沉默追问·对话风格"
        value={value.style ?? ''}
        onChange={style => putSkill(form, 'silence', { style })}
      />
    </div>
  )
}

type SilenceFollowupEditorProps = {
  value: SilenceFollowup
  /**
   * Gets the whole object, copied from `value`, so members not edited here, such as `style`, are
   * kept.
   */
  onChange(value: SilenceFollowup): void
  /** The fields that conditions can test. */
  fields: readonly FieldChoice[]
}

/** Selects which silent customers get which follow-up messages. */
export function SilenceFollowupEditor({ value, onChange, fields }: SilenceFollowupEditorProps) {
  // These `steps` are for customers whom no target matches; each target carries its own.
  const { targets = [], steps = [] } = value
  const putTargets = (next: SilenceTarget[]) => onChange({ ...value, targets: next })
  // The order of targets matters, as the first match wins. A new one goes to the end, after the
  // existing targets, and starts without conditions and with one step.
  return (
    <div className="stack">
      <header>
        <h3>追问目标</h3>
        <p className="quiet">先设置追问目标，再为该目标设置追问时间和话术</p>
        <p className="small quiet">
          按从上到下的顺序匹配首个命中的指定客户目标，都未命中时使用「所有沉默客户」。获线成功或触发智能任务、服务、信息提取时，不触发追问。
        </p>
      </header>
      {targets.map((target, index) => (
        <Target
          // biome-ignore lint/suspicious/noArrayIndexKey: a target is its place
          key={index}
          place={index + 1}
          target={target}
          fields={fields}
          put={part => putTargets(targets.with(index, { ...target, ...part }))}
          remove={() => putTargets(targets.toSpliced(index, 1))}
        />
      ))}
      <Button
        variant="outline"
        className="start"
        onClick={() => putTargets([...targets, { conditions: [], steps: [newFollowupStep()] }])}
      >
        <Plus className="icon" />
        添加指定客户目标
      </Button>
      <section className="silence-target">
        <header>
          <h3>所有沉默客户</h3>
          <p className="small quiet">默认目标，指定客户都未命中时使用；已留资顾客不会触发</p>
        </header>
        <FollowUpSteps owner="所有沉默客户" steps={steps} onChange={next => onChange({ ...value, steps: next })} />
      </section>
    </div>
  )
}

type TargetProps = {
  place: number
  target: SilenceTarget
  fields: readonly FieldChoice[]
  /**
   * Merged into the target at its index: an edit of the conditions leaves the steps alone, and the
   * reverse.
   */
  put(part: Partial<SilenceTarget>): void
  remove(): void
}

function Target({ place, target: { conditions, steps }, fields, put, remove }: TargetProps) {
  // Begins the accessible names of everything in this target. For place 2, the first condition is
  // 指定客户2条件1, which keeps it apart from the same condition of another target.
  const owner = `指定客户${place}`
  const nameOf = (at: number) => `${owner}条件${at}`
  // The basis for every field: values are strings, typed into a text box. `kindOf` adapts it to
  // fields with options.
  const kind: ConditionKind<string> = {
    operators: SILENCE_CONDITION_OPERATORS,
    fresh: () => '',
    alike: true,
    // Operators that compare with no value get no control. The row's `place` is renamed so that it
    // doesn't hide the target's.
    control: ({ op, value, place: at, onChange }) =>
      comparesValue(op) ? (
        <Input
          aria-label={`${nameOf(at)}内容`}
          placeholder="请输入"
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      ) : null,
  }
  // A condition may name a field that is no longer among the choices. It then has neither options
  // nor `several`, and is treated like a field without options.
  function kindOf(key: string): ConditionKind<string> {
    const { options, several } = fields.find(field => field.key === key) ?? {}
    const labelOf = (at: number) => `${nameOf(at)}内容`
    if (!several) return withOptions(kind, options, { whole: ['eq', 'ne'], labelOf })
    // A customer can have several of these options at once, so containing one is a question of its
    // own beside equality. That is why `contains` comes first here and both containing operators
    // join the list.
    const whole = ['eq', 'ne', 'contains', 'not_contains']
    return withOptions({ ...kind, firstOperator: 'contains' }, options, { whole, labelOf })
  }
  // ConditionRows says `op` where the stored condition says `operator`, so the rows are translated
  // on the way in and back. Only the three members named here survive an edit; a new member of the
  // condition must be added to both mappings. Without any fields, an added row starts with an
  // empty key.
  return (
    <section className="silence-target">
      <header className="beside">
        <h3>指定客户 {place}</h3>
        <RemoveTool className="push" label={`删除${owner}`} onClick={remove}>
          <Trash2 className="icon" />
        </RemoveTool>
      </header>
      <p className="beside">
        命中条件<span className="small quiet">满足所有条件</span>
      </p>
      <ConditionRows
        conditions={conditions.map(({ field, operator, value }) => ({ field, op: operator, value }))}
        fields={fields}
        kindOf={kindOf}
        added={() => ({ field: fields[0]?.key ?? '', op: 'eq', value: '' })}
        most={Number.POSITIVE_INFINITY}
        placeholder="顾客名片"
        labels={at => ({ field: `${nameOf(at)}字段`, operator: `${nameOf(at)}关系`, remove: `删除${nameOf(at)}` })}
        onChange={rows => put({ conditions: rows.map(({ field, op, value }) => ({ field, operator: op, value })) })}
      />
      <FollowUpSteps owner={owner} steps={steps} onChange={next => put({ steps: next })} />
    </section>
  )
}

type FollowUpStepsProps = {
  /** The beginning of the controls' accessible names. */
  owner: string
  steps: readonly SilenceStep[]
  /**
   * Gets the whole list in sending order. Removing the first of three steps makes the former
   * second one number 1.
   */
  onChange(steps: SilenceStep[]): void
}

/** The follow-up messages in order. */
const FollowUpSteps = ({ owner, steps, onChange }: FollowUpStepsProps) => (
  <div className="stack">
    <h4>追问内容</h4>
    {steps.length > 0 && (
      <ol className="stack follow-ups">
        {steps.map((step, index) => (
          <Step
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            key={index}
            name={`${owner}第${index + 1}次`}
            place={index + 1}
            step={step}
            put={part => onChange(steps.with(index, { ...step, ...part }))}
            remove={() => onChange(steps.toSpliced(index, 1))}
          />
        ))}
      </ol>
    )}
    <Button variant="link" className="start" onClick={() => onChange([...steps, newFollowupStep()])}>
      <Plus className="icon" />
      添加追问
    </Button>
  </div>
)

type StepProps = {
  /**
   * Tells equal controls apart for assistive technology, such as 所有沉默客户第2次.
   */
  name: string
  place: number
  step: SilenceStep
  /**
   * Changing the mode sends nothing else, so text and scripts written for another mode stay in the
   * step and show again on return.
   */
  put(part: Partial<SilenceStep>): void
  remove(): void
}

/**
 * The mode decides what follows: `fixed` shows one text, `reference` a list of scripts, and any
 * other mode neither. A step without `scripts` shows one blank row that isn't stored until it is
 * edited: typing `a` turns `['']` into `['a']`.
 */
const Step = ({ name, place, step, put, remove }: StepProps) => (
  <li className="skill-entry">
    <header className="beside">
      <span className="small quiet">第{place}次追问，等待时间 (秒)</span>
      <RemoveTool className="push" label={`删除${name}追问`} onClick={remove}>
        <Trash2 className="icon" />
      </RemoveTool>
    </header>
    <div className="follow-up-how">
      <NumberInput
        aria-label={`${name}等待时间`}
        min={0}
        empty={null}
        value={step.seconds}
        onChange={seconds => put({ seconds })}
      />
      <NativeSelect
        aria-label={`${name}内容方式`}
        value={step.mode}
        onChange={({ target }) => {
          // The event gives a plain string; finding it in the list narrows it to a known mode
          // without a cast.
          const mode = FOLLOWUP_CONTENT_MODES.find(([id]) => id === target.value)?.[0]
          // A value that isn't in the list changes nothing.
          if (mode) put({ mode })
        }}
      >
        <Options options={FOLLOWUP_CONTENT_MODES} />
      </NativeSelect>
    </div>
    {step.mode === 'fixed' && (
      <>
        <span className="small quiet">文本</span>
        <Textarea
          aria-label={`${name}消息内容`}
          placeholder="输入消息内容"
          value={step.text}
          onChange={event => put({ text: event.target.value })}
        />
      </>
    )}
    {step.mode === 'reference' && (
      <Scripts name={name} scripts={step.scripts ?? ['']} onChange={scripts => put({ scripts })} />
    )}
  </li>
)

type ScriptsProps = { name: string; scripts: readonly string[]; onChange(scripts: string[]): void }

/**
 * An empty list shows just the add button, unlike a missing one, for which Step passes a blank
 * row. Removing the second of `a`, `b`, `c` leaves `a`, `c`, and `c` takes over its number and
 * key. That works because the text comes from `scripts` and not from state in the row.
 */
const Scripts = ({ name, scripts, onChange }: ScriptsProps) => (
  <>
    {scripts.map((script, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a script is its place
      <div key={index} className="follow-up-script">
        <Textarea
          aria-label={`${name}参考话术${index + 1}`}
          placeholder="请输入参考话术"
          value={script}
          onChange={event => onChange(scripts.with(index, event.target.value))}
        />
        <RemoveTool label={`删除参考话术${index + 1}`} onClick={() => onChange(scripts.toSpliced(index, 1))}>
          <Trash2 className="icon" />
        </RemoveTool>
      </div>
    ))}
    <Button variant="link" className="start small" onClick={() => onChange([...scripts, ''])}>
      <Plus className="icon" />
      添加参考话术
    </Button>
  </>
)
