import type { ReactNode } from 'react'

export type SketchLines = { box: string; Lines: () => ReactNode }

/** One of the drawings in lines, as a picture beside the words that say the same. */
export const Sketch = ({ box, Lines, className }: SketchLines & { className?: string }) => (
  <svg className={className ? `drawing ${className}` : 'drawing'} viewBox={box} aria-hidden="true">
    <Lines />
  </svg>
)
