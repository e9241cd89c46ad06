/*
 * Draws a hardware factory with a machine, a conveyor carrying nuts and bolts, two gears on the
 * wall and a worker, who returns on the phone. The parts are placed by their own origins: a Bolt
 * stands on its y, while a Nut and a Gear are centred on theirs. The belt's top at y=560 is the
 * level that the machine and goods rest on.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, BEYOND, Phone, Room, Words } from '../place.tsx'

/**
 * The ridge follows the dome and brim in hat, so it stays visible on top of both.
 */
const worker: Look = {
  hair: 'side',
  top: 'var(--draw-clay)',
  hat: (
    <>
      <path d="M70 60c0-30 14-40 30-40s30 10 30 40z" fill="var(--accent)" />
      <path d="M62 60h76v8H62zM92 21c0-6 16-6 16 0v22H92z" fill="var(--accent)" />
    </>
  ),
  wears: <path d="M86 128l14 22 14-22M100 150v90M70 186h22v20H70zM108 186h22v20h-22z" />,
}

/**
 * A nearly regular hexagon, 26 from middle to flat side, so lying on the belt at 560 takes y=534.
 * A scale other than 1 changes that offset.
 */
const Nut = ({ x, y, scale = 1, hue = 'var(--sheet)' }: { x: number; y: number; scale?: number; hue?: string }) => (
  <At x={x} y={y} scale={scale}>
    <path d="M-30 0l15-26h30L30 0 15 26h-30z" fill={hue} />
    <circle r="12" fill="var(--draw-sky)" />
  </At>
)
const Bolt = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M-18-76h36v16h-36zM-9-60H9V0H-9z" fill="var(--sheet)" />
    <path d="M-9-44l18 6M-9-32l18 6M-9-20l18 6M-9-8l18 6" />
  </At>
)
/**
 * Angles 0 to 330 in steps of 30, so 12 teeth close the full circle; another count needs a step of
 * 360 divided by it.
 */
const teeth = Array.from({ length: 12 }, (_, tooth) => tooth * 30)
/**
 * Teeth turn around the local origin, so the gear has to be drawn centred on it. Each tooth
 * reaches in to 56, under the disc of radius 60 painted afterwards, which hides the joint.
 */
const Gear = ({ x, y, scale, hue }: { x: number; y: number; scale: number; hue: string }) => (
  <At x={x} y={y} scale={scale}>
    {teeth.map(turn => (
      <path key={turn} d="M-9-78H9l4 22h-26z" fill={hue} transform={`rotate(${turn})`} />
    ))}
    <circle r="60" fill={hue} />
    <circle r="22" fill="var(--draw-sky)" />
  </At>
)

/**
 * The roof zigzag repeats every 200 units and repeat drops any fraction, so it spans the beam only
 * if 1600 + BEYOND is a multiple of 200; a BEYOND of 300 would give 9 waves and stop at 1800 of
 * 1900. The gears are about 146 apart and their tips reach 86 and 58, so they almost touch.
 * Rollers run from x=330 to 1100, leaving 30 at both ends of the belt.
 */
export default () => (
  <>
    <Room wall="var(--draw-sky)" floor="var(--draw-sand)" />
    <path d={`M0 0h${1600 + BEYOND}v70H0z`} fill="var(--draw-clay)" />
    <path d={`M0 70${'l100-70 100 70'.repeat((1600 + BEYOND) / 200)}`} />
    <Words x={440} y={150} size={44} spacing={14}>
      恒力五金
    </Words>
    <Gear x={980} y={230} scale={1.1} hue="var(--draw-peach)" />
    <Gear x={1086} y={330} scale={0.74} hue="var(--sheet)" />
    <path d="M560 560V210h210v350z" fill="var(--draw-leaf)" />
    <path d="M540 190h250v50H540z" fill="var(--sheet)" />
    <path d="M590 270h150v110H590z" fill="var(--sheet)" />
    <path d="M606 350l26-40 26 24 30-44 36 30" />
    <circle cx="606" cy="420" r="12" fill="var(--accent)" />
    <circle cx="644" cy="420" r="12" fill="var(--sheet)" />
    <path d="M676 412h56v16h-56zM644 460h44v46h-44zM656 506h20v30h-20z" fill="var(--sheet)" />
    <path d="M820 560v-90h56V300h-90v-40h140v210h44v90z" fill="var(--accent)" />
    <path d="M800 300h34v60h-34zM808 360h18v40h-18z" fill="var(--sheet)" />
    <path d="M300 560h830v30H300z" fill="var(--ink)" />
    {Array.from({ length: 11 }, (_, place) => (
      <circle key={String(place)} cx={330 + place * 77} cy={612} r="20" fill="var(--sheet)" />
    ))}
    <path d="M300 590h830v44H300zM340 634v126M1090 634v126M720 634v126" />
    <Bolt x={470} y={560} />
    <Nut x={532} y={534} />
    <Bolt x={800} y={560} />
    <Nut x={1010} y={534} hue="var(--draw-peach)" />
    <Bolt x={1080} y={560} />
    <At x={314} y={338} scale={1.06}>
      <Figure {...worker} right="front" legs="var(--ink)" />
      <path d="M92 186l52-10 8 42-52 10z" fill="var(--sheet)" />
      <path d="M102 196l32-6M104 206l22-4" />
    </At>
    <path d="M800 700h130v100H800zM930 730h110v70H930z" fill="var(--draw-clay)" />
    <path d="M850 700v30h30v-30M970 730v22h30v-22" />
    <Phone>
      <Person {...worker} />
    </Phone>
  </>
)
