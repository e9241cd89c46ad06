/*
 * Draws the skills as a flow with their switches, beside a toolbar for the zoom. All it knows of
 * the form is the `outline`; edits go out through `putSkill` and `switchSkill`, and opening a
 * skill goes through `choose`. Zoom is the one thing held locally. The order of `outline.nodes`
 * carries meaning, because position decides which list a skill lands in and whether it offers
 * knowledge.
 */
import { CircleStop, Maximize, ZoomIn, ZoomOut } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Checkbox, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import type { StaffForm } from '../../shared/form.ts'
import { KNOWLEDGE } from '../panel/skill-sections.tsx'
import { putSkill, type SkillOutline, switchSkill } from '../rules.ts'
import { SkillNode } from './skill-node.tsx'
import './flow.css'

/**
 * In tenths like `zoom`, so 5 is half size. The steps themselves have no clamp; the limits hold
 * because the buttons are disabled there.
 */
const FEWEST = 5
/**
 * One and a half times the normal size, five steps up from the starting 10.
 */
const MOST = 15

/** So many skills follow each other; the others run throughout. */
const IN_A_ROW = 3

/**
 * Pairs of stored value and shown text. The select's handler turns anything but 'service' into
 * 'stop', so a third choice would need a change there too.
 */
const rejections = [
  ['stop', 'AI 停止接待'],
  ['service', '服务'],
] as const

/**
 * Printed below a node as the condition for moving on. Skills without an entry get no such line.
 */
const passages: Partial<Record<StaffSkillId, string>> = { filter: '符合目标', lead: '获线成功' }

type SkillFlowProps = Pick<StaffForm, 'change'> & {
  outline: SkillOutline
  /**
   * Undefined marks no node, as when the panel is closed.
   */
  chosen: StaffSkillId | undefined
  /** `tab` is the part of the skill that is meant. */
  choose(skill: StaffSkillId, tab?: string): void
}

/** The way of a customer through the skills, at one glance. */
export const SkillFlow = memo(({ outline, change, chosen, choose }: SkillFlowProps) => {
  /** In tenths, which add up. */
  const [zoom, setZoom] = useState(10)
  // `rejectedAreServed` drives both the select and the drawn branch, which keeps the two in
  // agreement.
  const { rejectedAreServed, isDirect, sendsCards } = outline

  // Extra controls by skill, passed to the node as children. They are rebuilt on render because
  // their values come from the outline.
  const details: Partial<Record<StaffSkillId, ReactNode>> = {
    filter: (
      <div className="beside">
        <span className="quiet">不符合</span>
        <NativeSelect
          aria-label="筛选不符合后动作"
          value={rejectedAreServed ? 'service' : 'stop'}
          onChange={({ target }) =>
            putSkill({ change }, 'filter', { reject_action: target.value === 'service' ? 'service' : 'stop' })
          }
        >
          <Options options={rejections} />
        </NativeSelect>
      </div>
    ),
    lead: (
      <Checkbox
        role="switch"
        label="留资直达"
        checked={isDirect}
        onChange={direct => putSkill({ change }, 'lead', { direct })}
      />
    ),
  }
  // Built as one list and cut afterwards, so `index` is the position in the whole flow. Of five
  // nodes, 0 to 2 go into the ordered list and 3 and 4 into the background list, without a
  // knowledge button.
  const nodes = outline.nodes.map((node, index) => {
    const { id } = node
    return (
      <li key={id}>
        <SkillNode
          {...node}
          mark={id === 'lead' ? (sendsCards ? '发名片' : '问名片') : undefined}
          chosen={id === chosen}
          choose={() => choose(id)}
          showKnowledge={index < IN_A_ROW ? () => choose(id, KNOWLEDGE) : undefined}
          turn={isOn => switchSkill({ change }, id, isOn)}
        >
          {details[id]}
        </SkillNode>
        {passages[id] && (
          <p className="skill-passage">
            <span>{passages[id]}</span>
          </p>
        )}
        {id === 'filter' && (
          <span className="skill-rejected" data-to={rejectedAreServed ? 'service' : 'stop'} aria-hidden="true">
            {!rejectedAreServed && <CircleStop className="icon" />}
          </span>
        )}
      </li>
    )
  })

  // The zoom sits on the inner element, so the toolbar keeps its size. CSS zoom changes layout as
  // well, which lets the scroll area grow with the content.
  return (
    <section className="skill-canvas" aria-label="接待流程">
      <div className="skill-canvas-scroll scrolls">
        <div className="skill-flow" style={{ zoom: zoom / 10 }}>
          <p className="small quiet">接待流程 · 按顺序执行</p>
          <ol>{nodes.slice(0, IN_A_ROW)}</ol>
          <p className="small quiet">后台技能 · 全程运行</p>
          <ul>{nodes.slice(IN_A_ROW)}</ul>
        </div>
      </div>
      <div className="toolbar" role="toolbar" aria-label="画布缩放">
        <Tool label="缩小" disabled={zoom <= FEWEST} onClick={() => setZoom(zoom - 1)}>
          <ZoomOut className="icon" />
        </Tool>
        <Tool label="适配" onClick={() => setZoom(10)}>
          <Maximize className="icon" />
        </Tool>
        <Tool label="放大" disabled={zoom >= MOST} onClick={() => setZoom(zoom + 1)}>
          <ZoomIn className="icon" />
        </Tool>
      </div>
    </section>
  )
}, deepEqual)
