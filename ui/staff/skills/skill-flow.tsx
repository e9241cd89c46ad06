/*
 * Draws the skills as two lists, those that run in sequence and those that run in the background,
 * each skill with a switch and a way to its settings. What is shown comes from `outline`; edits go
 * out through `putSkill` and `switchSkill`, and the parent decides what opening a skill does. The
 * zoom is the one state kept here. The memo compares props by content, so that an outline built
 * anew with the same content needn't be drawn again.
 */
import { CircleStop, Maximize, ZoomIn, ZoomOut } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import type { StaffSkillId } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Checkbox, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import type { StaffForm } from '../shared/form.tsx'
import { putSkill, type SkillOutline, switchSkill } from './rules.ts'
import { KNOWLEDGE } from './skill-panel.tsx'
import './flow.css'

/**
 * In tenths, like the state: 5 is half size and 15 one and a half times.
 */
const MIN_ZOOM = 5
const MAX_ZOOM = 15

/** The number of skills that run in sequence. The others run throughout. */
const SEQUENTIAL_SKILLS = 3

/**
 * Pairs of id and label for the select in the filter's node. The ids are the values written to
 * `reject_action`.
 */
const rejections = [
  ['stop', 'AI 停止接待'],
  ['service', '服务'],
] as const

/**
 * What takes a customer on to the next skill, shown beneath the node. A skill without an entry
 * gets no such line.
 */
const passages: Partial<Record<StaffSkillId, string>> = { filter: '符合目标', lead: '获线成功' }

/**
 * Takes `change` rather than the whole form, which keeps the form's data out of the comparison of
 * props.
 */
type SkillFlowProps = Pick<StaffForm, 'change'> & {
  outline: SkillOutline
  chosen: StaffSkillId | undefined
  /** `tab`: the tab of the skill's panel to show. */
  choose(skill: StaffSkillId, tab?: string): void
}

/** A customer's way through the skills. */
export const SkillFlow = memo(({ outline, change, chosen, choose }: SkillFlowProps) => {
  /** In tenths, which avoids rounding errors. */
  const [zoom, setZoom] = useState(10)
  // `rejectedAreServed` sets both the select and the mark for rejected customers, so the two
  // agree.
  const { rejectedAreServed, isDirect, sendsCards } = outline

  // Extra controls by skill, placed in the node as its children; a skill without an entry gets
  // `undefined`, which renders nothing. The select's handler narrows the element's string to one
  // of the two actions, and anything but `service` becomes `stop`.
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
  // Position in `outline.nodes` decides how a skill is treated. With SEQUENTIAL_SKILLS at 3,
  // indexes 0 to 2 land in the ordered list and get a button for their knowledge, while those from
  // 3 on land in the background list without one. The outline must therefore put the sequential
  // skills first.
  const nodes = outline.nodes.map((node, index) => {
    const { id } = node
    return (
      <li key={id}>
        <SkillNode
          {...node}
          mark={id === 'lead' ? (sendsCards ? '发名片' : '问名片') : undefined}
          chosen={id === chosen}
          choose={() => choose(id)}
          showKnowledge={index < SEQUENTIAL_SKILLS ? () => choose(id, KNOWLEDGE) : undefined}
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

  // The state is divided by 10 for the style, so 11 becomes 1.1. The buttons move by 1 and are
  // disabled at the limits, which keeps the zoom from 5 to 15. 适配 returns to 10, the natural size,
  // and measures nothing.
  return (
    <section className="skill-canvas" aria-label="接待流程">
      <div className="skill-canvas-scroll scrolls">
        <div className="skill-flow" style={{ zoom: zoom / 10 }}>
          <p className="small quiet">接待流程 · 按顺序执行</p>
          <ol>{nodes.slice(0, SEQUENTIAL_SKILLS)}</ol>
          <p className="small quiet">后台技能 · 全程运行</p>
          <ul>{nodes.slice(SEQUENTIAL_SKILLS)}</ul>
        </div>
      </div>
      <div className="toolbar" role="toolbar" aria-label="画布缩放">
        <Tool label="缩小" disabled={zoom <= MIN_ZOOM} onClick={() => setZoom(zoom - 1)}>
          <ZoomOut className="icon" />
        </Tool>
        <Tool label="适配" onClick={() => setZoom(10)}>
          <Maximize className="icon" />
        </Tool>
        <Tool label="放大" disabled={zoom >= MAX_ZOOM} onClick={() => setZoom(zoom + 1)}>
          <ZoomIn className="icon" />
        </Tool>
      </div>
    </section>
  )
}, deepEqual)

/**
 * The flow spreads a node of the outline into these props and adds the rest, so a new field of the
 * node arrives here by itself.
 */
type SkillNodeProps = SkillOutline['nodes'][number] & {
  /** A short note on the method. */
  mark?: string
  chosen: boolean
  choose(): void
  /** Only for skills that can have their own knowledge. */
  showKnowledge?(): void
  turn(isOn: boolean): void
  children?: ReactNode
}

/** A skill in the flow. A click anywhere beside its controls opens it. */
function SkillNode(props: SkillNodeProps) {
  // An `undefined` count of `knowledge` differs from 0: the first reads 未设置专属知识, the second 0
  // 个知识库, for a skill whose own selection is still empty. React leaves out attributes that are
  // `undefined`, so `data-off` exists only while the skill is off, and `aria-current` only on the
  // chosen one.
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

/**
 * Custom properties shared by the drawings, so their colours come from the style sheet.
 */
const sheet = 'var(--sheet)'
const accent = 'var(--accent)'

/** The icons of the skills: background colour and drawing. */
const marks: Record<StaffSkillId, readonly [ground: string, thing: ReactNode]> = {
  // A funnel.
  filter: [
    'var(--draw-sky)',
    <>
      <path d="M9.5 10h21l-8 9.5v6.5l-5 2.5v-9z" fill={sheet} />
      <path d="M13 14.2h14" />
      <circle cx="20" cy="33" r="2" fill={accent} />
    </>,
  ],
  // A business card.
  lead: [
    'var(--draw-peach)',
    <>
      <rect x="7.5" y="11" width="25" height="18" rx="3" fill={sheet} />
      <path d="M10.5 25.5c.3-2.6 1.8-3.8 4-3.8s3.7 1.2 4 3.8z" fill={accent} />
      <circle cx="14.5" cy="17.8" r="2.4" fill={accent} />
      <path d="M22.5 17.5h6M22.5 22.5h4" />
    </>,
  ],
  // A speech bubble with a heart.
  service: [
    'var(--draw-leaf)',
    <>
      <path
        d="M11 9.5h18c1.7 0 3 1.3 3 3v11c0 1.7-1.3 3-3 3H19.5L14 31.5v-5h-3c-1.7 0-3-1.3-3-3v-11c0-1.7 1.3-3 3-3z"
        fill={sheet}
      />
      <path d="M20 23c-6.8-4.2-4-9.6 0-6.4 4-3.2 6.8 2.2 0 6.4z" fill={accent} />
    </>,
  ],
  // An alarm clock.
  silence: [
    'var(--draw-sand)',
    <>
      <path d="M9 14.5c0-3 2-5 5-5M31 14.5c0-3-2-5-5-5" />
      <path d="M14 29.5l-2 2.5M26 29.5l2 2.5" />
      <circle cx="20" cy="21.5" r="9.5" fill={sheet} />
      <path d="M20 16v5.5l3.8 2.2" stroke={accent} strokeWidth="2.2" />
    </>,
  ],
  // A notepad with a pencil.
  extract: [
    'var(--draw-clay)',
    <>
      <rect x="9" y="8.5" width="18" height="23" rx="2.5" fill={sheet} />
      <path d="M13 14.5h10M13 19.5h7M13 24.5h4" />
      <path d="M31.5 14.5l3 3-10.5 10.5-4 1 1-4z" fill={accent} />
    </>,
  ],
}

/**
 * The svg sets no fill and an ink stroke for all shapes, so a drawing names just what differs.
 * Coordinates lie in a box of 40 by 40. The icon is hidden from screen readers, so the name of the
 * skill has to stand beside it as text.
 */
export function SkillMark({ skill }: { skill: StaffSkillId }) {
  const [ground, thing] = marks[skill]
  return (
    <svg
      className="skill-mark"
      viewBox="0 0 40 40"
      fill="none"
      stroke="var(--ink)"
      strokeWidth="1.75"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <rect width="40" height="40" rx="12" fill={ground} stroke="none" />
      {thing}
    </svg>
  )
}
