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
  /** The fields that can be collected about customers. `data` contains `key` and `description`. */
  customerFields: Catalogue
  /** Opens the panel of this skill whenever the object changes. */
  place: { skill?: StaffSkillId }
}

type Open = { skill: StaffSkillId; tab?: string }

/** The section "技能矩阵": the flow of the skills, and a panel for the selected one. */
export function StaffSkillsCanvas({ data, change, place, ...catalogues }: StaffSkillsCanvasProps) {
  const { navigate } = useEditorGuard()
  const whole = useRef<HTMLDivElement>(null)
  const tabs = useRef<ScrollTabsHandle>(null)
  const [open, setOpen] = useState<Open | null>({ skill: place.skill ?? 'filter' })
  const [shown, setShown] = useState(place)
  if (shown !== place) {
    setShown(place)
    if (place.skill) setOpen({ skill: place.skill })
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
    // Returns the focus to the skill.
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
