/*
 * Draws a gym with a coach lifting two dumbbells, a rack, a ball and a barbell, and the same coach
 * on a phone. Dumbbell is used both on the rack and in the coach's hands, at different scales. The
 * equipment near the coach is painted earlier and so lies behind, while the kettlebells come later
 * and lie in front.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Phone, Room, Words } from '../place.tsx'
import { Dumbbell } from '../things.tsx'

const coach: Look = {
  hair: 'short',
  top: 'var(--accent)',
  wears: <path d="M84 130c4 14 28 14 32 0M88 176h24" />,
}

/**
 * Stands on a fixed y=800. The body is painted after the handle and covers its lower ends.
 */
const Kettlebell = ({ x, hue }: { x: number; hue: string }) => (
  <At x={x} y={800}>
    <path d="M-14-46c-8-30 36-30 28 0" strokeWidth="6" />
    <path d="M-22 0c-16-26 0-48 22-48S38-26 22 0z" fill={hue} />
  </At>
)

/**
 * The skyline is one path across the three window panes, so the bars at x=456 and 616 are painted
 * again after it. On the rack, y - 18 sets a dumbbell just above its rail: 250 gives a middle of
 * 232 and a lower edge of 249. The held dumbbells sit at 4 and 196, evenly around the figure's
 * middle at 100, and being in its group they also take its scale: 1.2 * 1.14 is about 1.37.
 */
export default () => (
  <>
    <Room wall="var(--draw-sky)" floor="var(--draw-clay)" />
    <path d="M290 90h500v420H290z" fill="var(--sheet)" />
    <path d="M306 106h150v388H306zM464 106h152v388H464zM624 106h150v388H624z" fill="var(--draw-sand)" />
    <path d="M306 494V380h40v-60h50v90h60v-50h60v40h60v-110h50v70h60v-40h88v170z" fill="var(--draw-leaf)" />
    <path d="M456 106v388h8V106zM616 106v388h8V106z" fill="var(--sheet)" />
    <circle cx="700" cy="180" r="34" fill="var(--accent)" />
    <Words x={972} y={160} size={52} spacing={12}>
      每天练一点
    </Words>
    <path d="M830 250h270v22H830zM830 350h270v22H830zM830 450h270v22H830z" fill="var(--sheet)" />
    <path d="M846 230v506M1084 230v506" />
    {[250, 350, 450].map(y => [880, 965, 1050].map(x => <Dumbbell key={`${x}${y}`} x={x} y={y - 18} />))}
    <circle cx="960" cy="640" r="96" fill="var(--draw-peach)" />
    <path d="M884 582c40 30 112 30 152 0M866 622c50 34 138 34 188 0M866 662c50 34 138 34 188 0M890 704c40 26 100 26 140 0" />
    <path d="M300 540h20v250h-20zM740 540h20v250h-20z" fill="var(--ink)" />
    <path d="M280 782h60v12h-60zM720 782h60v12h-60z" fill="var(--ink)" />
    <path d="M254 560h552v10H254z" fill="var(--sheet)" />
    <rect x="268" y="500" width="20" height="130" rx="8" fill="var(--accent)" />
    <rect x="246" y="520" width="18" height="90" rx="8" fill="var(--ink)" />
    <rect x="772" y="500" width="20" height="130" rx="8" fill="var(--accent)" />
    <rect x="796" y="520" width="18" height="90" rx="8" fill="var(--ink)" />
    <At x={420} y={316} scale={1.14}>
      <Figure {...coach} left="up" right="up" legs="var(--ink)" shoes="var(--sheet)" />
      <Dumbbell x={196} y={102} scale={1.2} />
      <Dumbbell x={4} y={102} scale={1.2} />
    </At>
    <Kettlebell x={690} hue="var(--ink)" />
    <Kettlebell x={860} hue="var(--draw-leaf)" />
    <Phone wall="var(--draw-leaf)">
      <Person {...coach} />
    </Phone>
  </>
)
