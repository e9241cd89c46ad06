/*
 * Draws a flower shop from the street, with the florist in its window and again on the phone.
 * Shapes paint in the order they are written, so later ones cover earlier ones. The same bunch of
 * flowers serves the buckets, the two vases and the bouquet, each placing it in a group of its
 * own. Whatever is handed to the shop uses the shop's units, since the shop scales its contents.
 */
import { Apron, type Look, Person } from '../../people.tsx'
import { At, Clip, Ground, Phone, Tree } from '../place.tsx'
import { Shop } from '../things.tsx'

const florist: Look = { hair: 'bun', top: 'var(--draw-sand)', wears: <Apron fill="var(--draw-leaf)" /> }

/** Stems from a foot at 0, each with its blossom; `hue` colours every other one. */
const Flowers = ({ hue }: { hue: string }) => (
  <>
    <path d="M-4 0l-26-64M-2 0l-10-92M0 0l8-74M2 0l24-100M4 0l36-62" />
    <path
      d="M-18-24c-16 2-26-8-28-20 16-2 26 6 28 20zM18-30c16 0 26-10 26-22-16 0-26 8-26 22z"
      fill="var(--draw-leaf)"
    />
    {[
      [-30, -70, 13],
      [-12, -98, 15],
      [8, -78, 12],
      [27, -106, 15],
      [41, -68, 12],
    ].map(([x, y, r], index) => (
      <g key={x}>
        <circle cx={x} cy={y} r={r} fill={index % 2 ? 'var(--sheet)' : hue} />
        <circle cx={x} cy={y} r="4" fill={index % 2 ? hue : 'var(--sheet)'} />
      </g>
    ))}
  </>
)

/**
 * The stems have their foot at -44, which is 16 below the rim at -60, so the bucket must be drawn
 * after them to hide their ends. `y` is where the bucket stands: 736 is the ground, 700 the top of
 * the clay bench, 736 - 36.
 */
const Bucket = ({ x, hue, y = 736 }: { x: number; hue: string; y?: number }) => (
  <At x={x} y={y}>
    <At y={-44}>
      <Flowers hue={hue} />
    </At>
    <path d="M-34-60h68L26 0h-52z" fill="var(--sheet)" />
    <path d="M-32-46h64" />
  </At>
)

/**
 * The clip frame repeats the window of Shop, 560 by 264 from 212, 372, because Shop does not clip
 * its contents; change both together.
 */
export default () => (
  <>
    <Ground />
    <Tree x={300} scale={0.92} />
    <Tree x={1090} />
    <Shop
      sign="拾光花店"
      awning="var(--draw-leaf)"
      before={
        <>
          <path d="M196 736v-36h600v36z" fill="var(--draw-clay)" />
          <Bucket x={250} y={700} hue="var(--accent)" />
          <Bucket x={354} y={700} hue="var(--draw-peach)" />
          <Bucket x={680} y={700} hue="var(--accent)" />
          <Bucket x={1104} hue="var(--draw-peach)" />
          <Bucket x={800} hue="var(--accent)" />
        </>
      }
    >
      <Clip frame={<rect x="212" y="372" width="560" height="264" />}>
        <path d="M212 500h170M650 500h122" />
        <At x={262} y={500} scale={0.7}>
          <path d="M-18 0c-10-30 4-34 0-54h36c-4 20 10 24 0 54z" fill="var(--draw-clay)" />
          <At y={-52} scale={0.8}>
            <Flowers hue="var(--draw-peach)" />
          </At>
        </At>
        <At x={716} y={500} scale={0.7}>
          <path d="M-18 0c-10-30 4-34 0-54h36c-4 20 10 24 0 54z" fill="var(--sheet)" />
          <At y={-52} scale={0.8}>
            <Flowers hue="var(--accent)" />
          </At>
        </At>
        <At x={400} y={376} scale={1.22}>
          <Person {...florist} />
        </At>
        <At x={522} y={664} scale={0.86}>
          <Flowers hue="var(--accent)" />
          <path d="M-34-50c22 12 50 12 74 0L8 20z" fill="var(--draw-peach)" />
        </At>
      </Clip>
    </Shop>
    <Phone wall="var(--draw-leaf)">
      <Person {...florist} />
    </Phone>
  </>
)
