/**
 * Draws three illustrations from bare SVG shapes, without an `svg` element: the caller has to wrap
 * them in one. Their coordinates share one space, in which this ground spans x 8 to 232 and y 54
 * to 162. It comes first in each drawing, because SVG paints in document order and it would cover
 * the rest. Many paths name neither stroke nor fill, so outlines must be inherited from the
 * wrapper, along with a fill of none; the ground turns its own outline off. Colours are CSS
 * variables, so they follow the page's styles.
 */
const Ground = () => <ellipse cx="120" cy="108" rx="112" ry="54" fill="var(--draw-sand)" stroke="none" />

/** For "爆款参考": videos with many likes. */
export const ReferenceDrawing = () => (
  <>
    <Ground />
    <g transform="rotate(-11 62 104)">
      <rect x="30" y="48" width="64" height="104" rx="10" fill="var(--draw-sky)" />
      <path d="M52 78l16 10-16 10z" fill="var(--sheet)" />
      <path d="M42 124h34M42 136h22" />
    </g>
    <g transform="rotate(11 178 104)">
      <rect x="146" y="48" width="64" height="104" rx="10" fill="var(--draw-leaf)" />
      <path d="M176 78l16 10-16 10z" fill="var(--sheet)" />
      <path d="M166 124h32M166 136h20" />
    </g>
    <rect x="78" y="22" width="84" height="136" rx="12" fill="var(--sheet)" />
    <rect x="87" y="31" width="66" height="76" rx="7" fill="var(--draw-peach)" />
    <path
      d="M121 42c1 13 17 18 17 36a18 18 0 0 1-36 0c0-7 3-12 7-16 1 4 2 6 5 7 0-11 1-20 7-27z"
      fill="var(--accent)"
    />
    <path d="M120 96c-10-2-9-13 0-20 9 7 10 18 0 20z" fill="var(--sheet)" />
    <path d="M90 121h60M90 132h42M107 145h24" />
    <path d="M95 150c-9-6-5-13 0-8 5-5 9 2 0 8z" fill="var(--ink)" />
  </>
)

/** For writing with a hook: a fishing hook lifts the first line of a page. */
export const HookDrawing = () => (
  <>
    <Ground />
    <rect x="62" y="74" width="120" height="86" rx="8" fill="var(--sheet)" />
    <path d="M78 114h86M78 129h72M78 144h44" />
    <g transform="rotate(-7 112 72)">
      <rect x="42" y="62" width="132" height="32" rx="16" fill="var(--accent)" />
      <path d="M60 78h46M114 78h20" stroke="var(--sheet)" strokeWidth="3" />
      <circle cx="156" cy="78" r="5" fill="var(--sheet)" />
    </g>
    <path d="M157 72V50M168 0v8" />
    <circle cx="168" cy="12" r="3.5" fill="var(--sheet)" />
    <path d="M168 16v22a12 12 0 0 1-24 0v-8l6 6" strokeWidth="3" />
    <path d="M36 62l-9-7M50 54l-4-11M30 80H19" />
  </>
)

/** For writing from an idea: a page, a pencil and a light bulb. */
export const IdeaDrawing = () => (
  <>
    <Ground />
    <g transform="rotate(-5 96 100)">
      <rect x="44" y="40" width="100" height="118" rx="8" fill="var(--sheet)" />
      <path d="M64 33v14M84 33v14M104 33v14M124 33v14M60 72h60M60 88h68M60 104h52M60 132c6-10 9 6 15-2s8 4 14 0h10" />
    </g>
    <g transform="rotate(-24 108 132)">
      <path d="M108 132l16-7h58v14h-58z" fill="var(--sheet)" />
      <path d="M124 125h58v14h-58z" fill="var(--draw-peach)" />
      <path d="M182 125h7c6 0 6 14 0 14h-7z" fill="var(--draw-clay)" />
      <path d="M108 132l6-2.5v5z" fill="var(--ink)" />
    </g>
    <path d="M171 73c0-8-11-12-11-25a21 21 0 0 1 42 0c0 13-11 17-11 25z" fill="var(--accent)" />
    <path d="M171 73h20v7c0 6-20 6-20 0z" fill="var(--sheet)" />
    <path d="M168 47c0-6 4-11 10-12" stroke="var(--sheet)" />
    <path d="M181 8v10M153 19l7 7M209 19l-7 7M212 48h10" />
  </>
)
