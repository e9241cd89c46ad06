/** People in a box of 200 by 240, seen from the front; the shop's owner wears an apron in the accent. */

/** Neck, face and the few lines on it: every person shares them. */
const Head = () => (
  <>
    <path d="M88 100v24c0 7 6 13 12 13s12-6 12-13v-24z" fill="var(--draw-peach)" />
    <path d="M75 78c0-26 10-38 25-38s25 12 25 38c0 21-12 36-25 36S75 99 75 78z" fill="var(--draw-peach)" />
  </>
)

/**
 * SVG paints in document order, so the hair behind comes first, then the coat, Head, and the
 * fringe over the forehead. The coat runs down to y 240, the foot of the box. PersonaPortrait's
 * viewBox shows only y 26 to 118, so the apron, which begins at 178, is seen only where the whole
 * box is drawn.
 */
export const ShopOwner = () => (
  <>
    <path
      d="M100 27c-24 0-32 20-32 47 0 22-10 38-3 50 9 9 61 9 70 0 7-12-3-28-3-50 0-27-8-47-32-47z"
      fill="var(--ink)"
      stroke="none"
    />
    <path
      d="M88 106v18c0 10-28 12-44 22-12 8-14 26-14 94h140c0-68-2-86-14-94-16-10-44-12-44-22v-18z"
      fill="var(--sheet)"
    />
    <Head />
    <path
      d="M72 84c-3-34 7-54 29-54 21 0 31 20 27 54-3-12-6-20-12-27-12 8-26 12-38 11-3 4-5 9-6 16z"
      fill="var(--ink)"
      stroke="none"
    />
    <path d="M90 83v2.5M110 83v2.5M94 98c3.5 3.5 9 3.5 12 0M100 85c1 3 1.5 4.5-1 6" />
    <path d="M56 240v-42M144 240v-42" />
    <path d="M72 240v-62h56v62z" fill="var(--accent)" />
    <path d="M76 178l5-41M124 178l-5-41M87 200h26v12c0 4-2 6-6 6H93c-4 0-6-2-6-6z" />
  </>
)

/**
 * The body ends at y 176 (146 plus 30), so this figure suits a bust rather than the full box. The
 * glasses fit by number: the lenses end at x 97 (89 + 8) and begin at 103 (111 - 8), and the
 * bridge spans those 6 units.
 */
export const Mentor = () => (
  <>
    <path d="M74 84c-4-34 4-56 28-56 20 0 28 18 25 54z" fill="var(--draw-clay)" stroke="none" />
    <path d="M88 106v18c0 10-28 12-44 22v30h112v-30c-16-10-44-12-44-22v-18z" fill="var(--draw-leaf)" />
    <Head />
    <path
      d="M73 74c0-30 12-44 28-44 17 0 28 14 26 44-4-12-10-18-18-22-10 6-22 6-28 4-4 6-6 12-8 18z"
      fill="var(--draw-clay)"
      stroke="none"
    />
    <circle cx="89" cy="84" r="8" />
    <circle cx="111" cy="84" r="8" />
    <path d="M97 83h6M94 101c3.5 3 9 3 12 0" />
  </>
)
