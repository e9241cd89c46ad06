/*
 * Edits the knowledge spaces that belong to one skill alone. Whether the skill has its own is told
 * by the presence of `knowledge_ids`: the add button stores an empty list, the selector replaces
 * it, and dropKnowledge takes the member away again.
 */
import { Plus } from 'lucide-react'
import { Button } from '#ui/kit/parts/index.ts'
import type { Catalogue, StaffForm } from '../../shared/form.ts'
import { RecordMultiSelect } from '../../shared/record-multi-select.tsx'
import { dropKnowledge, type KnowingSkill, putSkill } from '../rules.ts'

type SkillKnowledgeProps = { form: StaffForm; skill: KnowingSkill; label: string; spaces: Catalogue }

/** What a skill knows in place of what the staff member knows. */
export function SkillKnowledge({ form, skill, label, spaces }: SkillKnowledgeProps) {
  // Undefined means that the default knowledge applies, while `[]` means own knowledge with
  // nothing selected yet. An empty array is truthy, so the test below keeps the two apart; testing
  // the length would hide the selector right after adding.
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
