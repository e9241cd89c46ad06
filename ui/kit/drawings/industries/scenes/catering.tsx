/*
 * Draws a noodle shop: a chef behind a counter with food on it, menu strips and shelves at the
 * back, stools in front. The chef's look is shared by the Person at the counter and the one on the
 * phone. Depth comes from order alone, as the counter is painted after the chef and hides the
 * lower body.
 */
import { type Look, Person } from '../../people.tsx'
import { At, Lamp, Phone, Room, Words } from '../place.tsx'
import { Bowl } from '../things.tsx'

/**
 * The buttons are strokes only .01 long, so they show as dots only where the line caps are round
 * or square; butt caps would leave next to nothing.
 */
const chef: Look = {
  hair: 'short',
  hat: <path d="M76 56c-16-4-18-26-2-30 2-16 24-20 30-10 12-10 30 0 26 14 10 6 6 24-8 26v14H76z" fill="var(--sheet)" />,
  wears: (
    <>
      <path d="M84 130c6 12 26 12 32 0l6 12-22 14-22-14z" fill="var(--accent)" />
      <path d="M100 156v84M86 178h.01M86 202h.01M114 178h.01M114 202h.01" />
    </>
  ),
}

/**
 * The origin is the top of the lantern's body, with the cord reaching 60 above it. Hung at y=226,
 * the cord therefore starts at 166, the lower edge of the sign board.
 */
const Lantern = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M0-60v60M0 84v22M-6 106h12" />
    <path d="M-20 0h40v8h-40zM-20 76h40v8h-40z" fill="var(--ink)" />
    <path d="M-20 8c-34 10-34 58 0 68h40c34-10 34-58 0-68z" fill="var(--accent)" />
    <path d="M-10 8c-12 20-12 48 0 68M10 8c12 20 12 48 0 68" />
  </At>
)
/** Bamboo steamers on each other. */
const Steamer = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M-30-140c-10-14 10-20 0-38M0-146c-10-14 10-20 0-38M30-140c-10-14 10-20 0-38" />
    {[0, -40, -80].map(level => (
      <path key={level} d={`M-70 ${level}v-36h140v36zM-70 ${level - 24}h140`} fill="var(--draw-clay)" />
    ))}
    <path d="M-70-116c20-18 120-18 140 0z" fill="var(--draw-clay)" />
  </At>
)
/**
 * Feet are fixed at y=790 and x is the middle of the seat, which spans 40 to either side.
 */
const Stool = ({ x }: { x: number }) => (
  <At x={x} y={790}>
    <path d="M-26-92L-36 0M26-92L36 0M-32-36h64" />
    <rect x="-40" y="-106" width="80" height="14" rx="7" fill="var(--accent)" />
  </At>
)

/**
 * Menu strips are 62 apart, and 395 is the middle of the first: 372 + 46 / 2. Letters step down by
 * 36, at 258, 294 and 330, inside a strip that ends at 352, so a fourth would fall below it. Each
 * letter is its own React key, so no dish may repeat one. Bowl and Steamer stand on the counter
 * top at y=560.
 */
export default () => (
  <>
    <Room wall="var(--draw-sand)" />
    <path d="M290 96h810v70H290z" fill="var(--ink)" />
    <Words x={695} y={146} size={40} spacing={20} fill="var(--sheet)">
      阿福面馆
    </Words>
    <path d="M330 166v400M1060 166v400" />
    {['牛肉面', '鲜馄饨', '小笼包'].map((dish, index) => (
      <g key={dish}>
        <rect x={372 + index * 62} y={220} width={46} height={132} rx="4" fill="var(--draw-peach)" />
        {[...dish].map((letter, place) => (
          <Words key={letter} x={395 + index * 62} y={258 + place * 36} size={24}>
            {letter}
          </Words>
        ))}
      </g>
    ))}
    <path d="M820 300h200M820 380h200" />
    <path d="M836 300v-40h30v40M880 300v-52h26v52M922 300v-34h34v34M972 300v-46h28v46" fill="var(--sheet)" />
    <path d="M834 380c0-26 50-26 50 0zM900 380c0-26 50-26 50 0zM964 380c0-26 50-26 50 0z" fill="var(--sheet)" />
    <At x={556} y={268} scale={1.28}>
      <Person {...chef} />
    </At>
    <Steamer x={420} y={560} />
    <At x={940} y={560}>
      <path d="M-90-50c10 40 40 50 90 50s80-10 90-50zM90-46l62-14" fill="var(--ink)" />
      <path d="M-60-50c0-20 20-10 24-24 10 8 16-10 32-2 12-12 26 2 30 8 14-4 22 6 26 18z" fill="var(--draw-leaf)" />
    </At>
    <path d="M270 560h850v26H270z" fill="var(--draw-clay)" />
    <path d="M290 586h810v150H290z" fill="var(--sheet)" />
    <path d="M290 636h810M290 686h810M390 586v50M490 636v50M390 686v50M590 586v50M690 636v50M590 686v50M790 586v50M890 636v50M790 686v50M990 586v50M990 686v50" />
    <Bowl x={580} y={560} />
    <Lantern x={330} y={226} />
    <Lantern x={1060} y={226} />
    <Lamp x={690} y={166} cord={26} />
    <Stool x={470} />
    <Stool x={690} />
    <Stool x={910} />
    <Phone>
      <Person {...chef} />
    </Phone>
  </>
)
