/*
 * Draws a garage with a car on a lift, a tool board, stacked tires and a mechanic, who appears
 * again on the phone. The mechanic's look and overalls are constants used by both drawings, so a
 * change shows in each. Groups for the tool board and lift shift whole sets of shapes without
 * touching their path numbers.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Phone, Room, Words } from '../place.tsx'
import { Car } from '../things.tsx'

const mechanic: Look = {
  hair: 'short',
  top: 'var(--draw-sky)',
  hat: <path d="M72 62c0-26 12-36 28-36s28 10 28 36zM72 62h70c0-8-8-10-16-10" fill="var(--accent)" />,
}
/**
 * Kept apart from the look and passed as wears after the spread, so it would win over any wears
 * added to mechanic.
 */
const overalls = (
  <>
    <path d="M70 254v-78h60v78z" fill="var(--ink)" />
    <path d="M74 176l8-40M126 176l-8-40" strokeWidth="5" />
    <path d="M88 194h24" stroke="var(--sheet)" />
  </>
)

/**
 * Stacks upward from y=736, with x as the middle. Each tire is 34 high: for place 1 the top is at
 * -68 and the tread line at -51. A count of 0 draws nothing.
 */
const Tires = ({ x, count }: { x: number; count: number }) => (
  <At x={x} y={736}>
    {Array.from({ length: count }, (_, place) => (
      <g key={String(place)}>
        <rect x="-58" y={-34 * (place + 1)} width="116" height="34" rx="14" fill="var(--ink)" />
        <path d={`M-36 ${-34 * place - 17}h72`} stroke="var(--sheet)" strokeDasharray="8 8" />
      </g>
    ))}
  </At>
)

/**
 * Paths inside a shifted At are not in scene coordinates: the board drawn at x=900 lands at 900 -
 * 580 = 320, and the left post at 360 + 150 = 510, where the board ends. In the lift group the
 * car's wheels reach 462 + 34 = 496, just above the arm at 506.
 */
export default () => (
  <>
    <Room wall="var(--draw-sand)" floor="var(--draw-sky)" />
    <path d="M290 70h830v666H290z" fill="var(--sheet)" />
    <path d="M290 70h830v74H290z" fill="var(--ink)" />
    <Words x={705} y={124} size={42} spacing={18} fill="var(--sheet)">
      顺达汽修
    </Words>
    <path d="M290 172h830M290 200h830M290 228h830" />
    <At x={-580} y={-14}>
      <path d="M900 290h190v170H900z" fill="var(--draw-clay)" />
      <path d="M930 310v60M922 310h16M966 312c-12 8-10 22 0 24v36c0 8 12 8 12 0v-36c10-2 12-16 0-24v14h-12zM1010 312v46M1002 358h16v26h-16zM1048 312l20 0v14h-20zM1058 326v48" />
      <path d="M924 420h140M936 420v-16h30v16M984 420v-22h20v22M1022 420v-14h30v14" />
    </At>
    <At x={150}>
      <path d="M360 260h28v476h-28zM820 260h28v476h-28z" fill="var(--draw-leaf)" />
      <path d="M340 726h68v10h-68zM800 726h68v10h-68z" fill="var(--ink)" />
      <path d="M388 506h432v14H388z" fill="var(--ink)" />
      <At x={346} y={462}>
        <Car />
      </At>
    </At>
    <Tires x={700} count={3} />
    <Tires x={824} count={2} />
    <At x={330} y={356} scale={1.02}>
      <Figure {...mechanic} wears={overalls} right="up" legs="var(--ink)" left="down" />
      <path d="M190 104l10-46c-12-6-14-22-4-30l4 18 14 2 8-14c8 8 4 24-8 26l-10 46z" fill="var(--sheet)" />
    </At>
    <path d="M590 780h90v46h-90zM606 780v-16h58v16M590 798h90" fill="var(--draw-peach)" />
    <Phone>
      <Person {...mechanic} wears={overalls} />
    </Phone>
  </>
)
