import { faceDrawings } from './faces.tsx'
import { modeDrawings } from './modes.tsx'

const drawings = { ...modeDrawings, ...faceDrawings }
export type DrawingName = keyof typeof drawings
export const drawingNames = Object.keys(drawings) as DrawingName[]

/** A drawing beside the words that say the same; only for entrances and for places that are empty. */
export function Drawing({ name, className }: { name: DrawingName; className?: string }) {
  const { box, Lines } = drawings[name]
  return (
    <svg className={className ? `drawing ${className}` : 'drawing'} viewBox={box} aria-hidden="true">
      <Lines />
    </svg>
  )
}
