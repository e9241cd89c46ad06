/*
 * Draws a classroom with a teacher pointing at the board and four pupils seen from behind, plus
 * the teacher on a phone. Pupils are painted after the teacher and so count as nearer. Inside
 * Pupil, the desk comes first, then body, neck and hair, so the pupil's back covers the middle of
 * the desk.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Phone, Plant, Room, Words } from '../place.tsx'

/**
 * Covers only what Figure and Person share. The skirt is passed as below to the Figure, starting
 * at y=250.
 */
const teacher: Look = {
  hair: 'long',
  glasses: true,
  top: 'var(--accent)',
  wears: <path d="M84 128l16 20 16-20 8 12-24 24-24-24z" fill="var(--sheet)" />,
}

/**
 * Spread onto a group, where SVG children without their own fill or stroke inherit it. Without
 * fill none, the triangle and the clock could be filled in and hide the board.
 */
const chalk = { fill: 'none', stroke: 'var(--sheet)' }
/** A pupil from behind, at a desk. */
const Pupil = ({ x, hue, top, tail }: { x: number; hue: string; top: string; tail?: boolean }) => (
  <At x={x} y={850}>
    <path d="M-60-66h120v14H-60z" fill="var(--draw-clay)" />
    <path d="M-46 30v-84c0-26 20-40 46-40s46 14 46 40v84z" fill={top} />
    <path d="M-9-104H9v16H-9z" fill="var(--draw-peach)" />
    <path d="M-32-132c0-24 14-38 32-38s32 14 32 38c0 22-14 34-32 34s-32-12-32-34z" fill={hue} />
    {tail && (
      <path d="M-32-140c-18 4-24 30-14 48 12-6 16-20 16-34zM32-140c18 4 24 30 14 48-12-6-16-20-16-34z" fill={hue} />
    )}
  </At>
)

/**
 * Board writing must stay within the green area, x 316 to 924 and y 126 to 484. The pointer is
 * drawn in the teacher's group and ends at about (459, 417), so moving the teacher moves its tip
 * across the board. The globe's ball ends at -74 + 48 = -26, exactly where its stem begins. Desks
 * are 120 wide around each pupil's x, so the closest pair, 170 apart, keeps a gap of 50.
 */
export default () => (
  <>
    <Room wall="var(--draw-sand)" />
    <path d="M300 110h640v390H300z" fill="var(--draw-clay)" />
    <path d="M316 126h608v358H316z" fill="var(--draw-leaf)" />
    <Words x={476} y={196} size={44} spacing={8} fill="var(--sheet)">
      今天学什么
    </Words>
    <g {...chalk}>
      <path d="M360 390l90-130 90 130zM450 260v130" />
      <path d="M438 390v-12h12" />
      <path d="M360 430h180M360 452h120" />
    </g>
    <Words x={846} y={226} size={34} fill="var(--sheet)">
      3 + 4 = 7
    </Words>
    <g {...chalk}>
      <circle cx="850" cy="330" r="46" />
      <path d="M850 284v46l34 30" />
    </g>
    <path d="M288 500h664v14H288z" fill="var(--draw-clay)" />
    <path d="M330 500v-8h34v8zM380 500v-8h24v8z" fill="var(--sheet)" />
    <circle cx="1030" cy="170" r="50" fill="var(--sheet)" />
    <path d="M1030 134v36l22 14" />
    <path d="M960 540h190v14H960zM976 554v166M1134 554v166M976 640h158" fill="var(--draw-clay)" />
    <At x={1040} y={540}>
      <path d="M-34 0h68v-10h-68zM-4-10h8v-16h-8z" fill="var(--draw-clay)" />
      <circle cy="-74" r="48" fill="var(--draw-sky)" />
      <path
        d="M-30-110c14-8 30 0 24 14-4 10-18 8-16 22-8 6-20 0-24-8 0-12 6-22 16-28zM10-70c14-10 30-4 36 4-2 16-10 26-22 32-14-4-20-24-14-36z"
        fill="var(--draw-leaf)"
      />
      <path d="M22-124c34 20 34 80-6 100" />
    </At>
    <path
      d="M986 640v-60h18v60zM1004 640v-70h20v70zM1024 640v-54h16v54zM1060 640v-16h64v16zM1066 624v-16h52v16z"
      fill="var(--draw-peach)"
    />
    <At x={560} y={272} scale={1.1}>
      <Figure
        {...teacher}
        left="out"
        legs="var(--draw-sky)"
        below={<path d="M58 250h84l22 110H36z" fill="var(--draw-clay)" />}
      />
      <path d="M-28 162l-64-30" strokeWidth="4" />
    </At>
    <Pupil x={390} hue="var(--ink)" top="var(--draw-sky)" />
    <Pupil x={560} hue="var(--draw-clay)" top="var(--draw-leaf)" tail />
    <Pupil x={800} hue="var(--ink)" top="var(--draw-peach)" tail />
    <Pupil x={970} hue="var(--ink)" top="var(--sheet)" />
    <Plant x={1190} y={736} scale={1.2} />
    <Phone wall="var(--draw-sky)">
      <Person {...teacher} />
    </Phone>
  </>
)
