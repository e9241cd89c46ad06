/*
 * Builds people from layered SVG shapes that share one coordinate box, centred on x = 100. A
 * `Look` holds the choices; `Person` draws a bust from it and `Figure` a whole body, both through
 * `Behind` for the hair at the back and `Head` for the rest. Clothes and headgear are ready-made
 * shapes in the same coordinates, passed in as nodes. The components return fragments, so the
 * caller has to provide the svg element. Layers hide each other by paint order alone.
 */
import type { ReactNode } from 'react'

/** People in a box of 200 by 240, seen from the front; standing ones go down to 440. */

type HairCut = 'bob' | 'short' | 'side' | 'bun' | 'long' | 'curls' | 'tail'

/**
 * A CSS variable and not a fixed colour, so it takes the value in force where the drawing stands.
 * It is the default for hair, legs and shoes.
 */
const ink = 'var(--ink)'

/** `behind` is drawn behind the neck, `before` over the forehead. */
const cuts: Record<HairCut, { behind?: ReactNode; before: ReactNode }> = {
  bob: {
    behind: <path d="M100 27c-24 0-32 20-32 47 0 22-10 38-3 50 9 9 61 9 70 0 7-12-3-28-3-50 0-27-8-47-32-47z" />,
    before: <path d="M72 84c-3-34 7-54 29-54 21 0 31 20 27 54-3-12-6-20-12-27-12 8-26 12-38 11-3 4-5 9-6 16z" />,
  },
  short: {
    before: (
      <path d="M73 82c-6-34 4-52 22-52 4-4 34-4 34 24 1 10 0 20-2 28-2-8-4-14-8-20-14 2-28 0-36-6-5 6-8 16-10 26z" />
    ),
  },
  side: {
    before: (
      <path d="M73 80c-4-32 6-48 24-50 20-2 34 12 30 50-4-10-6-18-8-24-6-2-10-6-12-10-6 8-16 12-26 14-4 6-6 12-8 20z" />
    ),
  },
  bun: {
    behind: <circle cx="100" cy="22" r="15" />,
    before: <path d="M73 82c-4-32 7-51 27-51s31 19 27 51c-3-14-11-25-27-31-16 6-24 17-27 31z" />,
  },
  long: {
    behind: <path d="M100 27c-26 0-33 22-33 48 0 30-10 50-7 86h80c3-36-7-56-7-86 0-26-7-48-33-48z" />,
    before: <path d="M72 86c-3-36 8-56 28-56s31 20 28 56c-4-16-12-30-28-38-16 8-24 22-28 38z" />,
  },
  curls: {
    behind: (
      <path d="M100 22c-12-6-26 2-28 12-12 4-14 18-8 26-8 8-6 22 2 26-2 12 6 22 16 22h36c10 0 18-10 16-22 8-4 10-18 2-26 6-8 4-22-8-26-2-10-16-18-28-12z" />
    ),
    before: (
      <path d="M74 78c-4-20 2-38 12-42 8-6 20-6 28 0 10 4 16 22 12 42-4-4-8-10-8-16-8 2-12-2-14-6-4 6-12 8-18 6-2 8-6 12-12 16z" />
    ),
  },
  tail: {
    behind: <path d="M120 40c24-6 34 14 28 38-3 16-2 26 4 36-16 2-28-10-26-32 1-16-2-30-6-42z" />,
    before: <path d="M73 82c-4-32 7-52 27-52s31 20 27 52c-3-12-7-22-13-28-14 6-26 6-33 4-4 6-6 14-8 24z" />,
  },
}

/**
 * Every field is optional, and the defaults are applied where a field is drawn: `bob` and `ink` in
 * `Head` and `Behind`, `var(--sheet)` for the top in `Person` and `Figure`.
 */
export type Look = {
  hair?: HairCut
  /** The colour of the hair. */
  hue?: string
  /** The colour of the clothes above the waist. */
  top?: string
  /**
   * Swaps the whole face and not just an addition: with glasses the dots for the eyes and the line
   * of the nose are left out, and the mouth sits 3 units lower.
   */
  glasses?: boolean
  /** On the head, over the hair. */
  hat?: ReactNode
  /** On the chest: an apron, a tie, a coat. */
  wears?: ReactNode
}

/**
 * Paints from back to front: neck, face, front hair, features, hat. The face covers the top of the
 * neck, and the hat comes last so that it lies over the hair.
 */
const Head = ({ hair = 'bob', hue = ink, glasses, hat }: Look) => (
  <>
    <path d="M88 100v24c0 7 6 13 12 13s12-6 12-13v-24z" fill="var(--draw-peach)" />
    <path d="M75 78c0-26 10-38 25-38s25 12 25 38c0 21-12 36-25 36S75 99 75 78z" fill="var(--draw-peach)" />
    <g fill={hue} stroke="none">
      {cuts[hair].before}
    </g>
    {glasses ? (
      <>
        <circle cx="89" cy="84" r="8" />
        <circle cx="111" cy="84" r="8" />
        <path d="M97 83h6M94 101c3.5 3 9 3 12 0" />
      </>
    ) : (
      <path d="M90 83v2.5M110 83v2.5M94 98c3.5 3.5 9 3.5 12 0M100 85c1 3 1.5 4.5-1 6" />
    )}
    {hat}
  </>
)

/**
 * Has to be painted before the body and `Head`, or the hair would cover the neck and face. For
 * `short` and `side`, which have no `behind`, the group stays empty.
 */
const Behind = ({ hair = 'bob', hue = ink }: Look) => (
  <g fill={hue} stroke="none">
    {cuts[hair].behind}
  </g>
)

/** Head, shoulders and chest, for people behind a counter or a desk. */
export const Person = (look: Look) => (
  <>
    <Behind {...look} />
    <path
      d="M88 106v18c0 10-28 12-44 22-12 8-14 26-14 94h140c0-68-2-86-14-94-16-10-44-12-44-22v-18z"
      fill={look.top ?? 'var(--sheet)'}
    />
    <Head {...look} />
    <path d="M56 240v-42M144 240v-42" />
    {look.wears}
  </>
)

/**
 * Poses for the arm at the viewer's right; `Figure` mirrors them for the other side. `hand` is the
 * centre of a circle, as x and y, and must meet the open end of the sleeve: for `down` the cuff
 * runs from 152 to 172 at y = 248, and the hand sits at (162, 254).
 */
const arms = {
  down: { sleeve: 'M144 142c18 6 22 20 24 48l4 58h-20l-8-50z', hand: [162, 254] },
  /** Raised beside the head. */
  up: { sleeve: 'M144 142c12 4 20 12 26 24l14-52 18 4-14 74c-2 12-16 14-24 4l-20-26z', hand: [194, 108] },
  /** Held out to the side. */
  out: { sleeve: 'M144 142c14 4 22 14 30 28l42-10 4 18-50 18c-8 2-12 0-18-8l-8-12z', hand: [224, 166] },
  /** Bent, the hand before the chest. */
  front: { sleeve: 'M143 142c20 4 30 24 30 56 0 16-8 20-20 18l-36-7 3-18 30 3c0-14-2-24-7-32z', hand: [110, 199] },
} as const
/**
 * Taken from the keys above, so a new pose needs only its entry there.
 */
type Arm = keyof typeof arms

/**
 * The sleeve is painted after the hand and hides the part of the circle that reaches into it.
 */
const ArmShape = ({ pose, fill }: { pose: Arm; fill: string }) => (
  <>
    <circle cx={arms[pose].hand[0]} cy={arms[pose].hand[1]} r="10" fill="var(--draw-peach)" />
    <path d={arms[pose].sleeve} fill={fill} />
  </>
)

/**
 * Splits into two parts in `Figure`: the fields named here are used there, and the rest goes on to
 * `Head` and `Behind` as a `Look`.
 */
export type FigureProps = Look & {
  /** The arms at the viewer's left and right. */
  left?: Arm
  right?: Arm
  /**
   * A colour, unlike `left` and `right`, which name poses.
   */
  legs?: string
  shoes?: string
  /** Skirt, coat or apron below the waist. */
  below?: ReactNode
}

/** A standing person. */
export const Figure = ({ left = 'down', right = 'down', legs = ink, shoes = ink, below, ...look }: FigureProps) => {
  // Settled once here, because the body and both sleeves must have the same colour.
  const top = look.top ?? 'var(--sheet)'
  const leftArm = (
    <g transform="matrix(-1 0 0 1 200 0)">
      <ArmShape pose={left} fill={top} />
    </g>
  )
  // Needs no transform, as the poses are drawn for this side. The left arm is mirrored by x → 200
  // − x, which puts a hand at 162 at 38.
  const rightArm = <ArmShape pose={right} fill={top} />
  // An arm in the `front` pose is painted last, over clothes and apron; the other poses go before
  // the body, which then covers the shoulder joint. With both arms in front, the right one lies on
  // top.
  return (
    <>
      <Behind {...look} />
      <path d="M72 426H48c0-8 10-12 24-14zM128 426h24c0-8-10-12-24-14z" fill={shoes} />
      <path d="M60 244h80l-8 172h-24l-8-128-8 128H68z" fill={legs} />
      {left !== 'front' && leftArm}
      {right !== 'front' && rightArm}
      <path d="M88 106v18c0 10-18 12-32 18l2 112h84l2-112c-14-6-32-8-32-18v-18z" fill={top} />
      <Head {...look} />
      {look.wears}
      {below}
      {left === 'front' && leftArm}
      {right === 'front' && rightArm}
    </>
  )
}

/**
 * Covers the chest only and ends at y = 240, the lower edge of a bust. What hangs lower on a
 * standing person goes into `below`.
 */
export const Apron = ({ fill = 'var(--accent)' }: { fill?: string }) => (
  <>
    <path d="M72 240v-62h56v62z" fill={fill} />
    <path d="M76 178l5-41M124 178l-5-41M87 200h26v12c0 4-2 6-6 6H93c-4 0-6-2-6-6z" />
  </>
)

/** Jacket, shirt and tie. */
export const Suit = ({ tie = 'var(--accent)' }: { tie?: string }) => (
  <>
    <path d="M86 128l14 66 14-66c-2 6-8 10-14 10s-12-4-14-10z" fill="var(--sheet)" />
    <path d="M96 140h8l4 34-8 14-8-14z" fill={tie} />
    <path d="M86 128l-12 10 6 20-8 4 28 54 28-54-8-4 6-20-12-10M100 216v24" />
  </>
)

/** The open coat of doctors and hairdressers. */
export const Coat = ({ under = 'var(--draw-sky)' }: { under?: string }) => (
  <>
    <path d="M86 128l14 44 14-44c-2 6-8 10-14 10s-12-4-14-10z" fill={under} />
    <path d="M86 128l-10 12 24 38 24-38-10-12M100 178v62M114 200h20" />
  </>
)

/**
 * An element and not a component, so it is passed as `hat` just as it is. `looks` reads it while
 * the module loads and therefore has to come after it.
 */
export const headset = (
  <>
    <path d="M72 78c-2-64 58-64 56 0" />
    <rect x="65" y="72" width="12" height="22" rx="6" fill="var(--accent)" />
    <rect x="123" y="72" width="12" height="22" rx="6" fill="var(--accent)" />
    <path d="M71 94c0 14 8 18 18 18" />
    <circle cx="91" cy="112" r="3" fill={ink} />
  </>
)

/** The personas that users know by name; `Figure` draws them standing. */
export const looks = {
  owner: { hair: 'bob', wears: <Apron /> },
  mentor: { hair: 'short', hue: 'var(--draw-clay)', top: 'var(--draw-leaf)', glasses: true },
  tamsi: {
    hair: 'long',
    top: 'var(--draw-peach)',
    hat: headset,
    wears: <path d="M84 128l16 22 16-22 8 12-24 26-24-26z" fill="var(--sheet)" />,
  },
  vensu: { hair: 'side', top: 'var(--draw-leaf)', hat: headset, wears: <Coat under="var(--sheet)" /> },
} satisfies Record<string, Look>

/**
 * Takes no props, so it can stand in a table of faces or in a scene that places it with a
 * transform.
 */
export const ShopOwner = () => <Person {...looks.owner} />
export const Mentor = () => <Person {...looks.mentor} />
export const Tamsi = () => <Person {...looks.tamsi} />
export const Vensu = () => <Person {...looks.vensu} />
