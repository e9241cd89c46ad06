/*
 * Draws a room for mother and newborn: the mother in an armchair, a nurse holding the baby, and a
 * cot under a mobile. The armchair is built in layers, with its back before the mother and the
 * blanket and armrests after her, so she sits inside it. The cot works the same way, its bars
 * painted over the bedding. The nurse's look is used again on the phone.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Frame, Pane, Phone, Plant, Room, Words } from '../place.tsx'

/**
 * The collar is a bare path in the figure's own units, centred on x 100 from 84 to 116, so it fits
 * wherever the figure is placed.
 */
const nurse: Look = {
  hair: 'bun',
  top: 'var(--draw-peach)',
  wears: <path d="M84 128l16 20 16-20 8 12-24 22-24-22z" fill="var(--sheet)" />,
}
const mother: Look = { hair: 'long', hue: 'var(--draw-clay)', top: 'var(--draw-sky)' }

/** A wrapped, sleeping baby; its head lies at the left. */
const Baby = () => (
  <At x={100} y={196}>
    <path
      d="M-64-6c0-26 22-36 46-32l66 16c20 6 26 22 20 36-6 16-20 20-38 18l-58-6c-24-4-36-14-36-32z"
      fill="var(--sheet)"
    />
    <circle cx="-36" cy="-8" r="19" fill="var(--draw-peach)" />
    <path d="M-44-8c2 3 6 3 8 0M-32-8c2 3 6 3 8 0M-38 2c2 2 6 2 8 0M-40-27c4-6 10-4 8 2" />
    <path d="M2-32c-8 18-8 38 0 60M30-26c8 16 8 36 0 56" />
  </At>
)
/**
 * The cord starts 1850 above the hanger, at 250 - 1850 = -1600 in the scene, so its upper end
 * stays far out of view. The group's x of 1010 is the middle of the cot, which runs from 900 to
 * 1120; move them together.
 */
const Mobile = () => (
  <At x={1010} y={250}>
    <path d="M0-1850V0M-70 20C-50-6 50-6 70 20M0 0v46M-70 20v40M70 20v40" />
    <path d="M-70 60c-18 0-18 26 0 26 10 0 14-6 14-6-14 0-18-12-14-20z" fill="var(--accent)" />
    <path d="M0 46l7 14 15 2-11 11 3 15-14-7-14 7 3-15-11-11 15-2z" fill="var(--sheet)" />
    <path d="M54 80c-8-12 6-20 12-14 4-10 20-6 18 6 10 0 10 14 0 14H62c-6 0-10-2-8-6z" fill="var(--draw-sky)" />
  </At>
)

/**
 * The baby shares the nurse's group and comes after the figure, so it lies over the arms held in
 * front and moves with her.
 */
export default () => (
  <>
    <Room wall="var(--draw-peach)" floor="var(--draw-sand)" />
    <Pane x={330} y={150} width={230} height={200} />
    <path
      d="M306 140h278M330 140c0 90-10 170-34 240h50c10-80 10-160 8-240zM560 140c0 90 10 170 34 240h-50c-10-80-10-160-8-240z"
      fill="var(--sheet)"
    />
    <Words x={760} y={150} size={40} spacing={12}>
      安禾月子
    </Words>
    <Frame x={690} y={180} width={140} height={90}>
      <path d="M70 70c-32-20-20-42-5-35 3 2 5 5 5 8 0-3 2-6 5-8 15-7 27 15-5 35z" fill="var(--accent)" />
    </Frame>
    <Mobile />
    <path d="M900 470h220v12H900zM912 482v254M1108 482v254" fill="var(--draw-clay)" />
    <path d="M912 560c20-30 176-30 196 0v90H912z" fill="var(--sheet)" />
    <path d="M912 620h196v50H912z" fill="var(--accent)" />
    <path d="M940 482v188M970 482v188M1000 482v188M1030 482v188M1060 482v188M1084 482v188" />
    <path d="M900 670h220v16H900z" fill="var(--draw-clay)" />
    <path d="M322 716c-20-130-14-230 40-244h160c54 14 60 114 40 244z" fill="var(--draw-leaf)" />
    <At x={336} y={388} scale={1.08}>
      <Person {...mother} />
    </At>
    <path d="M352 640c40-24 160-24 196 0l20 96H332z" fill="var(--sheet)" />
    <path d="M300 590c0-24 44-24 44 0v146h-44zM556 590c0-24 44-24 44 0v146h-44z" fill="var(--draw-leaf)" />
    <At x={630} y={290} scale={1.08}>
      <Figure
        {...nurse}
        left="front"
        right="front"
        legs="var(--sheet)"
        below={<path d="M58 240h84l8 110H50zM100 250v100" fill="var(--draw-peach)" />}
      />
      <Baby />
    </At>
    <Plant x={1180} y={736} scale={1.4} />
    <Phone wall="var(--draw-sky)">
      <Person {...nurse} />
    </Phone>
  </>
)
