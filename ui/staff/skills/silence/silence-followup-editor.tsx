/*
 * Edits who is written to after falling silent: a list of specific targets, each with conditions
 * and follow-ups of its own, and below them the follow-ups for all other silent customers. Edits
 * travel upwards: a Target reports a part of itself, `putTargets` puts the new list into the
 * value, and `onChange` gets that value whole. Both kinds of target share FollowUpSteps for what
 * is said. The place of a target in the list matters, since the text on screen promises that the
 * first match from the top is used.
 */
import { Plus, Trash2 } from 'lucide-react'
import { newFollowupStep, type SilenceFollowup, type SilenceTarget } from '#common/staff/skills.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { Button, Input, RemoveTool } from '#ui/kit/parts/index.ts'
import { SILENCE_CONDITION_OPERATORS } from '#ui/staff/shared/vocabularies.ts'
import type { FieldChoice } from '../rules.ts'
import { FollowUpSteps } from './follow-up-steps.tsx'

type SilenceFollowupEditorProps = {
  value: SilenceFollowup
  onChange(value: SilenceFollowup): void
  /** What can be known of a customer. */
  fields: readonly FieldChoice[]
}

/** Who is written to after falling silent, when and with what. */
export function SilenceFollowupEditor({ value, onChange, fields }: SilenceFollowupEditorProps) {
  // Either list may be absent. The defaults serve the display, and a list is stored with its first
  // edit, so editing `steps` doesn't add `targets`.
  const { targets = [], steps = [] } = value
  // Spreading `value` first keeps what this editor doesn't show, such as the `style` that the
  // panel edits beside it.
  const putTargets = (next: SilenceTarget[]) => onChange({ ...value, targets: next })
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
   * Gets `conditions` or `steps` alone; the parent spreads the part over the target, so the other
   * one stays.
   */
  put(part: Partial<SilenceTarget>): void
  remove(): void
}

/**
 * ConditionRows speaks of `op`, the stored conditions of `operator`, so the names are mapped on
 * the way in and back on the way out. Just the three fields named there survive an edit; a further
 * field would have to be added to both mappings. A new row starts with the first field, or with an
 * empty key when there are no fields.
 */
function Target({ place, target: { conditions, steps }, fields, put, remove }: TargetProps) {
  const owner = `指定客户${place}`
  // Shared by the input and the labels of the row, so that both name a condition alike: place 2
  // and `at` 1 give 指定客户2条件1.
  const nameOf = (at: number) => `${owner}条件${at}`
  // One kind serves all fields, as `kindOf` ignores which field is meant: the value is a plain
  // string.
  const kind: ConditionKind<string> = {
    operators: SILENCE_CONDITION_OPERATORS,
    fresh: () => '',
    alike: true,
    // `empty` and `not_empty` need nothing to compare with, so they get no input.
    control: ({ op, value, place: at, onChange }) =>
      op === 'empty' || op === 'not_empty' ? null : (
        <Input
          aria-label={`${nameOf(at)}内容`}
          placeholder="请输入"
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      ),
  }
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
        kindOf={() => kind}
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
