/*
 * Draws a dance studio with mirrors, a barre and three dancers, and shows another dancer on the
 * phone. The studio figures come from Dancer, a full pose with its own body paths, while the phone
 * uses the shared Person with the dancer look. The two are independent, so a change of costume has
 * to be made in both places. Dancer paints from back to front: bun, legs, arms, torso, costume,
 * then head and fringe.
 */
import { type Look, Person } from '../../people.tsx'
import { At, BEYOND, Phone, Room, Words } from '../place.tsx'

/**
 * Applies only to the phone portrait. The figures in the room take their colours from the top,
 * skirt and hue props instead, with hue falling back to ink.
 */
const dancer: Look = {
  hair: 'bun',
  top: 'var(--accent)',
  wears: <path d="M82 128c2 26 34 26 36 0" fill="var(--draw-peach)" />,
}

/** One leg drawn up to the other knee, arms round above the head. */
const Dancer = ({ top, skirt, hue }: { top: string; skirt: string; hue?: string }) => (
  <>
    <circle cx="100" cy="22" r="15" fill={hue ?? 'var(--ink)'} stroke="none" />
    <path d="M92 250l2 158-8 32h18l6-30 12-160z" fill="var(--draw-peach)" />
    <path
      d="M112 246c30 20 60 44 74 66-16 14-44 30-70 38l-4-14c18-8 34-18 44-28-18-12-40-24-58-30z"
      fill="var(--draw-peach)"
    />
    <path d="M94 402l-10 40h16l8-36zM118 336l-20 12 4 10 18-8z" fill={top} />
    <path
      d="M70 150C34 130 20 76 44 30c8-14 24-22 40-24l2 12c-12 2-24 10-28 20-16 34-6 74 20 94zM130 150c36-20 50-74 26-120-8-14-24-22-40-24l-2 12c12 2 24 10 28 20 16 34 6 74-20 94z"
      fill="var(--draw-peach)"
    />
    <path
      d="M88 106v20c0 10-10 14-22 22 4 30 10 54 10 84h48c0-30 6-54 10-84-12-8-22-12-22-22v-20z"
      fill="var(--draw-peach)"
    />
    <path d="M70 146c8 18 52 18 60 0 4 34-6 58-6 88H76c0-30-10-54-6-88z" fill={top} />
    <path
      d="M76 230c-30 6-56 22-66 40 14 0 18 8 30 4 10 8 22 4 30 8 12-2 20 6 30 4 10 2 18-6 30-4 8-4 20 0 30-8 12 4 16-4 30-4-10-18-36-34-66-40z"
      fill={skirt}
    />
    <path d="M75 78c0-26 10-38 25-38s25 12 25 38c0 21-12 36-25 36S75 99 75 78z" fill="var(--draw-peach)" />
    <path
      d="M73 82c-4-32 7-51 27-51s31 19 27 51c-3-14-11-25-27-31-16 6-24 17-27 31z"
      fill={hue ?? 'var(--ink)'}
      stroke="none"
    />
    <path d="M90 83v2.5M110 83v2.5M94 98c3.5 3.5 9 3.5 12 0M100 85c1 3 1.5 4.5-1 6" />
  </>
)

/**
 * Mirrors are 270 wide at steps of 280, which leaves gaps of 10. Their paths close with an
 * absolute H back to x, so x appears twice in each. The barre is painted over them and the dancers
 * over the barre. A Dancer's feet end near y=442 in its own units, so the scale decides where they
 * land: 236 + 442 * 1.26 is about 793, and 446 + 442 * 0.8 about 800. Changing a scale means
 * adjusting y too.
 */
export default () => (
  <>
    <Room wall="var(--draw-peach)" floor="var(--draw-clay)" />
    <path d={`M0 790h${1600 + BEYOND}M0 836h${1600 + BEYOND}`} />
    <path d="M180 736l-60 54M520 736l-30 54M860 736v54M1200 736l30 54M340 790l-30 46M700 790l-10 46M1060 790l14 46" />
    {[290, 570, 850].map(x => (
      <g key={x}>
        <path d={`M${x} 120h270v570H${x}z`} fill="var(--draw-sky)" />
        <path d={`M${x + 30} 240l70-80M${x + 30} 290l120-130`} />
      </g>
    ))}
    <Words x={705} y={84} size={42} spacing={20}>
      轻舞蹈室
    </Words>
    <path d="M270 470h870v12H270z" fill="var(--sheet)" />
    <path d="M310 482v24M700 482v24M1100 482v24" />
    <At x={540} y={236} scale={1.26}>
      <Dancer top="var(--accent)" skirt="var(--sheet)" />
    </At>
    <At x={360} y={446} scale={0.8}>
      <Dancer top="var(--draw-leaf)" skirt="var(--sheet)" hue="var(--draw-clay)" />
    </At>
    <At x={836} y={446} scale={0.8}>
      <Dancer top="var(--draw-leaf)" skirt="var(--sheet)" />
    </At>
    <path d="M1030 800V600h90v200z" fill="var(--ink)" />
    <circle cx="1075" cy="648" r="22" fill="var(--draw-peach)" />
    <circle cx="1075" cy="736" r="34" fill="var(--draw-peach)" />
    <circle cx="1075" cy="736" r="10" fill="var(--ink)" />
    <path
      d="M1010 560c0-10 14-14 20-6v-50l34-8v50c0 12-20 16-20 4s14-12 14-8v-32l-22 6v46c0 12-26 14-26-2z"
      fill="var(--ink)"
      stroke="none"
    />
    <Phone wall="var(--draw-sky)">
      <Person {...dancer} />
    </Phone>
  </>
)
