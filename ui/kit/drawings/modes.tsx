/*
 * Draws small SVG scenes and renders one of them by name. Each scene component returns bare shapes
 * in a fragment, and `modeDrawings` pairs it with the view box its coordinates were made for.
 * `ModeDrawing` looks up that pair and spreads it into `Sketch`, which supplies the svg element.
 * SVG paints in source order, so the sand ellipse comes first as the ground and later shapes cover
 * earlier ones; reordering elements changes the picture.
 */
import { useId } from 'react'
import { Sketch } from './drawing.tsx'
import { ShopOwner } from './people.tsx'

/**
 * Reads from left to right: a written sheet, a sound wave, a framed figure. The figure's middle, x
 * = 100 in its own box, lands at 362 + 100 × .9 = 452, the centre of the frame (388 + 64). Its
 * lower edge lands at 42 + 240 × .9 = 258, below the frame's 226, so the clip path cuts it off.
 * Keep the clip rectangle and both frame rectangles equal when one of them moves.
 */
const Workbench = () => {
  // Ids are shared by the whole page. With a fixed one, a second copy of this drawing would have
  // its `url(#…)` resolve to the first copy's clip path.
  const id = useId()
  return (
    <>
      <ellipse cx="274" cy="132" rx="236" ry="94" fill="var(--draw-sand)" stroke="none" />
      <g transform="rotate(-4 92 130)">
        <path d="M34 58h92l20 20v120c0 4-2 6-6 6H34c-4 0-6-2-6-6V64c0-4 2-6 6-6z" fill="var(--sheet)" />
        <path d="M126 58v20h20M46 96h72M46 114h82M46 132h60M46 150h78M46 168h40" />
        <path d="M46 132h60" stroke="var(--accent)" strokeWidth="6" opacity=".35" />
      </g>
      <path d="M168 132h22M184 126l7 6-7 6" />
      <rect x="206" y="96" width="124" height="72" rx="36" fill="var(--sheet)" />
      <path d="M228 127v10M235 121v22M242 115v34M249 123v18M256 111v42M263 118v28M270 109v46M277 120v24M284 114v36M291 124v16M298 119v26M305 127v10" />
      <path d="M346 132h22M362 126l7 6-7 6" />
      <clipPath id={id}>
        <rect x="388" y="14" width="128" height="212" rx="16" />
      </clipPath>
      <rect x="388" y="14" width="128" height="212" rx="16" fill="var(--draw-sky)" />
      <g clipPath={`url(#${id})`}>
        <path d="M388 74h128M404 74V48h20v26M432 74V40h14v34M486 74V52h18v22" />
        <g transform="translate(362 42) scale(.9)">
          <ShopOwner />
        </g>
      </g>
      <rect x="388" y="14" width="128" height="212" rx="16" />
      <rect x="402" y="192" width="100" height="22" rx="6" fill="var(--ink)" />
      <path d="M414 203h42M466 203h24" stroke="var(--sheet)" />
    </>
  )
}

/**
 * The same framing as in `Workbench`, at a smaller scale: 94 + 100 × .67 = 161 is the centre of
 * the frame (122 + 39). The shoulders reach from about 114 to 208 and are clipped to 122–200. The
 * frame is drawn again at the end, because the figure covers the inner half of its first outline.
 */
const Avatar = () => {
  // An id of its own for each mounted copy, since this clip path has other measures than the one
  // in `Workbench`.
  const id = useId()
  return (
    <>
      <ellipse cx="120" cy="92" rx="98" ry="46" fill="var(--draw-sand)" stroke="none" />
      <rect x="34" y="64" width="72" height="40" rx="20" fill="var(--sheet)" />
      <path d="M49 80v8M56 75v18M63 78v12M70 72v24M77 77v14M84 74v20M91 80v8" />
      <clipPath id={id}>
        <rect x="122" y="12" width="78" height="124" rx="12" />
      </clipPath>
      <rect x="122" y="12" width="78" height="124" rx="12" fill="var(--draw-sky)" />
      <g clipPath={`url(#${id})`}>
        <g transform="translate(94 18) scale(.670)">
          <ShopOwner />
        </g>
      </g>
      <rect x="122" y="12" width="78" height="124" rx="12" />
    </>
  )
}

/**
 * A jar with a speech bubble. The lid is 4 units wider than the jar on both sides and ends at y =
 * 66, where the jar begins, so the two must move together.
 */
const Product = () => (
  <>
    <ellipse cx="118" cy="92" rx="96" ry="46" fill="var(--draw-sand)" stroke="none" />
    <path d="M62 66h60v56c0 8-4 12-12 12H74c-8 0-12-4-12-12z" fill="var(--sheet)" />
    <path d="M62 84h60v28H62z" fill="var(--draw-peach)" />
    <path d="M76 98h32" />
    <rect x="58" y="52" width="68" height="14" rx="4" fill="var(--accent)" />
    <path
      d="M150 26h50c8 0 12 4 12 12v24c0 8-4 12-12 12h-38l-16 12 2-14c-6-2-8-5-8-10V38c0-8 4-12 10-12z"
      fill="var(--sheet)"
    />
    <path d="M156 46v8M163 40v20M170 44v12M177 37v26M184 42v16M191 39v22M198 46v8" />
  </>
)

/**
 * The awning takes three layers: the plain shape, coloured stripes without a stroke, then the
 * scalloped outline with the dividing lines. The outline comes last, or the stripes would cover
 * half of its width. The walls end at 62 + 72 = 134, on the ground line.
 */
const Store = () => (
  <>
    <ellipse cx="120" cy="98" rx="100" ry="42" fill="var(--draw-sand)" stroke="none" />
    <path d="M56 62h128v72H56z" fill="var(--sheet)" />
    <path d="M72 88h56v30H72z" fill="var(--draw-sky)" />
    <path d="M144 134V88h26v46M163 111v3M72 118h56M84 118c0-10 14-10 14 0M104 118c0-8 12-8 12 0" />
    <path d="M60 34h120l12 30H48z" fill="var(--sheet)" />
    <path d="M84 34l-7 30H48l12-30zM132 34l2 30h-28l2-30zM180 34l12 30h-29l-7-30z" fill="var(--accent)" stroke="none" />
    <path d="M60 34h120l12 30c0 12-28 12-29 0 0 12-28 12-29 0 0 12-28 12-28 0 0 12-29 12-29 0-1 12-29 12-29 0zM84 34l-7 30M108 34l-2 30M132 34l2 30M156 34l7 30" />
    <path d="M40 134h160" />
  </>
)

/**
 * A dashed frame with a play sign, an arrow, and a solid frame with a cup: the dashes set the
 * source apart from the result.
 */
const Replica = () => (
  <>
    <ellipse cx="124" cy="92" rx="98" ry="46" fill="var(--draw-sand)" stroke="none" />
    <rect x="38" y="32" width="60" height="98" rx="10" fill="var(--sheet)" strokeDasharray="5 6" />
    <path d="M62 70v22l18-11z" />
    <path d="M110 81h20M123 74l8 7-8 7" />
    <rect x="144" y="20" width="68" height="112" rx="10" fill="var(--sheet)" />
    <path d="M160 62h32v18c0 9-6 14-16 14s-16-5-16-14z" fill="var(--accent)" />
    <path d="M192 66h4c8 0 8 13-1 13h-3M170 52c-3-4 3-6 0-10M182 52c-3-4 3-6 0-10M158 108h40M158 118h24" />
  </>
)

/**
 * The dashed sheet turns around its own centre, (52 + 39, 30 + 51) = (91, 81). The front sheet is
 * a group, so that its contents tilt along with it.
 */
const Poster = () => (
  <>
    <ellipse cx="120" cy="94" rx="98" ry="44" fill="var(--draw-sand)" stroke="none" />
    <rect
      x="52"
      y="30"
      width="78"
      height="102"
      rx="6"
      fill="var(--sheet)"
      transform="rotate(-8 91 81)"
      strokeDasharray="5 6"
    />
    <g transform="rotate(4 140 76)">
      <rect x="98" y="16" width="86" height="118" rx="6" fill="var(--sheet)" />
      <path d="M98 82V22c0-4 2-6 6-6h74c4 0 6 2 6 6v60z" fill="var(--draw-peach)" />
      <circle cx="141" cy="50" r="18" fill="var(--accent)" />
      <path d="M98 82c14-18 28-18 43-4 14-12 30-12 43 0M112 98h58M112 110h58M112 122h28" />
    </g>
  </>
)

/**
 * The accent block stands out 4 units above and below the strip it lies on. The upright line at x
 * = 120 marks the block's middle, 84 + 36.
 */
const Footage = () => (
  <>
    <ellipse cx="120" cy="90" rx="102" ry="46" fill="var(--draw-sand)" stroke="none" />
    <rect x="62" y="16" width="116" height="74" rx="10" fill="var(--draw-sky)" />
    <path d="M62 74c18-20 32-20 46-6 20-20 44-20 70 0v12c0 7-3 10-10 10H72c-7 0-10-3-10-10z" fill="var(--sheet)" />
    <circle cx="90" cy="38" r="8" />
    <rect x="34" y="104" width="172" height="28" rx="6" fill="var(--sheet)" />
    <path d="M58 104v28M182 104v28" />
    <rect x="84" y="100" width="72" height="36" rx="6" fill="var(--accent)" />
    <path d="M94 112v12M146 112v12M120 92v50" />
  </>
)

/**
 * The pencil is drawn upright and then turned by 38 degrees, which brings its tip from (169, 130)
 * to about (148, 123). The last two lines of text are shorter and leave that place free.
 */
const Article = () => (
  <>
    <ellipse cx="120" cy="94" rx="102" ry="46" fill="var(--draw-sand)" stroke="none" />
    <rect x="66" y="10" width="92" height="126" rx="8" fill="var(--sheet)" />
    <path d="M80 26h50" strokeWidth="4" />
    <rect x="80" y="38" width="64" height="34" rx="4" fill="var(--draw-sky)" />
    <circle cx="94" cy="49" r="4" />
    <path d="M80 66c10-12 20-12 30-3 10-9 20-11 34-5" />
    <path d="M80 84h64M80 96h64M80 108h36M80 120h20" />
    <g transform="rotate(38 168 96)">
      <path d="M161 50h16v62l-8 18-8-18z" fill="var(--accent)" />
      <path d="M161 62h16M161 112h16" />
      <path d="M161 112h16l-8 18z" fill="var(--sheet)" />
    </g>
  </>
)

/** The ways to make something, as the workbench shows them; `workbench` is the wide one of the first. */
const modeDrawings = {
  workbench: { box: '0 0 560 240', Lines: Workbench },
  avatar: { box: '0 0 240 150', Lines: Avatar },
  product: { box: '0 0 240 150', Lines: Product },
  store: { box: '0 0 240 150', Lines: Store },
  replica: { box: '0 0 240 150', Lines: Replica },
  poster: { box: '0 0 240 150', Lines: Poster },
  footage: { box: '0 0 240 150', Lines: Footage },
  article: { box: '0 0 240 150', Lines: Article },
}

/**
 * Follows the keys of `modeDrawings`, so a new entry there is a valid name at once.
 */
export type ModeDrawingName = keyof typeof modeDrawings
/**
 * `Object.keys` is typed as `string[]`, hence the cast. The order is that of the entries above,
 * with `workbench` first.
 */
export const modeDrawingNames = Object.keys(modeDrawings) as ModeDrawingName[]

/** A drawing for the entrance to a kind of work. */
export const ModeDrawing = ({ name, className }: { name: ModeDrawingName; className?: string }) => (
  <Sketch {...modeDrawings[name]} className={className} />
)
