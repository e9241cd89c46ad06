/*
 * Draws a row of five houses, each with one trade in its street window and another above, and
 * three people in the street. A house supplies the walls, windows and awning and takes the two
 * trades as elements, which it moves into the windows. The trades must therefore be drawn around
 * their own origin. The group around the houses is scaled, and its offset keeps their feet on the
 * ground: 736 * 0.96 + 29 is about 736.
 */
import type { ReactNode } from 'react'
import { Figure, ShopOwner } from '../../people.tsx'
import { At, Ground, Phone, Tree } from '../place.tsx'
import { Apple, Awning, Bowl, Car, Cup, Dumbbell, Paw } from '../things.tsx'

/**
 * The finger loops come after the blades and cover their lower ends.
 */
const Scissors = () => (
  <>
    <path d="M-20 26L22-40M20 26L-22-40" strokeWidth="4" />
    <circle cx="-26" cy="36" r="14" fill="var(--accent)" />
    <circle cx="26" cy="36" r="14" fill="var(--accent)" />
  </>
)
/**
 * The hole is only a circle in the colour of the house's window, so on another background it would
 * show.
 */
const Key = () => (
  <>
    <path d="M-6 0H6v50h20v12H6v-2H-6zM6 28h14v10H6z" fill="var(--draw-clay)" />
    <circle cy="-14" r="24" fill="var(--draw-clay)" />
    <circle cy="-18" r="8" fill="var(--draw-sky)" />
  </>
)
/**
 * The wire leaves the roller on the right, turns back to the middle and ends at 16, where the
 * handle begins.
 */
const Roller = () => (
  <>
    <path d="M34-28h14v24H0v20" />
    <path d="M-40-42h74v28h-74z" fill="var(--accent)" />
    <path d="M-7 16H7v40H-7z" fill="var(--draw-clay)" />
  </>
)
/**
 * Spans 108, from -54 to 54, which leaves 8 on either side in the upper window of 124.
 */
const Bed = () => (
  <>
    <path d="M-54 30v-66M54 30V4M-54 16H54" />
    <path d="M-54 16V-6H30c16 0 24 8 24 22z" fill="var(--draw-peach)" />
    <path d="M-46-6v-16h34v16z" fill="var(--sheet)" />
  </>
)

/** A house with two trades: one at street level, one above it. */
const House = ({
  x,
  height,
  wall,
  awning,
  street,
  above,
}: {
  /**
   * Left edge of the wall. Walls are 168 wide, so neighbours 168 apart, such as 276 and 444,
   * touch.
   */
  x: number
  /**
   * Height of the wall, written after a minus sign in the path, so it must be positive. The upper
   * window reaches 400, so it must be more than that.
   */
  height: number
  wall: string
  awning: string
  /**
   * Placed with its origin 40 above the lower edge of the street window, so a `y` of 40 stands a
   * thing on that edge, as with the bowl.
   */
  street: ReactNode
  /**
   * Placed around the middle of the upper window, 22 + 62 = 84, and painted over the glass.
   */
  above: ReactNode
}) => (
  <At x={x} y={736}>
    <path d={`M0 0v-${height}h168V0z`} fill={wall} />
    <path d={`M-8-${height}h184v-18H-8z`} fill="var(--draw-clay)" />
    <path d="M22-250v-150h124v150z" fill="var(--draw-sky)" />
    <At x={84} y={-318}>
      {above}
    </At>
    <path d="M10-250h148v12H10z" fill="var(--sheet)" />
    <path d="M18-30v-140h132v140z" fill="var(--draw-sky)" />
    <At x={84} y={-70}>
      {street}
    </At>
    <path d="M18-30h132" />
    <At x={22} y={-216} scale={0.58}>
      <Awning x={0} y={0} width={214} stripes={5} fill={awning} />
    </At>
  </At>
)

/**
 * The car is about 500 wide, so it is shrunk to 0.2, about 100, to fit the upper window.
 */
export default () => (
  <>
    <Tree x={300} scale={0.96} />
    <Tree x={1160} scale={1.02} />
    <Ground />
    <At x={11} y={29} scale={0.96}>
      <House
        x={276}
        height={470}
        wall="var(--sheet)"
        awning="var(--accent)"
        street={<Bowl x={0} y={40} />}
        above={<Scissors />}
      />
      <House
        x={444}
        height={560}
        wall="var(--draw-peach)"
        awning="var(--draw-leaf)"
        street={<Cup x={-24} y={40} scale={1.6} />}
        above={<Dumbbell x={0} y={6} scale={1.5} />}
      />
      <House
        x={612}
        height={490}
        wall="var(--draw-leaf)"
        awning="var(--accent)"
        street={<Paw x={0} y={-14} scale={1.1} fill="var(--draw-clay)" />}
        above={<Bed />}
      />
      <House x={780} height={590} wall="var(--sheet)" awning="var(--draw-clay)" street={<Roller />} above={<Key />} />
      <House
        x={948}
        height={500}
        wall="var(--draw-peach)"
        awning="var(--draw-leaf)"
        street={
          <>
            <Apple x={-34} y={32} scale={1.2} fill="var(--accent)" />
            <Apple x={34} y={32} scale={1.2} fill="var(--accent)" />
            <Apple x={0} y={28} scale={1.3} fill="var(--accent)" />
          </>
        }
        above={
          <At x={-50} y={44} scale={0.2}>
            <Car />
          </At>
        }
      />
    </At>
    <At x={388} y={588} scale={0.5}>
      <Figure hair="short" top="var(--draw-sky)" right="up" />
    </At>
    <At x={549} y={588} scale={0.5}>
      <Figure hair="long" top="var(--accent)" legs="var(--draw-clay)" />
    </At>
    <At x={871} y={588} scale={0.5}>
      <Figure hair="bun" hue="var(--draw-clay)" top="var(--sheet)" left="up" />
    </At>
    <Phone>
      <ShopOwner />
    </Phone>
  </>
)
