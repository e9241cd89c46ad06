/*
 * Draws a consultant showing charts on a wall screen to two people at a table. The people are
 * painted before the table, so its top and front cover what reaches below 600. Laptop and cup come
 * after the table and stand on it. The consultant's look is shared with the phone, while the
 * second listener is described in place.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Lamp, Pane, Phone, Plant, Room } from '../place.tsx'

const consultant: Look = {
  hair: 'side',
  top: 'var(--draw-sky)',
  glasses: true,
  wears: <path d="M86 128l14 18 14-18 8 10-22 22-22-22z" fill="var(--sheet)" />,
}
const customer: Look = { hair: 'tail', top: 'var(--draw-leaf)' }

/**
 * Bar heights, also used as React keys, so no two may be equal. Bars grow up from 226: the last,
 * 124 high, starts at y 102. The highlight belongs to index 4, and the baseline ends at 244, so a
 * sixth bar, from 240 to 266, would need changes to both.
 */
const bars = [44, 70, 58, 96, 124]

/** A wall screen with the software's charts. */
const Screen = () => (
  <At x={330} y={130}>
    <rect width="420" height="270" rx="12" fill="var(--ink)" />
    <rect x="12" y="12" width="396" height="246" rx="6" fill="var(--sheet)" />
    <path d="M12 46h396M28 29h60" />
    <circle cx="382" cy="29" r="6" fill="var(--accent)" />
    {bars.map((height, place) => (
      <rect
        key={height}
        x={40 + place * 40}
        y={226 - height}
        width="26"
        height={height}
        fill={place === 4 ? 'var(--accent)' : 'var(--draw-peach)'}
      />
    ))}
    <path d="M30 226h214M40 150l40-24 40 10 40-44 52-26" />
    <circle cx="326" cy="116" r="44" fill="var(--draw-leaf)" />
    <path d="M326 116V72a44 44 0 0 1 38 66z" fill="var(--draw-sky)" />
    <path d="M276 190h100M276 210h64" />
  </At>
)
/**
 * The origin is where lid and base meet. The base is 10 thick, so 590 sets it on the table top at
 * 600.
 */
const Laptop = ({ x }: { x: number }) => (
  <At x={x} y={590}>
    <path d="M-60 0l8-76h104l8 76z" fill="var(--draw-clay)" />
    <path d="M-74 0H74v10H-74z" fill="var(--sheet)" />
    <circle cy="-38" r="7" fill="var(--sheet)" />
  </At>
)

/**
 * The buildings in the window are page coordinates drawn over the pane, ending at its lower edge,
 * 130 + 230 = 360; they do not follow if the pane is moved.
 */
export default () => (
  <>
    <Room wall="var(--draw-sky)" floor="var(--draw-sand)" />
    <Screen />
    <Pane x={930} y={130} width={200} height={230} />
    <path d="M950 360v-90h44v90M994 360V220h50v140M1044 360v-70h60v70" fill="var(--sheet)" />
    <Lamp x={840} cord={100} fill="var(--accent)" />
    <At x={760} y={272} scale={1.1}>
      <Figure {...consultant} left="out" legs="var(--ink)" shoes="var(--draw-clay)" />
    </At>
    <At x={360} y={374} scale={1.1}>
      <Person {...customer} />
    </At>
    <At x={560} y={392} scale={1.04}>
      <Person hair="short" hue="var(--draw-clay)" top="var(--draw-peach)" />
    </At>
    <path d="M300 600h480v22H300z" fill="var(--draw-clay)" />
    <path d="M330 622v114M750 622v114" strokeWidth="4" />
    <path d="M360 622h360v60H360z" fill="var(--sheet)" />
    <Laptop x={470} />
    <path d="M640 600v-34h32v34zM672 574c16 0 16 18 0 18" fill="var(--accent)" />
    <path
      d="M1000 560h170v176h-170zM1000 618h170M1000 676h170M1070 588h30M1070 646h30M1070 704h30"
      fill="var(--sheet)"
    />
    <Plant x={1084} y={560} scale={1.1} />
    <Phone wall="var(--draw-peach)">
      <Person {...consultant} />
    </Phone>
  </>
)
