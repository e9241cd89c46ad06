/*
 * Draws a hair salon where a stylist works on a seated customer, with mirrors and a shelf of
 * bottles behind them. One stylist look feeds both the full Figure in the room and the Person on
 * the phone, so the two stay alike. The order of elements gives the depth, from the wall to the
 * chair's front parts.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Lamp, Phone, Plant, Room, Words } from '../place.tsx'

const stylist: Look = {
  hair: 'long',
  top: 'var(--ink)',
  wears: <path d="M86 128l14 26 14-26" stroke="var(--sheet)" />,
}

/**
 * Stands on y=0 with x at the left edge. The set is 88 wide and 66 high, so on the lower shelf at
 * y=620 it reaches up to 554, clear of the upper board's underside at 538.
 */
const Bottles = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M0 0v-44c0-6 6-6 6-12v-10h12v10c0 6 6 6 6 12V0z" fill="var(--draw-peach)" />
    <path d="M34 0v-34h26V0zM40-34v-12h14v12" fill="var(--sheet)" />
    <path d="M70 0v-52h18V0zM74-52v-10h10v10" fill="var(--draw-leaf)" />
  </At>
)
/**
 * Only x varies: from the fixed y=150, the 370 high frame ends at 520, level with the top of the
 * shelf unit.
 */
const Mirror = ({ x }: { x: number }) => (
  <At x={x} y={150}>
    <path d="M0 370V110C0 40 50 0 110 0s110 40 110 110v260z" fill="var(--sheet)" />
    <path d="M16 354V112c0-56 42-96 94-96s94 40 94 96v242z" fill="var(--draw-sky)" />
    <path d="M40 150l60-70M44 186l92-108" />
  </At>
)

/**
 * The chair is split around the customer: its back is painted before the Person, its seat and foot
 * after. These parts share the middle x=540, and so does the customer, as 430 + 100 * 1.1 = 540.
 * The comb sits in the stylist's At group, so it moves and scales with the hand.
 */
export default () => (
  <>
    <Room wall="var(--draw-peach)" floor="var(--draw-sand)" />
    <Mirror x={420} />
    <Mirror x={840} />
    <Words x={690} y={104} size={44} spacing={16}>
      一禾发艺
    </Words>
    <Lamp x={360} cord={150} fill="var(--sheet)" />
    <Lamp x={1090} cord={130} fill="var(--sheet)" />
    <path d="M820 520h260v18H820z" fill="var(--draw-clay)" />
    <path d="M840 538v182M1060 538v182M840 620h220" />
    <Bottles x={856} y={520} />
    <Bottles x={960} y={520} />
    <Bottles x={880} y={620} />
    <At x={634} y={262} scale={1.16}>
      <Figure {...stylist} left="out" legs="var(--draw-clay)" />
      <path d="M-22 152l-34 24M-28 158l-8-12M-34 162l-8-12M-40 166l-8-12M-46 170l-8-12" />
    </At>
    <path d="M474 700c-12-96-14-200 22-218h88c36 18 34 122 22 218z" fill="var(--accent)" />
    <At x={430} y={396} scale={1.1}>
      <Person
        hair="bob"
        hue="var(--draw-clay)"
        wears={<path d="M84 126c4 12 28 12 32 0 42 16 62 54 74 134H10c12-80 32-118 74-134z" fill="var(--sheet)" />}
      />
    </At>
    <path d="M504 682h72v44h-72z" fill="var(--ink)" />
    <path d="M434 682h212c8 0 8 18 0 18H434c-8 0-8-18 0-18z" fill="var(--accent)" />
    <path d="M530 726h20v44h-20z" fill="var(--sheet)" />
    <path d="M470 784c0-20 140-20 140 0z" fill="var(--ink)" />
    <Plant x={330} y={736} scale={1.5} />
    <Phone wall="var(--draw-sky)">
      <Person {...stylist} />
    </Phone>
  </>
)
