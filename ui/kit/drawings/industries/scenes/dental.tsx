/*
 * Draws a dental practice with a treatment chair, a cabinet and a dentist, who is shown again on
 * the phone. Tooth serves both as the sign's emblem and as the picture in the frame. The dentist
 * look is spread into Figure and Person, while pose, legs and the lower coat go to the Figure
 * alone.
 */
import { Coat, Figure, type Look, Person } from '../../people.tsx'
import { At, Frame, Phone, Plant, Room, Words } from '../place.tsx'

/**
 * The mask and its ties follow the coat so that they paint over it.
 */
const dentist: Look = {
  hair: 'side',
  wears: (
    <>
      <Coat under="var(--draw-leaf)" />
      <path d="M78 90c14-6 30-6 44 0-2 14-10 24-22 24s-20-10-22-24z" fill="var(--draw-sky)" />
      <path d="M78 92l-4-10M122 92l4-10M88 100h24" />
    </>
  ),
}

/**
 * The origin lies inside the tooth, midway across its width of 80, not at its foot. In the frame,
 * 170 wide, x=85 therefore centres it, and at scale 1.3 it takes up 104.
 */
const Tooth = ({ x, y, scale = 1, fill = 'var(--sheet)' }: { x: number; y: number; scale?: number; fill?: string }) => (
  <At x={x} y={y} scale={scale}>
    <path
      d="M0-34c-10-8-40-12-40 18 0 24 10 26 12 48 2 20 16 20 18 0 2-14 4-20 10-20s8 6 10 20c2 20 16 20 18 0 2-22 12-24 12-48 0-30-30-26-40-18z"
      fill={fill}
    />
  </At>
)

/**
 * The dentist comes after the chair and so stands in front of it. The below path carries the coat
 * on from y=250 and widens evenly around x=100, the figure's middle. The mouth mirror belongs to
 * the figure's group: its centre lands near 650 - 74 * 1.1 = 569 across and 322 + 188 * 1.1 = 529
 * down, over the chair.
 */
export default () => (
  <>
    <Room wall="var(--draw-sky)" floor="var(--draw-sand)" />
    <Tooth x={470} y={130} scale={0.8} fill="var(--accent)" />
    <Words x={660} y={146} size={44} spacing={14}>
      初雪口腔
    </Words>
    <Frame x={900} y={100} width={170} height={210}>
      <Tooth x={85} y={86} scale={1.3} />
      <path d="M30 160h110M30 178h70" />
    </Frame>
    <path d="M880 440h260v20H880zM890 460h240v260H890z" fill="var(--sheet)" />
    <path d="M890 546h240M890 632h240M996 496h28M996 582h28M996 668h28" />
    <path d="M910 440v-40h26v40zM948 440v-54h22v54zM1060 440c0-30 50-30 50 0z" fill="var(--draw-leaf)" />
    <path d="M330 170v210l120 50" strokeWidth="6" />
    <path d="M306 150h48v24h-48z" fill="var(--sheet)" />
    <path d="M432 404l70 30-18 40-82-34z" fill="var(--accent)" />
    <path d="M422 470l-26 70M452 484l-10 66M478 492l8 60" strokeDasharray="8 8" />
    <path
      d="M344 520c14-22 40-20 52 0l34 70h190c34 0 60 20 72 46l30 66c6 14-24 24-34 8l-38-58H420c-20 0-34-10-42-28l-42-76c-6-10-2-20 8-28z"
      fill="var(--draw-leaf)"
    />
    <path d="M470 652h110v60H470z" fill="var(--sheet)" />
    <path d="M430 790c0-50 190-50 190 0z" fill="var(--ink)" />
    <path d="M500 712h50v40h-50z" fill="var(--draw-sand)" />
    <path d="M420 590h150v-16H430z" fill="var(--draw-clay)" />
    <At x={650} y={322} scale={1.1}>
      <Figure
        {...dentist}
        left="out"
        legs="var(--draw-sky)"
        below={<path d="M58 250h84l6 90H52zM100 250v90" fill="var(--sheet)" />}
      />
      <path d="M-28 160l-40 24" strokeWidth="3" />
      <circle cx="-74" cy="188" r="9" fill="var(--sheet)" />
    </At>
    <Plant x={1170} y={736} scale={1.6} />
    <Phone>
      <Person {...dentist} />
    </Phone>
  </>
)
