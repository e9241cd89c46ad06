/*
 * Draws small props as SVG shapes that scenes place by a point and, for most, a scale. Paths use
 * coordinates around a local origin, which At puts at the caller's spot. That origin differs: some
 * props stand on it and others surround it, so check the path before lining one up with a shelf.
 */
import { At } from './place.tsx'

/** Small things that several scenes show. */
type Spot = { x: number; y: number; scale?: number }

export const Paw = ({ x, y, scale = 1, fill }: Spot & { fill: string }) => (
  <At x={x} y={y} scale={scale}>
    <path d="M0 4c-12 0-24 14-22 26 2 8 12 6 22 6s20 2 22-6C24 18 12 4 0 4z" fill={fill} />
    <ellipse cx="-26" cy="2" rx="8" ry="11" fill={fill} />
    <ellipse cx="-10" cy="-14" rx="8" ry="11" fill={fill} />
    <ellipse cx="10" cy="-14" rx="8" ry="11" fill={fill} />
    <ellipse cx="26" cy="2" rx="8" ry="11" fill={fill} />
  </At>
)

/**
 * Centred on the origin and 34 high, so resting it on a rail at y=250 takes y=232, which puts its
 * lower edge at 249.
 */
export const Dumbbell = ({ x, y, scale = 1 }: Spot) => (
  <At x={x} y={y} scale={scale}>
    <path d="M-16-5h32V5h-32z" fill="var(--sheet)" />
    <rect x="-30" y="-17" width="14" height="34" rx="4" fill="var(--ink)" />
    <rect x="16" y="-17" width="14" height="34" rx="4" fill="var(--ink)" />
  </At>
)

export const Apple = ({ x, y, scale, fill }: Spot & { fill: string }) => (
  <At x={x} y={y} scale={scale}>
    <path d="M0-22c-14-8-24 4-20 18C-17 8-8 10 0 6c8 4 17 2 20-10 4-14-6-26-20-18z" fill={fill} />
    <path d="M0-22c0-6 2-10 6-12" />
  </At>
)

export const Bowl = ({ x, y, scale }: Spot) => (
  <At x={x} y={y} scale={scale}>
    <path d="M-14-54c-6-10 6-14 0-26M8-54c-6-10 6-14 0-26M24-38l40-22M26-34l42-16" />
    <path d="M-40-34c10-12 70-12 80 0z" fill="var(--draw-peach)" />
    <path d="M-46-34h92C44-12 30 0 18 0h-36c-12 0-26-12-28-34z" fill="var(--sheet)" />
    <path d="M-40-22h80" />
  </At>
)

/**
 * Stands on y=0 like Bowl, but x marks the left edge of the body, not the middle: it spans 0 to
 * 32, the lid -3 to 35.
 */
export const Cup = ({ x, y, scale }: Spot) => (
  <At x={x} y={y} scale={scale}>
    <path d="M0-34h32L28 0H4z" fill="var(--sheet)" />
    <path d="M-3-40h38v6H-3z" fill="var(--draw-peach)" />
  </At>
)

const Wheel = ({ x, y, r = 44 }: { x: number; y: number; r?: number }) => (
  <At x={x} y={y}>
    <circle r={r} fill="var(--ink)" />
    <circle r={r * 0.56} fill="var(--sheet)" />
    <circle r={r * 0.16} fill="var(--ink)" />
  </At>
)

/**
 * Has no position of its own, so the caller wraps it in At. The body ends at y=-12, but the wheels
 * reach -10 + 44 = 34, the level to line up with a support. They come last to cover the body's
 * lower edge.
 */
export const Car = () => (
  <>
    <path
      d="M10-24c-2-46 18-64 62-70l62-10 50-58c8-8 16-12 28-12h116c16 0 26 4 34 14l42 54 58 10c30 6 44 24 44 56v16c0 8-4 12-12 12H22c-8 0-12-4-12-12z"
      fill="var(--accent)"
    />
    <path d="M156-108l40-46c4-4 8-6 16-6h46v52zM274-160h56c10 0 16 2 22 10l32 42H274z" fill="var(--draw-sky)" />
    <path d="M266-160V-12M286-84h22M12-60h34v-22M506-58h-24v-24" />
    <Wheel x={112} y={-10} />
    <Wheel x={400} y={-10} />
  </>
)
