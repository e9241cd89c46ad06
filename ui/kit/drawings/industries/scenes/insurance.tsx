/*
 * Draws a broker under a huge umbrella that shelters a family and a house from the rain. The rain
 * is painted right after the sky, so clouds, umbrella and house lie over it. The canopy comes
 * after its pole and covers the pole's upper part. The broker is painted last in the scene, before
 * the phone that shows the same look again.
 */
import { Figure, type Look, Person, Suit } from '../../people.tsx'
import { At, Ground, Phone, Tree, Wall } from '../place.tsx'

const broker: Look = { hair: 'bob', top: 'var(--draw-leaf)', wears: <Suit tie="var(--sheet)" /> }

/**
 * Upper end of each raindrop as x and y; the stroke runs 12 left and 34 down, so 290, 120 ends at
 * 278, 154. The x is also the React key and must stay unique. Keep drops out of the space from 374
 * to 1094 below 430, or it rains under the umbrella.
 */
const drops = [
  [290, 120],
  [352, 250],
  [420, 90],
  [500, 180],
  [1040, 150],
  [1100, 90],
  [1150, 230],
  [960, 70],
  [660, 60],
  [800, 90],
  [1210, 120],
  [1290, 210],
  [1380, 90],
  [1460, 190],
  [60, 170],
  [140, 90],
  [200, 240],
  [1540, 100],
  [1120, 350],
  [1180, 460],
]

/**
 * The canopy's lower edge is eight scallops of 90, which together return the 720 from 1094 to 374;
 * a new width needs new scallops.
 */
export default () => (
  <>
    <Wall fill="var(--draw-sky)" />
    {drops.map(([x, y]) => (
      <path key={x} d={`M${x} ${y}l-12 34`} />
    ))}
    <path
      d="M230 130c-30 0-34-40-4-44 4-34 56-36 64-6 34-6 44 50 6 50zM1010 150c-26 0-30-34-4-38 4-30 48-30 54-4 30-6 40 42 6 42z"
      fill="var(--sheet)"
    />
    <Ground fill="var(--draw-leaf)" />
    <Tree x={1240} scale={0.8} />
    <path d="M734 190v546" strokeWidth="8" />
    <path d="M734 150v40" strokeWidth="6" />
    <path
      d="M374 430c10-150 160-256 360-256s350 106 360 256c-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0-24-28-66-28-90 0z"
      fill="var(--accent)"
    />
    <path d="M554 430c0-130 70-230 180-256 110 26 180 126 180 256M734 174v256" />
    <path d="M770 736V560h210v176z" fill="var(--sheet)" />
    <path d="M750 564l125-92 125 92z" fill="var(--draw-clay)" />
    <path d="M850 736v-96h50v96z" fill="var(--draw-peach)" />
    <path d="M792 600h40v44h-40zM918 600h40v44h-40z" fill="var(--draw-sky)" />
    <At x={400} y={500} scale={0.6}>
      <Figure hair="short" top="var(--draw-clay)" right="out" />
    </At>
    <At x={510} y={500} scale={0.6}>
      <Figure hair="long" top="var(--draw-peach)" legs="var(--draw-sand)" />
    </At>
    <At x={474} y={610} scale={0.4}>
      <Figure hair="curls" top="var(--accent)" left="up" legs="var(--draw-sky)" />
    </At>
    <At x={610} y={318} scale={1.12}>
      <Figure {...broker} right="front" left="down" legs="var(--ink)" />
      <path d="M86 176h54v66H86z" fill="var(--draw-clay)" />
      <path d="M94 188h38v46H94zM102 198h22M102 208h22M102 218h14" fill="var(--sheet)" />
      <path d="M104 172h18v10h-18z" fill="var(--ink)" />
    </At>
    <Phone>
      <Person {...broker} />
    </Phone>
  </>
)
