/*
 * Draws an estate agency in front of tower blocks, with an agent holding up a key. Towers are
 * painted first, then the ground, the shop and the agent, who stands outside the Shop element and
 * so in front of it. The agent look is reused for the portrait on the phone.
 */
import { Figure, type Look, Person, Suit } from '../../people.tsx'
import { At, Ground, Phone, Plant } from '../place.tsx'
import { Shop } from '../things.tsx'

const agent: Look = { hair: 'side', top: 'var(--ink)', wears: <Suit /> }

/**
 * Hangs from 736 - height, so the foot stays at y=736 for any height. There is one window row per
 * full 56 units: 620 gives 11, the last from 584 to 606, and at least 10 units remain below it.
 * Windows are inset by 20 on both sides, so width must exceed 40.
 */
const Tower = ({ x, width, height, fill }: { x: number; width: number; height: number; fill: string }) => (
  <At x={x} y={736 - height}>
    <path d={`M0 0h${width}v${height}H0z`} fill={fill} />
    {Array.from({ length: Math.floor(height / 56) }, (_, floor) => (
      <path key={String(floor)} d={`M20 ${24 + floor * 56}h${width - 40}v22H20z`} fill="var(--draw-sky)" />
    ))}
    <path d={`M${width / 2} 0v${height}`} />
  </At>
)

/**
 * The scene picks from these with a literal modulo of 4, so a fifth colour would stay unused until
 * that number changes.
 */
const roofs = ['var(--accent)', 'var(--draw-leaf)', 'var(--draw-clay)', 'var(--draw-peach)']
/** An offer in the agency's window: a little house and its price. */
const Offer = ({ x, y, roof }: { x: number; y: number; roof: string }) => (
  <At x={x} y={y}>
    <rect width="84" height="106" rx="4" fill="var(--sheet)" />
    <path d="M22 60V38h40v22zM37 60V46h10v14" fill="var(--draw-sand)" />
    <path d="M16 38l26-22 26 22z" fill={roof} />
    <path d="M14 76h56M14 90h32" />
  </At>
)

/**
 * Roof colours run 0, 1, 2, 3, 0, 1 in the upper row and 3, 0, 1, 2, 3, 0 in the lower, so no
 * offer matches the one beside or below it. The index stays between 0 and 3, so the empty fallback
 * is not reached. Offers are 84 wide at steps of 90, ending at x=760.
 */
export default () => (
  <>
    <Tower x={250} width={150} height={560} fill="var(--draw-peach)" />
    <Tower x={430} width={130} height={660} fill="var(--sheet)" />
    <Tower x={860} width={160} height={620} fill="var(--draw-peach)" />
    <Tower x={1050} width={140} height={500} fill="var(--sheet)" />
    <Ground fill="var(--draw-leaf)" />
    <Shop sign="安居房产" before={<Plant x={1112} y={736} scale={1.1} />}>
      {[0, 1, 2, 3, 4, 5].map(column =>
        [0, 1].map(row => (
          <Offer
            key={`${column}${row}`}
            x={226 + column * 90}
            y={384 + row * 126}
            roof={roofs[(column + row * 3) % 4] ?? ''}
          />
        )),
      )}
    </Shop>
    <At x={566} y={346} scale={1.04}>
      <Figure {...agent} right="up" />
      <circle cx="196" cy="64" r="18" fill="var(--accent)" />
      <circle cx="196" cy="60" r="5" fill="var(--sheet)" />
      <path d="M196 82v-4M192 82h8v16h-8z" fill="var(--accent)" />
    </At>
    <Phone wall="var(--draw-sky)">
      <Person {...agent} />
    </Phone>
  </>
)
