/*
 * Holds the line drawings for empty and failed places. Each entry pairs a view box with a
 * component that returns bare SVG shapes; Drawing looks the entry up by name and Sketch wraps it
 * in the svg element. Fills are CSS variables, so the colours follow the page's style sheet.
 */
import type { ReactNode } from 'react'

/**
 * Lines returns only the shapes, whose coordinates must fit the box.
 */
type SketchLines = { box: string; Lines: () => ReactNode }

/** A line drawing. It is decorative: the words beside it say the same. */
export const Sketch = ({ box, Lines, className }: SketchLines & { className?: string }) => (
  <svg className={className ? `drawing ${className}` : 'drawing'} viewBox={box} aria-hidden="true">
    <Lines />
  </svg>
)

/**
 * SVG paints in document order: the shadow comes first to lie behind everything, and the pen last
 * to lie over the sheet.
 */
const Empty = () => (
  <>
    <ellipse cx="100" cy="112" rx="84" ry="16" fill="var(--draw-sand)" stroke="none" />
    <path d="M82 92l-18 36M118 92l18 36M100 92v30M100 14v10" />
    <rect x="54" y="24" width="92" height="64" rx="4" fill="var(--sheet)" />
    <path d="M46 88h108v6H46z" fill="var(--draw-peach)" />
    <path d="M70 44h28M70 56h16" strokeDasharray="4 6" />
    <path d="M150 40l-32 32-10 4 4-10 32-32c4-4 10 2 6 6z" fill="var(--accent)" />
  </>
)

/**
 * The second bubble starts at x 92 and covers the first one's right end, which reaches 120. The
 * three strokes of almost no length mark points in it.
 */
const Chat = () => (
  <>
    <ellipse cx="100" cy="112" rx="84" ry="16" fill="var(--draw-sand)" stroke="none" />
    <path
      d="M36 30h72c8 0 12 4 12 12v26c0 8-4 12-12 12H64L48 94V80H36c-8 0-12-4-12-12V42c0-8 4-12 12-12z"
      fill="var(--sheet)"
    />
    <path d="M42 48h58M42 62h34" />
    <path
      d="M104 62h60c8 0 12 4 12 12v22c0 8-4 12-12 12h-6v14l-16-14h-38c-8 0-12-4-12-12V74c0-8 4-12 12-12z"
      fill="var(--accent)"
    />
    <path d="M118 85h.010M134 85h.010M150 85h.010" strokeWidth="4" />
  </>
)

/**
 * A plug and a socket pulled apart: the prongs end at x 94 and the socket begins at 118.
 */
const Failed = () => (
  <>
    <ellipse cx="100" cy="112" rx="84" ry="16" fill="var(--draw-sand)" stroke="none" />
    <path d="M14 96c20 0 14-26 36-26" />
    <path d="M50 54h22c6 0 10 4 10 10v12c0 6-4 10-10 10H50z" fill="var(--sheet)" />
    <path d="M82 62h12M82 78h12" />
    <path d="M186 96c-20 0-14-26-36-26" />
    <path d="M150 54h-20c-8 0-12 4-12 12v8c0 8 4 12 12 12h20z" fill="var(--accent)" />
    <path d="M106 42V30M92 46l-7-9M120 46l7-9" />
  </>
)

/** Shown in place of an empty or failed list. */
const faceDrawings = {
  empty: { box: '0 0 200 140', Lines: Empty },
  chat: { box: '0 0 200 140', Lines: Chat },
  failed: { box: '0 0 200 140', Lines: Failed },
}

/**
 * Derived from the object, so a new entry there extends both the type and the list.
 */
export type DrawingName = keyof typeof faceDrawings
/**
 * The cast is needed because Object.keys is typed as returning plain strings.
 */
export const drawingNames = Object.keys(faceDrawings) as DrawingName[]

/** A drawing for empty and failed places, which any page may need. */
export const Drawing = ({ name, className }: { name: DrawingName; className?: string }) => (
  <Sketch {...faceDrawings[name]} className={className} />
)
