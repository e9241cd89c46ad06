import { faceDrawings } from './faces.tsx'
import { Sketch } from './sketch.tsx'

export type DrawingName = keyof typeof faceDrawings
export const drawingNames = Object.keys(faceDrawings) as DrawingName[]

/** A drawing for places that are empty or have failed: any page may need it. */
export const Drawing = ({ name, className }: { name: DrawingName; className?: string }) => (
  <Sketch {...faceDrawings[name]} className={className} />
)
