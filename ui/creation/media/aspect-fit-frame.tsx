import type { CSSProperties, ReactNode } from 'react'
import { classes } from '#ui/kit/parts/index.ts'
import { aspectOf } from './aspect.ts'
import './aspect-fit-frame.css'

type FrameProps = {
  dimensions: { width?: number; height?: number } | null | undefined
  label?: string
  className?: string
  frameClassName?: string
  children: ReactNode
}

/** Scales a picture or video to fit its box, like `object-fit: contain`. The box needs a size of its own. */
export function AspectFitFrame({ dimensions, label, className, frameClassName, children }: FrameProps) {
  const ratio = { '--ratio': aspectOf(dimensions, 1) } as CSSProperties
  const naming = label === undefined ? {} : { role: 'group', 'aria-label': label }
  return (
    <div className={classes('aspect-fit', className)} style={ratio} {...naming}>
      <div className={frameClassName}>{children}</div>
    </div>
  )
}
