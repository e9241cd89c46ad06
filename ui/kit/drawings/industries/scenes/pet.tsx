/*
 * Draws a pet salon: a groomer behind a table with a poodle on it, two cats up on a shelf and a
 * post, and a dog on the floor in front. The animals have their origin where they sit, so each is
 * placed by giving the height of the surface under it, and scaling does not lift it off. Groomer,
 * table and poodle are painted in that order to put the table between the two. The dog comes late
 * because it sits nearest to the viewer.
 */
import { Apron, type Look, Person } from '../../people.tsx'
import { At, Frame, Lamp, Phone, Room, Words } from '../place.tsx'
import { Paw } from '../things.tsx'

/**
 * Spread into both the person at the table and the one on the phone, so a change here keeps the
 * two alike.
 */
const groomer: Look = { hair: 'tail', top: 'var(--sheet)', wears: <Apron /> }

/** A sitting dog; its origin is the ground, and it is 150 high. */
const Dog = ({ coat, ears }: { coat: string; ears: string }) => (
  <>
    <path d="M32-14c24 2 32-18 26-34" />
    <path d="M-38 0c-8-52 6-88 38-88S46-52 38 0z" fill={coat} />
    <path d="M-12 0v-38M12 0v-38" />
    <path d="M-24-82c14 10 34 10 48 0v10c-14 10-34 10-48 0z" fill="var(--accent)" />
    <path d="M-36-112c0-26 14-38 36-38s36 12 36 38c0 22-14 34-36 34s-36-12-36-34z" fill={coat} />
    <path d="M-26-142c-22-2-30 20-22 46 14 0 20-10 22-24zM26-142c22-2 30 20 22 46-14 0-20-10-22-24z" fill={ears} />
    <path d="M-13-118v4M13-118v4M0-98v6M-9-92c4 5 14 5 18 0" />
    <path d="M-7-106H7l-7 8z" fill="var(--ink)" />
  </>
)
/** As high as the other dog, with curly wool. */
const Poodle = () => (
  <>
    <path d="M-26 0v-40M-10 0v-40M10 0v-40M26 0v-40" />
    <path
      d="M-30 0h20v-30h20V0h20v-34c22-4 24-28 8-36 8-18-14-30-26-20-10-8-26-4-28 4-18-8-36 10-26 26-16 10-10 32 12 28z"
      fill="var(--sheet)"
    />
    <path
      d="M-26-108c-10-2-18-14-10-24-8-14 6-28 18-24 6-12 28-12 34 0 14-4 26 10 18 24 8 10 0 22-10 24-2 16-14 22-25 22s-23-6-25-22z"
      fill="var(--sheet)"
    />
    <path
      d="M-34-140c-18 0-24 22-16 40 14 4 22-6 22-20zM34-140c18 0 24 22 16 40-14 4-22-6-22-20z"
      fill="var(--sheet)"
    />
    <path d="M-10-122v4M10-122v4M0-102v6M-7-96c4 4 10 4 14 0" />
    <path d="M-6-110H6l-6 7z" fill="var(--ink)" />
  </>
)
/**
 * A sitting cat, 118 high to the tips of its ears, with the origin under its body. The tail comes
 * first so that the body covers its root, and the head lies over the body. `coat` fills body and
 * head alike.
 */
const Cat = ({ coat }: { coat: string }) => (
  <>
    <path d="M26-8c34 4 40-30 24-48" />
    <path d="M-28 0c-8-40 4-66 28-66S36-40 28 0z" fill={coat} />
    <path d="M-8 0v-26M8 0v-26" />
    <path d="M-28-84l-4-34 22 12h20l22-12-4 34c0 18-12 26-28 26s-28-8-28-26z" fill={coat} />
    <path d="M-10-88v4M10-88v4M-5-74c2 3 3 3 5 0 2 3 3 3 5 0M-24-76h-18M-24-70l-16 6M24-76h18M24-70l16 6" />
  </>
)

/**
 * The shelf's top is 380, the table's 574 and the post's 300, and the animals use those same
 * numbers as `y`; change them in pairs. The dog sits at 800, and at scale 1.2 its 150 become 180,
 * so it reaches up to 620 and overlaps the table legs. The rope lines on the post are 34 apart and
 * skip the platform from 520 to 536.
 */
export default () => (
  <>
    <Room wall="var(--draw-sky)" />
    <Paw x={500} y={112} scale={0.9} fill="var(--accent)" />
    <Words x={670} y={130} size={46} spacing={14}>
      毛豆宠物
    </Words>
    <Lamp x={410} cord={160} fill="var(--sheet)" />
    <Lamp x={930} cord={130} fill="var(--sheet)" />
    <path d="M300 380h200v12H300z" fill="var(--draw-clay)" />
    <At x={360} y={380} scale={0.94}>
      <Cat coat="var(--draw-peach)" />
    </At>
    <path d="M428 380v-56h50v56zM428 342h50" fill="var(--draw-leaf)" />
    <Frame x={330} y={430} width={110} height={90}>
      <Paw x={55} y={42} scale={0.7} fill="var(--draw-peach)" />
    </Frame>
    <At x={580} y={262} scale={1.3}>
      <Person {...groomer} />
    </At>
    <path d="M470 574h470v22H470z" fill="var(--draw-clay)" />
    <path d="M500 596h30v190h-30zM880 596h30v190h-30z" fill="var(--sheet)" />
    <path d="M530 700h350" />
    <At x={560} y={574} scale={1.16}>
      <Poodle />
    </At>
    <path d="M830 574v-58h34v58zM838 516v-14h18v14" fill="var(--accent)" />
    <path d="M880 574v-40h40v40z" fill="var(--sheet)" />
    <path d="M1030 736V300M1070 736V300" />
    <path d="M960 300h180v16H960zM980 520h180v16H980z" fill="var(--draw-clay)" />
    <path d="M1030 536h40v184h-40zM1030 316h40v204h-40z" fill="var(--draw-sand)" />
    <path d="M1030 350h40M1030 384h40M1030 418h40M1030 452h40M1030 486h40M1030 570h40M1030 604h40M1030 638h40M1030 672h40" />
    <At x={1040} y={300}>
      <Cat coat="var(--sheet)" />
    </At>
    <At x={704} y={800} scale={1.2}>
      <Dog coat="var(--draw-clay)" ears="var(--ink)" />
    </At>
    <path d="M780 780h80l10 24H770z" fill="var(--sheet)" />
    <Phone wall="var(--draw-leaf)">
      <Person {...groomer} />
    </Phone>
  </>
)
