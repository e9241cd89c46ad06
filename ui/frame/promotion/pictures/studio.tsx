/*
 * Draws a desk scene for a 640 by 400 frame: a window with two hosts and their script, and a phone
 * on either side. Studio works in the coordinates of the whole scene, while Phone gives its
 * children a local screen of 108 by 196 and clips them to it. Both take clip path ids from useId,
 * since such ids are looked up across the whole document. Later shapes lie over earlier ones.
 */
import { type ReactNode, useId } from 'react'
import { Mentor, ShopOwner } from '#ui/kit/drawings/people.tsx'

/** The live console on a desk: two hosts in its window, the script beside them, and viewers' phones. 640 by 400. */
export function Studio() {
  // One id serves two clip paths by adding "left" and "right"; the url references must be built
  // the same way.
  const id = useId()
  // The hosts' picture runs from x 152 to 348 and is split at 250 into halves of 98. Each host is
  // clipped to its half, so neither can spill into the other. Their translates, 131 and 229, are
  // 98 apart as well, which gives both the same place sideways. The outline and the dividing line
  // follow the hosts, to stay on top.
  return (
    <>
      <ellipse cx="320" cy="242" rx="300" ry="132" fill="var(--draw-sand)" stroke="none" />
      <path d="M286 290l-10 44h88l-10-44" fill="var(--sheet)" />
      <path d="M20 334h600" />
      <rect x="136" y="40" width="368" height="252" rx="14" fill="var(--sheet)" />
      <path d="M136 70V54c0-9 5-14 14-14h340c9 0 14 5 14 14v16z" fill="var(--ink)" />
      <circle cx="154" cy="55" r="4" fill="var(--accent)" stroke="none" />
      <path d="M168 55h44" stroke="var(--sheet)" />

      <clipPath id={`${id}left`}>
        <path d="M152 84h98v130h-98z" />
      </clipPath>
      <clipPath id={`${id}right`}>
        <path d="M250 84h98v130h-98z" />
      </clipPath>
      <path d="M152 84h98v130h-98z" fill="var(--draw-sky)" />
      <path d="M250 84h98v130h-98z" fill="var(--draw-peach)" />
      <g clipPath={`url(#${id}left)`}>
        <g transform="translate(131 88) scale(.7)">
          <ShopOwner />
        </g>
      </g>
      <g clipPath={`url(#${id}right)`}>
        <g transform="translate(229 96) scale(.7)">
          <Mentor />
        </g>
      </g>
      <path d="M152 84h196v130H152zM250 84v130" />
      <path d="M166 236v14M174 230v26M182 234v18M190 228v30M198 236v14M206 231v24M214 235v16M222 229v28M230 236v14M238 232v22M246 237v12M254 230v26M262 235v16M270 238v10M278 232v22M286 236v14M294 230v26M302 236v14M310 234v18M318 238v10M326 233v20M334 237v12" />

      <path d="M366 90h112M366 104h92M366 118h104" />
      <path d="M366 132h72" stroke="var(--accent)" strokeWidth="6" opacity=".35" />
      <path d="M366 132h72M366 146h104" />
      <path
        d="M376 164h70c6 0 10 4 10 10v8c0 6-4 10-10 10h-58l-12 8v-8c-6 0-10-4-10-10v-8c0-6 4-10 10-10z"
        fill="var(--draw-sky)"
      />
      <path d="M380 178h56" />
      <path
        d="M404 208h64c6 0 10 4 10 10v8c0 6-4 10-10 10v8l-12-8h-52c-6 0-10-4-10-10v-8c0-6 4-10 10-10z"
        fill="var(--draw-peach)"
      />
      <path d="M406 222h50" />
      <rect x="366" y="256" width="112" height="22" rx="11" fill="var(--accent)" />
      <path d="M409 267h26" />

      <Phone x={36} y={124}>
        <path d="M0 0h108v196H0z" fill="var(--draw-leaf)" stroke="none" />
        <g transform="translate(-31 46) scale(.85)">
          <ShopOwner />
        </g>
      </Phone>
      <Phone x={496} y={124}>
        <path d="M0 0h108v196H0z" fill="var(--draw-sky)" stroke="none" />
        <path d="M24 92h60l-8 62H32z" fill="var(--sheet)" />
        <path d="M28 112h52l-3 22H31z" fill="var(--draw-peach)" />
        <path d="M18 80h72v12H18z" fill="var(--accent)" />
        <path d="M42 66c-5-7 5-11 0-18M60 66c-5-7 5-11 0-18" />
        <path d="M0 154h108v42H0z" fill="var(--draw-clay)" />
      </Phone>
    </>
  )
}

/**
 * Children draw from 0,0 whatever x and y are. The body is 6 units larger on each side, hence 120
 * by 208: at x 36 it covers 30 to 150 and lies over the window's edge at 136. The bar near the
 * bottom is painted after the children and hides them from y 168 to 186.
 */
function Phone({ x, y, children }: { x: number; y: number; children: ReactNode }) {
  // Each Phone makes its own id, so the two on the desk don't share a clip path.
  const id = useId()
  return (
    <g transform={`translate(${x} ${y})`}>
      <clipPath id={id}>
        <rect width="108" height="196" rx="12" />
      </clipPath>
      <rect x="-6" y="-6" width="120" height="208" rx="18" fill="var(--ink)" />
      <g clipPath={`url(#${id})`}>{children}</g>
      <rect x="10" y="168" width="88" height="18" rx="6" fill="var(--ink)" />
      <path d="M20 177h36M66 177h20" stroke="var(--sheet)" />
    </g>
  )
}
