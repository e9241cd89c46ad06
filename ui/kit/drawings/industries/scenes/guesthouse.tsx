/*
 * Draws a guesthouse in the hills, with its host by the wall and again on the phone. The layers
 * run from far to near: sky, sun, mountains, hills, ground, pines, house, host, suitcase. Moving a
 * line up or down therefore changes what hides what. The house is plain page coordinates, while
 * the pines and the host have their own origins and can be moved by their props.
 */
import { Apron, Figure, type Look, Person } from '../../people.tsx'
import { At, Ground, Phone, Plant, Wall, Words } from '../place.tsx'

const host: Look = { hair: 'tail', top: 'var(--sheet)', wears: <Apron fill="var(--draw-leaf)" /> }

/**
 * A window whose top left corner is `x`, `y`; its height is fixed at 96. The bars follow the
 * width: with `x` 450, `y` 604 and `width` 150 the upright stands at 450 + 75 = 525 and the
 * crossbar at 604 + 48 = 652.
 */
const Lit = ({ x, y, width = 84 }: { x: number; y: number; width?: number }) => (
  <>
    <path d={`M${x} ${y}h${width}v96H${x}z`} fill="var(--draw-peach)" />
    <path d={`M${x + width / 2} ${y}v96M${x} ${y + 48}h${width}`} />
  </>
)
/**
 * The origin is the foot of the trunk, so scaling keeps the tree on the ground. It is 226 high, so
 * a scale of 1.5 puts its tip at 736 - 339 = 397.
 */
const Pine = ({ x, y = 736, scale = 1 }: { x: number; y?: number; scale?: number }) => (
  <At x={x} y={y} scale={scale}>
    <path d="M0 0v-40" />
    <path d="M-60-36L0-130l60 94zM-50-96L0-182l50 86zM-38-152L0-226l38 74z" fill="var(--draw-leaf)" />
  </At>
)

/**
 * The key is drawn in the host's own group, in the figure's units, so it moves and scales with the
 * host.
 */
export default () => (
  <>
    <Wall fill="var(--draw-sky)" />
    <circle cx="380" cy="170" r="64" fill="var(--accent)" />
    <path
      d="M-40 736l300-420c20-26 50-26 70 0l110 150 190-270c24-32 60-32 84 0l250 350 130-170c20-24 50-24 70 0l480 360z"
      fill="var(--sheet)"
    />
    <path d="M-40 736c160-150 320-190 520-130 160-110 380-110 560 10 200-80 420-30 600 120z" fill="var(--draw-leaf)" />
    <Ground fill="var(--draw-sand)" />
    <Pine x={330} scale={1.2} />
    <Pine x={1050} scale={1.5} />
    <path d="M420 736V430h540v306z" fill="var(--sheet)" />
    <path d="M420 560h540v14H420z" fill="var(--draw-clay)" />
    <path d="M690 230l330 210H360z" fill="var(--draw-clay)" />
    <path d="M690 262l270 172H420z" fill="var(--draw-sand)" />
    <path d="M690 262v172M600 319v115M780 319v115" />
    <circle cx="690" cy="370" r="34" fill="var(--draw-peach)" />
    <path d="M690 336v68M656 370h68" />
    <Lit x={450} y={452} />
    <Lit x={560} y={452} />
    <Lit x={738} y={452} />
    <Lit x={848} y={452} />
    <path d="M810 736V594h110v142z" fill="var(--draw-clay)" />
    <path d="M865 594v142M852 660v20M878 660v20" />
    <Lit x={450} y={604} width={150} />
    <rect x="642" y="592" width="130" height="44" rx="6" fill="var(--ink)" />
    <Words x={707} y={623} size={26} spacing={4} fill="var(--sheet)">
      山间小院
    </Words>
    <path d="M400 736h580v18H400zM380 754h620v18H380z" fill="var(--draw-clay)" />
    <path d="M940 594v-24M926 594h28v42h-28z" fill="var(--accent)" />
    <At x={452} y={364} scale={1.02}>
      <Figure {...host} right="out" legs="var(--draw-clay)" />
      <circle cx="236" cy="186" r="10" />
      <path d="M236 196v34M236 218h10M236 228h10" />
    </At>
    <path d="M690 700h90v110h-90z" fill="var(--accent)" />
    <path d="M714 700v-36h42v36M690 726h90M690 784h90M704 810v8M766 810v8" />
    <Plant x={1010} y={790} scale={1.1} />
    <Phone wall="var(--draw-leaf)">
      <Person {...host} />
    </Phone>
  </>
)
