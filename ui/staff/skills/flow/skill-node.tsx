import type { ReactNode } from 'react'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { Checkbox } from '#ui/kit/parts/index.ts'
import type { StaffForm } from '../../shared/form.ts'
import { isSkillOn, switchSkill } from '../rules.ts'
import { SkillMark } from './skill-mark.tsx'

export type SkillNodeProps = {
  form: StaffForm
  id: StaffSkillId
  label: string
  /** A word on how it goes about it. */
  mark?: string
  chosen: boolean
  choose(): void
  /** Where the skill can have knowledge of its own. */
  showKnowledge?(): void
  children?: ReactNode
}

/** A skill in the flow: pressed anywhere beside its controls it opens. */
export function SkillNode({ form, id, label, mark, chosen, choose, showKnowledge, children }: SkillNodeProps) {
  const isOn = isSkillOn(form.data, id)
  const skill = form.data.skills?.[id]
  return (
    <div className="skill-node" data-off={isOn ? undefined : ''}>
      <header>
        <SkillMark skill={id} />
        <button type="button" className="title" aria-current={chosen || undefined} onClick={choose}>
          {label}
          {mark && <small>{mark}</small>}
        </button>
        <Checkbox
          role="switch"
          label={<span className="only-spoken">{label}技能开关</span>}
          checked={isOn}
          onChange={enabled => switchSkill(form, id, enabled)}
        />
      </header>
      {showKnowledge && (
        <button type="button" className="beside" onClick={showKnowledge}>
          <span className="quiet">业务知识</span>{' '}
          {skill?.knowledge_ids ? `${skill.knowledge_ids.length} 个知识库` : '未设置专属知识'}
        </button>
      )}
      {children}
    </div>
  )
}
