import { html } from '../view/index.ts'

/** The illustrations in large, empty picture slots. */
export const drawings = {
  /** A reference poster behind a new one. */
  poster: html`<svg class="drawing" viewBox="30 6 180 140" aria-hidden="true">
    <ellipse cx="120" cy="94" rx="90" ry="44" fill="var(--draw-sand)" stroke="none"/>
    <rect x="52" y="30" width="78" height="102" rx="6" fill="var(--sheet)" transform="rotate(-8 91 81)" stroke-dasharray="5 6"/>
    <g transform="rotate(4 140 76)">
      <rect x="98" y="16" width="86" height="118" rx="6" fill="var(--sheet)"/>
      <path d="M98 82V22c0-4 2-6 6-6h74c4 0 6 2 6 6v60z" fill="var(--draw-peach)"/>
      <circle cx="141" cy="50" r="18" fill="var(--accent)"/>
      <path d="M98 82c14-18 28-18 43-4 14-12 30-12 43 0M112 98h58M112 110h58M112 122h28"/>
    </g>
  </svg>`,
  /** A product in the frame of a viewfinder. */
  product: html`<svg class="drawing" viewBox="30 6 180 140" aria-hidden="true">
    <ellipse cx="120" cy="102" rx="90" ry="36" fill="var(--draw-sand)" stroke="none"/>
    <path d="M62 40V22c0-4 2-6 6-6h18M154 16h18c4 0 6 2 6 6v18M178 110v18c0 4-2 6-6 6h-18M86 134H68c-4 0-6-2-6-6v-18"/>
    <path d="M88 58h64l-7 56c-1 5-3 7-8 7h-34c-5 0-7-2-8-7z" fill="var(--sheet)"/>
    <path d="M91 78h58l-3 24H94z" fill="var(--draw-peach)"/>
    <circle cx="120" cy="90" r="7" fill="var(--sheet)"/>
    <rect x="83" y="46" width="74" height="12" rx="4" fill="var(--accent)"/>
    <path d="M126 46l5-20 12-4"/>
  </svg>`,
} as const
