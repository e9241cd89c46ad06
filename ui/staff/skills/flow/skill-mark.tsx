/*
 * Draws the small picture that stands for a skill. A table holds a background colour and the
 * shapes for each skill id, and the component sets them into a common 40 by 40 frame. Shapes that
 * give no fill or stroke of their own inherit the frame's: no fill, ink outline.
 */
import type { ReactNode } from 'react'
import type { StaffSkillId } from '#common/staff/skills.ts'

/**
 * CSS variables rather than fixed colours, so the pictures follow the page's styles without
 * rendering again.
 */
const sheet = 'var(--sheet)'
const accent = 'var(--accent)'

/** What a skill does, as a thing on a ground of its own. */
const marks: Record<StaffSkillId, readonly [ground: string, thing: ReactNode]> = {
  // A funnel that lets one through.
  filter: [
    'var(--draw-sky)',
    <>
      <path d="M9.5 10h21l-8 9.5v6.5l-5 2.5v-9z" fill={sheet} />
      <path d="M13 14.2h14" />
      <circle cx="20" cy="33" r="2" fill={accent} />
    </>,
  ],
  // A name card.
  lead: [
    'var(--draw-peach)',
    <>
      <rect x="7.5" y="11" width="25" height="18" rx="3" fill={sheet} />
      <path d="M10.5 25.5c.3-2.6 1.8-3.8 4-3.8s3.7 1.2 4 3.8z" fill={accent} />
      <circle cx="14.5" cy="17.8" r="2.4" fill={accent} />
      <path d="M22.5 17.5h6M22.5 22.5h4" />
    </>,
  ],
  // Kind words.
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
  // Notes being taken.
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
 * Hidden from screen readers, so the skill's name has to stand beside it as text, as `SkillNode`
 * does.
 */
export function SkillMark({ skill }: { skill: StaffSkillId }) {
  // The ground is painted before the thing because SVG stacks in document order; the other way
  // round it would cover the drawing.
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
