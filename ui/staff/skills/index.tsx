import { useCallback, useRef, useState } from 'react'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import type { ScrollTabsHandle } from '#ui/kit/parts/index.ts'
import type { Catalogue, StaffForm } from '../shared/form.tsx'
import { outlineOf } from './rules.ts'
import { SkillFlow } from './skill-flow.tsx'
import { SkillPanel } from './skill-panel.tsx'
import './skills.css'

type StaffSkillsCanvasProps = StaffForm & {
  spaces: Catalogue
  channels: Catalogue
  /** What can be learnt about customers; a record's `data` holds `key` and `description`. */
  customerFields: Catalogue
  /** What the editor's tour points at: its panel is opened. */
  guideNode?: 'lead' | 'extract'
}

type Open = { skill: StaffSkillId; tab?: string }

/** How a staff member goes through a conversation: the flow of its skills, and everything about one of them. */
export function StaffSkillsCanvas({ data, change, guideNode, ...catalogues }: StaffSkillsCanvasProps) {
  const { navigate } = useEditorGuard()
  const whole = useRef<HTMLDivElement>(null)
  const tabs = useRef<ScrollTabsHandle>(null)
  const [open, setOpen] = useState<Open | null>({ skill: guideNode ?? 'filter' })
  const [guided, setGuided] = useState(guideNode)
  if (guided !== guideNode) {
    setGuided(guideNode)
    if (guideNode) setOpen({ skill: guideNode })
  }

  const chosen = open?.skill
  const choose = useCallback(
    (skill: StaffSkillId, tab?: string) => {
      if (skill !== chosen) navigate(() => setOpen({ skill, tab }))
      else if (tab) tabs.current?.show(tab)
    },
    [chosen, navigate],
  )
  function close() {
    // The keyboard goes on from the skill.
    whole.current?.querySelector<HTMLElement>('.skill-node [aria-current]')?.focus()
    setOpen(null)
  }
  return (
    <div ref={whole} className="staff-skills">
      <SkillFlow outline={outlineOf(data)} change={change} chosen={chosen} choose={choose} />
      {open && (
        <SkillPanel
          key={open.skill}
          form={{ data, change }}
          tabs={tabs}
          {...catalogues}
          skill={open.skill}
          start={open.tab}
          close={() => navigate(close)}
        />
      )}
    </div>
  )
}
