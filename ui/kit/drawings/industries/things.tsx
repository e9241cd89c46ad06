/*
 * Holds the pieces that the street scenes share: a shop front with its awning, and small objects
 * drawn around an origin of their own. The shop paints from back to front: wall, sign, window, the
 * window's contents, frame, door, awning, and last whatever stands before it. Its contents share
 * its scaled group, so they use its coordinates and not the page's. The scale keeps the foot on
 * the ground, as 736 * 0.82 + 132 is about 736.
 */
import type { ReactNode } from 'react'
import { At, Words } from './place.tsx'

/** An awning over a shop window: `width` at the wall, wider in front; every other stripe is coloured. */
export function Awning({
  x,
  y,
  width,
  stripes = 9,
  fill = 'var(--accent)',
}: {
  x: number
  y: number
  width: number
  /**
   * Must be a whole number of at least 1, as it divides the width and repeats the scallops. An odd
   * number gives both outer stripes the colour.
   */
  stripes?: number
  fill?: string
}) {
  // Edge of a stripe at the wall; for a width of 918 and 9 stripes, edge 1 is at 102.
  const above = (stripe: number) => (width / stripes) * stripe
  // The same edge at the front, where the cloth is 92 wider, 46 on either side. For 918 and 9
  // stripes edge 0 is at -46 and edge 9 at 964.
  const below = (stripe: number) => ((width + 92) / stripes) * stripe - 46
  // Width of one scallop, equal to the distance between two front edges. The two must agree, or
  // the scallops miss the seams.
  const sag = (width + 92) / stripes
  // One more edge than there are stripes: dropping the last leaves the left edge of each stripe,
  // dropping both ends leaves the inner seams.
  const edges = Array.from({ length: stripes + 1 }, (_, stripe) => stripe)
  // Runs along the wall, down the right side and back leftwards in scallops. These are relative
  // moves that add up to `width` + 92, so they end at -46 and the path closes up the left side.
  const cloth = `M0 0h${width}L${below(stripes)} 84${`c0 34-${sag} 34-${sag} 0`.repeat(stripes)}z`
  // The coloured stripes have no stroke and would cover half of the outline, so the outline is
  // drawn again on top, together with the seams.
  return (
    <At x={x} y={y}>
      <path d={cloth} fill="var(--sheet)" />
      {edges
        .slice(0, -1)
        .map(
          stripe =>
            stripe % 2 === 0 && (
              <path
                key={stripe}
                d={`M${above(stripe)} 0H${above(stripe + 1)}L${below(stripe + 1)} 84c0 34-${sag} 34-${sag} 0z`}
                fill={fill}
                stroke="none"
              />
            ),
        )}
      <path
        d={`${cloth}${edges
          .slice(1, -1)
          .map(stripe => `M${above(stripe)} 0L${below(stripe)} 84`)
          .join('')}`}
      />
    </At>
  )
}

type ShopProps = {
  /**
   * Set around 655, the middle of the dark board, 196 + 918 / 2.
   */
  sign: string
  /** The colour of the awning; without one the wall stays bare. */
  awning?: string
  door?: string
  /** The contents of the window, from 212 to 772 and from 372 to 636. */
  children: ReactNode
  /** Drawn in front of the shop. */
  before?: ReactNode
}

/** A shop from the street, drawn from 150 to 1160 and standing on 736. */
export const Shop = ({ sign, awning, door = 'var(--draw-clay)', children, before }: ShopProps) => (
  <At x={96} y={132} scale={0.82}>
    <path d="M150 736V150h1010v586z" fill="var(--sheet)" />
    <rect x="196" y="176" width="918" height="84" rx="8" fill="var(--ink)" />
    <Words x={655} y={234} size={46} spacing={18} fill="var(--sheet)">
      {sign}
    </Words>
    <rect x="212" y="372" width="560" height="264" fill="var(--draw-sky)" />
    {children}
    <path d="M196 636h592v22H196z" fill="var(--draw-clay)" />
    <path d="M212 658v78M772 658v78M212 372h560v264M212 372v264" />
    <path d="M852 736V372h208v364z" fill={door} />
    <path d="M880 400h152v212H880z" fill="var(--draw-sky)" />
    <path d="M880 640h152v66H880zM1036 566v34" />
    <rect x="916" y="452" width="80" height="44" rx="6" fill="var(--sheet)" />
    <path d="M936 452l20-26 20 26" />
    <Words x={956} y={482} size={20}>
      营业中
    </Words>
    {awning && <Awning x={196} y={276} width={918} fill={awning} />}
    {before}
  </At>
)

/** Small things that several scenes show. */
type Spot = { x: number; y: number; scale?: number }

/**
 * Pad and toes share one `fill`, and the shape is symmetrical about `x`.
 */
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
 * The weights begin at -16 and 16, exactly where the bar ends, so a longer bar means moving both.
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

/**
 * The origin is the middle of the foot, so `y` is the surface it stands on. The bowl comes last
 * and hides the lower ends of noodles and chopsticks.
 */
export const Bowl = ({ x, y, scale }: Spot) => (
  <At x={x} y={y} scale={scale}>
    <path d="M-14-54c-6-10 6-14 0-26M8-54c-6-10 6-14 0-26M24-38l40-22M26-34l42-16" />
    <path d="M-40-34c10-12 70-12 80 0z" fill="var(--draw-peach)" />
    <path d="M-46-34h92C44-12 30 0 18 0h-36c-12 0-26-12-28-34z" fill="var(--sheet)" />
    <path d="M-40-22h80" />
  </At>
)

/**
 * The origin is the lower left corner, not the middle: to centre it, shift `x` left by 16 times
 * the scale.
 */
export const Cup = ({ x, y, scale }: Spot) => (
  <At x={x} y={y} scale={scale}>
    <path d="M0-34h32L28 0H4z" fill="var(--sheet)" />
    <path d="M-3-40h38v6H-3z" fill="var(--draw-peach)" />
  </At>
)

/**
 * The rim and hub are shares of `r`, so the proportions hold at another size.
 */
const Wheel = ({ x, y, r = 44 }: { x: number; y: number; r?: number }) => (
  <At x={x} y={y}>
    <circle r={r} fill="var(--ink)" />
    <circle r={r * 0.56} fill="var(--sheet)" />
    <circle r={r * 0.16} fill="var(--ink)" />
  </At>
)

/**
 * Takes no position, so the caller wraps it in a group. It is about 500 wide from the origin to
 * the right, and the wheels reach 34 below the origin, -10 + 44; allow for that when standing it
 * on something.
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
