/*
 * Draws three scenes as loose SVG shapes, meant to sit inside an svg whose viewBox is "0 0 240
 * 150". Later shapes cover earlier ones, so the order of the elements is the depth of the picture.
 * Colours come from CSS variables, and shapes that name no fill or stroke inherit them from around
 * the drawing.
 */
import { useId } from 'react'
import { ShopOwner } from '#ui/kit/drawings/people.tsx'

/** Drawings of the live-streaming program's features, 240 by 150. */

export const Speaks = () => {
  // Clip paths are found by id across the whole document; a fresh id keeps two copies of this
  // drawing apart.
  const id = useId()
  // The phone's rect appears three times with the same numbers: as the clip, as the backdrop, and
  // last as an edge over the clipped figure. Change one and the others must follow. The figure is
  // scaled before it is moved, so its point 100,100 lands at 128,86, on the middle line of the
  // phone.
  return (
    <>
      <ellipse cx="120" cy="96" rx="104" ry="44" fill="var(--draw-sand)" stroke="none" />
      <path d="M22 34h50l12 12v80H22z" fill="var(--sheet)" />
      <path d="M72 34v12h12M32 60h40M32 72h34M32 84h40M32 96h22" />
      <clipPath id={id}>
        <rect x="92" y="12" width="72" height="122" rx="12" />
      </clipPath>
      <rect x="92" y="12" width="72" height="122" rx="12" fill="var(--draw-sky)" />
      <g clipPath={`url(#${id})`}>
        <g transform="translate(64 22) scale(.64)">
          <ShopOwner />
        </g>
      </g>
      <rect x="92" y="12" width="72" height="122" rx="12" />
      <path
        d="M182 30h34c6 0 10 4 10 10v10c0 6-4 10-10 10h-24l-14 9 4-10c-6-1-10-4-10-9V40c0-6 4-10 10-10z"
        fill="var(--sheet)"
      />
      <path d="M184 45h28" />
      <path
        d="M182 82h34c6 0 10 4 10 10v10c0 6-4 10-10 10h-24l-14 9 4-10c-6-1-10-4-10-9V92c0-6 4-10 10-10z"
        fill="var(--draw-peach)"
      />
      <path d="M184 97h20" />
    </>
  )
}

/**
 * Each card turns about its own centre: the left one starts at 54,16 and measures 62 by 62, which
 * gives 85,47. The bars on the right card repeat its rotation exactly, or they would slip off it.
 */
export const Reuses = () => (
  <>
    <ellipse cx="120" cy="98" rx="104" ry="42" fill="var(--draw-sand)" stroke="none" />
    <rect x="54" y="16" width="62" height="62" rx="8" fill="var(--draw-sky)" transform="rotate(-7 85 47)" />
    <path d="M73 60c2-14 26-17 30-4" transform="rotate(-2 85 47)" />
    <circle cx="84" cy="38" r="10" fill="var(--draw-peach)" />
    <rect x="122" y="14" width="66" height="62" rx="8" fill="var(--sheet)" transform="rotate(6 155 45)" />
    <path d="M134 40v10M142 33v24M150 37v16M158 30v30M166 38v14M174 42v8" transform="rotate(6 155 45)" />
    <path d="M40 66h46l10 12h104v52c0 4-2 6-6 6H46c-4 0-6-2-6-6z" fill="var(--draw-peach)" />
    <circle cx="120" cy="107" r="20" fill="var(--accent)" />
    <path d="M110 103a12 12 0 0 1 20-1M131 95v8h-8M130 111a12 12 0 0 1-20 1M109 119v-8h8" />
  </>
)

/**
 * The awning's lower edge is five curves of 24 units each, drawn from right to left: from 180 back
 * to 60.
 */
export const Reaches = () => (
  <>
    <ellipse cx="120" cy="100" rx="104" ry="40" fill="var(--draw-sand)" stroke="none" />
    <path d="M66 58h108v76H66z" fill="var(--sheet)" />
    <path d="M80 84h44v30H80z" fill="var(--draw-sky)" />
    <path d="M138 134V84h24v50M80 114h44M90 114c0-10 12-10 12 0M106 114c0-8 10-8 10 0" />
    <path
      d="M70 32h100l10 28c0 10-24 10-24 0 0 10-24 10-24 0 0 10-24 10-24 0 0 10-24 10-24 0 0 10-24 10-24 0z"
      fill="var(--accent)"
    />
    <path d="M30 134h180" />
    <circle cx="36" cy="36" r="18" fill="var(--sheet)" />
    <path d="M36 26v11l7 5" />
    <path
      d="M190 22h26c6 0 10 4 10 10v10c0 6-4 10-10 10h-8l-10 10V52h-8c-6 0-10-4-10-10V32c0-6 4-10 10-10z"
      fill="var(--draw-peach)"
    />
    <path d="M194 37l6 6 12-12" />
    <path d="M20 134c0-14 6-22 14-22s14 8 14 22zM192 134c0-14 6-22 14-22s14 8 14 22z" fill="var(--draw-leaf)" />
    <circle cx="34" cy="102" r="9" fill="var(--draw-peach)" />
    <circle cx="206" cy="102" r="9" fill="var(--draw-peach)" />
  </>
)
