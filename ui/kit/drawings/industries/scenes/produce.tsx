/*
 * Draws a fruit and vegetable shop with crates in front of it and the grocer in the window. The
 * crates go in through `before`, which the shop paints last, while the grocer and the shelves are
 * the window's contents and are clipped to it. A crate paints its contents before its own front,
 * so the produce seems to sit inside.
 */
import type { ReactNode } from 'react'
import { Apron, type Look, Person } from '../../people.tsx'
import { At, Clip, Ground, Phone, Tree } from '../place.tsx'
import { Apple, Shop } from '../things.tsx'

const grocer: Look = { hair: 'short', top: 'var(--draw-sky)', wears: <Apron /> }

/**
 * Reaches 8 below its origin; at a crate's rim that part disappears behind the front.
 */
const Cabbage = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M-26 8c-12-26 4-46 26-46S38-18 26 8z" fill="var(--draw-leaf)" />
    <path d="M0 8v-34M0-10l-14-12M0-10l14-12" />
  </At>
)
/**
 * Stands with its tip down, 10 below the origin. At `y` 6 the tip is 16 below the rim, well within
 * the crate's 44.
 */
const Carrot = ({ x, y }: { x: number; y: number }) => (
  <At x={x} y={y}>
    <path d="M0-40l-8-18M0-40v-20M0-40l8-18" />
    <path d="M-11-32c0-12 22-12 22 0L2 10h-4z" fill="var(--accent)" />
    <path d="M-8-20h8M8-10H2" />
  </At>
)
/** A tilted crate, 136 wide, with what is heaped in it. */
const Crate = ({ x, y, children }: { x: number; y: number; children: ReactNode }) => (
  <At x={x} y={y}>
    {children}
    <path d="M0 0h136v44H0z" fill="var(--draw-clay)" />
    <path d="M0 22h136M12 0v44M124 0v44" />
  </At>
)
/**
 * Four apples, each about 40 wide and 32 apart, so they overlap and fill the crate from 0 to 136.
 * Every other one sits 4 higher to look heaped. The positions double as React keys and must
 * differ.
 */
const apples = (hue: string) =>
  [20, 52, 84, 116].map((x, index) => <Apple key={x} x={x} y={index % 2 ? -2 : 2} fill={hue} />)

/**
 * Crates on the stand are 142 apart, 136 wide with a gap of 6, and end at 634 + 44 = 678, the top
 * of the stand. The single one by the door ends at 692 + 44 = 736, on the ground.
 */
export default () => (
  <>
    <Ground />
    <Tree x={360} />
    <Tree x={1040} scale={1.04} />
    <Shop
      sign="邻里鲜果"
      awning="var(--accent)"
      door="var(--draw-leaf)"
      before={
        <>
          <Crate x={218} y={634}>
            {apples('var(--accent)')}
          </Crate>
          <Crate x={360} y={634}>
            <Cabbage x={30} y={0} />
            <Cabbage x={106} y={0} />
            <Cabbage x={68} y={2} />
          </Crate>
          <Crate x={502} y={634}>
            {[16, 42, 68, 94, 120].map(x => (
              <Carrot key={x} x={x} y={6} />
            ))}
          </Crate>
          <Crate x={644} y={634}>
            {apples('var(--draw-peach)')}
          </Crate>
          <path d="M196 678h606v58H196z" fill="var(--sheet)" />
          <path d="M196 694h606" />
          <At x={1080} y={692}>
            <Crate x={-14} y={0}>
              {apples('var(--draw-leaf)')}
            </Crate>
          </At>
        </>
      }
    >
      <Clip frame={<rect x="212" y="372" width="560" height="264" />}>
        <path d="M212 470h150M622 470h150" />
        <path d="M236 470v-44h22v44M272 470v-52h26v52M312 470v-40h28v40" fill="var(--sheet)" />
        <path d="M640 470c0-40 44-40 44 0zM694 470v-48h24v48M728 470v-36h26v36" fill="var(--draw-peach)" />
        <At x={392} y={372} scale={1.1}>
          <Person {...grocer} />
        </At>
        <path d="M700 372v80" />
        <path d="M660 500h80c0 24-16 34-40 34s-40-10-40-34z" fill="var(--sheet)" />
        <circle cx="700" cy="474" r="24" fill="var(--sheet)" />
        <path d="M700 474l8-12" />
      </Clip>
    </Shop>
    <Phone>
      <Person {...grocer} />
    </Phone>
  </>
)
