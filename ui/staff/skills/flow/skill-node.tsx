import type { ReactNode } from 'react'
import { Checkbox } from '#ui/kit/parts/index.ts'
import type { SkillOutline } from '../rules.ts'
import { SkillMark } from './skill-mark.tsx'

type SkillNodeProps = SkillOutline['nodes'][number] & {
  /** A word on how it goes about it. */
  mark?: string
  chosen: boolean
  choose(): void
  /** Where the skill can have knowledge of its own. */
  showKnowledge?(): void
  turn(isOn: boolean): void
  children?: ReactNode
}

/** A skill in the flow: pressed anywhere beside its controls it opens. */
export function SkillNode(props: SkillNodeProps) {
  const { id, label, isOn, knowledge, mark, chosen, choose, showKnowledge, turn, children } = props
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
          onChange={turn}
        />
      </header>
      {showKnowledge && (
        <button type="button" className="beside" onClick={showKnowledge}>
          <span className="quiet">业务知识</span> {knowledge === undefined ? '未设置专属知识' : `${knowledge} 个知识库`}
        </button>
      )}
      {children}
    </div>
  )
}
