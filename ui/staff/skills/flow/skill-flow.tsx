import { CircleStop, Maximize, ZoomIn, ZoomOut } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { STAFF_SKILL_NODES } from '#common/staff/vocabularies.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Checkbox, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import type { StaffForm } from '../../shared/form.ts'
import { KNOWLEDGE } from '../panel/skill-sections.tsx'
import { isSkillOn, putSkill } from '../rules.ts'
import { SkillNode } from './skill-node.tsx'

const FEWEST = 5
const MOST = 15

const rejections = [
  ['stop', 'AI 停止接待'],
  ['service', '服务'],
] as const

const passages: Partial<Record<StaffSkillId, string>> = { filter: '符合目标', lead: '获线成功' }

export type SkillFlowProps = {
  form: StaffForm
  chosen: StaffSkillId | undefined
  /** `tab` is the part of the skill that is meant. */
  choose(skill: StaffSkillId, tab?: string): void
}

/** The way of a customer through the skills, at one glance. */
export function SkillFlow({ form, chosen, choose }: SkillFlowProps) {
  /** In tenths, which add up. */
  const [zoom, setZoom] = useState(10)
  const { filter = {}, lead = {} } = form.data.skills ?? {}
  const isServed = filter.reject_action === 'service'

  const details: Partial<Record<StaffSkillId, ReactNode>> = {
    filter: (
      <div className="beside">
        <span className="quiet">不符合</span>
        <NativeSelect
          aria-label="筛选不符合后动作"
          value={isServed ? 'service' : 'stop'}
          onChange={({ target }) =>
            putSkill(form, 'filter', { reject_action: target.value === 'service' ? 'service' : 'stop' })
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
        checked={lead.direct ?? false}
        onChange={direct => putSkill(form, 'lead', { direct })}
      />
    ),
  }
  const nodes = STAFF_SKILL_NODES.map(([id, label], index) => {
    const isInFlow = index < 3
    return (
      <li key={id}>
        <SkillNode
          {...{ form, id, label }}
          mark={id === 'lead' ? (form.data.lead_method === 'push_card' ? '发名片' : '问名片') : undefined}
          chosen={id === chosen}
          choose={() => choose(id)}
          showKnowledge={isInFlow ? () => choose(id, KNOWLEDGE) : undefined}
        >
          {details[id]}
        </SkillNode>
        {passages[id] && <p className="skill-passage">{passages[id]}</p>}
        {id === 'filter' && (
          <span className="skill-rejected" data-to={isServed ? 'service' : 'stop'} aria-hidden="true">
            {!isServed && <CircleStop className="icon" />}
          </span>
        )}
      </li>
    )
  })

  return (
    <section className="skill-canvas" aria-label="接待流程">
      <div className="skill-canvas-scroll">
        <div className="skill-flow" data-filters={isSkillOn(form.data, 'filter')} style={{ zoom: zoom / 10 }}>
          <p className="small quiet">接待流程 · 按顺序执行</p>
          <ol>{nodes.slice(0, 3)}</ol>
          <p className="small quiet">后台技能 · 全程运行</p>
          <ul>{nodes.slice(3)}</ul>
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
}
