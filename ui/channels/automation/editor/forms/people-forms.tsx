/*
 * Edits the steps that choose tags, an AI employee or human agents. The forms take their options
 * from the editing context, show the values of the node they are given and report just the changed
 * field through change, so they hold no state.
 */
import type { AiNode, AssignNode, TagNode } from '#common/channels/flows/records.ts'
import { ChecklistPicker, Field } from '#ui/kit/parts/index.ts'
import { withChosen } from '../../offered.ts'
import { Choice } from '../choice.tsx'
import { useEditing } from '../editing.ts'
import type { NodeFormProps } from './form.ts'

type SeveralProps = {
  label: string
  options: readonly { id: string; name: string }[]
  value: readonly string[]
  missing: string
  onChange(ids: string[]): void
}

/**
 * The label serves both the field and the picker; the other props pass through untouched.
 */
const Several = ({ label, ...choice }: SeveralProps) => (
  <Field label={label}>
    <ChecklistPicker label={label} empty="暂无可选项" {...choice} />
  </Field>
)

/**
 * The hook is called within the props, so this part must not move behind a condition.
 */
export const TagForm = ({ node, change }: NodeFormProps<TagNode>) => (
  <Several
    label="选择顾客标签"
    missing="标签已失效"
    options={useEditing().resources.tag}
    value={node.tag_ids}
    onChange={tag_ids => change({ tag_ids })}
  />
)

export function AiForm({ node, change }: NodeFormProps<AiNode>) {
  // The const assertion makes each entry a pair of id and name, as the option list needs, instead
  // of a string array of any length.
  const staff = useEditing().resources.staff.map(({ id, name }) => [id, name] as const)
  return (
    <Choice
      label="分配给"
      value={node.staff_id}
      options={withChosen([['', '请选择 AI 员工'], ...staff], node.staff_id, '员工已失效')}
      onChange={staff_id => change({ staff_id })}
    />
  )
}

/**
 * An empty policy means that no rule is chosen yet. Scope and offline have no such entry: both of
 * their options are real choices.
 */
export const AssignForm = ({ node, change }: NodeFormProps<AssignNode>) => (
  <>
    <Choice
      label="在以下对话中生效"
      value={node.scope}
      options={[
        ['assigned', '对话已分配给人工客服'],
        ['unassigned', '对话未分配'],
      ]}
      onChange={scope => change({ scope })}
    />
    <Several
      label="分配给"
      missing="客服已失效"
      options={useEditing().resources.member}
      value={node.member_ids}
      onChange={member_ids => change({ member_ids })}
    />
    <Choice
      label="以上指定客服可分配时"
      value={node.policy}
      options={[
        ['', '选择可分配时规则'],
        ['round_robin', '轮流分配'],
        ['load', '负载分配'],
        ['random', '随机分配'],
        ['weight', '权重分配'],
      ]}
      onChange={policy => change({ policy })}
    />
    <Choice
      label="以上指定客服都不可分配时"
      value={node.offline}
      options={[
        ['skip', '跳过'],
        ['assign', '仍然分配'],
      ]}
      onChange={offline => change({ offline })}
    />
    <p className="small quiet">不可分配指客服不在线</p>
  </>
)
