/*
 * Draws eight kinds of live streams as loose SVG shapes for a 180 by 320 frame and exports them,
 * with their titles, as one list. The scenes are put together from small props drawn around their
 * own origin and from figures placed by the transform of a group. Paint order is depth: where a
 * host stands behind the table, the table comes later and hides the lower part, and the goods on
 * it come later still. A new scene shows up once it is added to the list.
 */
import { type ReactNode, useId } from 'react'
import { Mentor, ShopOwner } from '#ui/kit/drawings/people.tsx'

/** The kinds of live streams, each on the phone of a viewer, 180 by 320. */

const Table = () => (
  <>
    <path d="M0 276h180v44H0z" fill="var(--draw-clay)" stroke="none" />
    <path d="M0 276h180" />
  </>
)

/**
 * Stands on its origin: the base is at y 0 and the lid ends at -38. A translate therefore names
 * the spot under its middle, and a scale makes it grow upwards from there.
 */
const Cup = () => (
  <>
    <path d="M-13-32h26l-4 32H-9z" fill="var(--sheet)" />
    <path d="M-11-20h22l-1 10H-10z" fill="var(--draw-peach)" />
    <path d="M-16-38h32v6h-32z" fill="var(--accent)" />
  </>
)

/**
 * Rests on its origin too, 44 wide and 22 high.
 */
const Bread = () => (
  <>
    <path d="M-22 0c0-16 8-22 22-22S22-16 22 0z" fill="var(--draw-peach)" />
    <path d="M-10-15l4 8M0-17l4 9M10-15l4 8" />
  </>
)

/**
 * Table has to follow the host to cover the figure below y 276. Cup and bread are set at y 290, 14
 * units below the table's back edge, so they seem to stand on it.
 */
const SingleHost = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-sky)" stroke="none" />
    <path d="M0 92h180M24 92V62h34v30M72 92V48h22v44M122 92V58h36v34" />
    <g transform="translate(-10 68)">
      <ShopOwner />
    </g>
    <Table />
    <g transform="translate(34 290)">
      <Cup />
    </g>
    <g transform="translate(142 290)">
      <Bread />
    </g>
  </>
)

/**
 * The second background covers the right half of the first, and the line at x 90 is drawn after
 * the hosts so that the split stays visible. The hosts aren't clipped to their halves: where they
 * overlap, the one painted later is in front.
 */
const TwoHosts = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-sand)" stroke="none" />
    <path d="M90 0h90v320H90z" fill="var(--draw-peach)" stroke="none" />
    <g transform="translate(-28 128) scale(.74)">
      <ShopOwner />
    </g>
    <g transform="translate(60 152) scale(.74)">
      <Mentor />
    </g>
    <path d="M90 0v276" />
    <path
      d="M26 74h40c6 0 10 4 10 10v14c0 6-4 10-10 10H52l-10 12v-12H26c-6 0-10-4-10-10V84c0-6 4-10 10-10z"
      fill="var(--sheet)"
    />
    <path d="M28 86h36M28 96h20" />
    <path
      d="M114 96h40c6 0 10 4 10 10v14c0 6-4 10-10 10h-16l-10 12v-12h-14c-6 0-10-4-10-10v-14c0-6 4-10 10-10z"
      fill="var(--sheet)"
    />
    <path d="M116 108h36M116 118h24" />
    <Table />
    <g transform="translate(90 292)">
      <Bread />
    </g>
  </>
)

const CameraDriven = () => {
  // Keeps the clip path of this drawing apart from others in the same document.
  const id = useId()
  // The inset is a square of 66 at 102,44, used as clip, backdrop and closing edge, so the three
  // rects must keep the same numbers. Its middle is x 135, which the circles above it and the
  // small dashed ring share: the ring runs from 122 to 148.
  return (
    <>
      <path d="M0 0h180v320H0z" fill="var(--draw-leaf)" stroke="none" />
      <g transform="translate(-62 84) scale(1.4)">
        <ShopOwner />
      </g>
      <path d="M52 221c0-15 52-15 52 0s-52 15-52 0z" stroke="var(--accent)" strokeDasharray="3 4" />
      <clipPath id={id}>
        <rect x="102" y="44" width="66" height="66" rx="10" />
      </clipPath>
      <rect x="102" y="44" width="66" height="66" rx="10" fill="var(--sheet)" />
      <g clipPath={`url(#${id})`}>
        <g transform="translate(69 28) scale(.66)">
          <Mentor />
        </g>
      </g>
      <rect x="102" y="44" width="66" height="66" rx="10" />
      <circle cx="135" cy="34" r="10" fill="var(--ink)" />
      <circle cx="135" cy="34" r="3" fill="var(--accent)" stroke="none" />
      <path d="M122 95c0-8 26-8 26 0s-26 8-26 0z" stroke="var(--accent)" strokeDasharray="3 4" />
    </>
  )
}

/**
 * The dots along the dark strip are lines of length .01 with a stroke of 4, so their look depends
 * on the line cap, which is inherited as none is set here. The first and last panels run past 0
 * and 180, which makes the strip seem to go on beyond the frame.
 */
const Rebroadcast = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-peach)" stroke="none" />
    <path d="M90 62V84M74 56a22 22 0 0 1 32 0M64 46a36 36 0 0 1 52 0" />
    <rect x="18" y="84" width="144" height="104" rx="10" fill="var(--draw-sky)" />
    <path d="M18 166c30-24 46-20 66-4 24-20 46-18 78 2v14c0 7-3 10-10 10H28c-7 0-10-3-10-10z" fill="var(--sheet)" />
    <circle cx="90" cy="130" r="22" fill="var(--accent)" />
    <path d="M84 119v22l17-11z" fill="var(--sheet)" />
    <path d="M74 188l-8 22h48l-8-22" fill="var(--sheet)" />
    <path d="M0 230h180v54H0z" fill="var(--ink)" />
    <path
      d="M8 238h.010M24 238h.010M40 238h.010M56 238h.010M72 238h.010M88 238h.010M104 238h.010M120 238h.010M136 238h.010M152 238h.010M168 238h.010M8 276h.010M24 276h.010M40 276h.010M56 276h.010M72 276h.010M88 276h.010M104 276h.010M120 276h.010M136 276h.010M152 276h.010M168 276h.010"
      stroke="var(--sheet)"
      strokeWidth="4"
    />
    <path d="M-14 246h44v22h-44zM38 246h48v22H38zM94 246h48v22H94zM150 246h48v22h-48z" fill="var(--draw-sand)" />
  </>
)

/** A hand that comes up from below, its palm towards the middle. */
const Hand = () => (
  <>
    <path d="M-16 130V38c0-8 6-14 14-14h8c8 0 14 6 14 14v92z" fill="var(--sheet)" />
    <path
      d="M-12 40c-6-10-8-22-4-32 2-5 8-4 8 1v9l4-24c1-5 8-5 8 0l1 20 3-18c1-5 8-4 7 1l-2 20 4-10c2-4 8-2 7 2-3 14-6 24-12 31z"
      fill="var(--draw-peach)"
    />
  </>
)

/**
 * The right hand is the left one mirrored. Transforms apply from right to left, so it is turned by
 * 14 degrees, flipped, then moved; with another order it would lean the wrong way. The hands are
 * at 36 and 144, each 54 from the middle.
 */
const HandsAndFace = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-sky)" stroke="none" />
    <g transform="translate(-10 30)">
      <ShopOwner />
    </g>
    <Table />
    <g transform="translate(90 288) scale(2)">
      <Bread />
    </g>
    <g transform="translate(36 214) rotate(14)">
      <Hand />
    </g>
    <g transform="translate(144 214) scale(-1 1) rotate(14)">
      <Hand />
    </g>
  </>
)

/**
 * The cup is painted before the hand so that the fingers lie over it, and the sleeve comes last to
 * cover the arm. At scale 1.5 the cup reaches from y 258 up to 201, as 38 times 1.5 is 57.
 */
const HoldingHost = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-sand)" stroke="none" />
    <circle cx="90" cy="150" r="76" fill="var(--draw-peach)" stroke="none" />
    <g transform="translate(-26 80)">
      <ShopOwner />
    </g>
    <g transform="translate(147 258) scale(1.5)">
      <Cup />
    </g>
    <g transform="translate(-10 0)">
      <path
        d="M128 330l4-86c1-14 6-22 14-24l18-5c5-1 7 5 3 8l-9 5 12-2c5-1 7 6 2 8l-9 3 8-1c5 0 6 6 1 8l-12 4v82z"
        fill="var(--draw-peach)"
      />
      <path d="M122 330l8-62h36l2 62z" fill="var(--sheet)" />
    </g>
  </>
)

/**
 * Three blocks joined by dashed lines that fill the gaps exactly: the first ends at 166 and the
 * bar starts at 188, the bar ends at 232 and the last box starts at 252. Moving a block means
 * redrawing the lines next to it. The last box ends at 342, beyond the frame's 320, so its lower
 * edge is cut off.
 */
const LipSync = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-sky)" stroke="none" />
    <rect x="22" y="48" width="136" height="118" rx="12" fill="var(--draw-peach)" />
    <path
      d="M44 108c14-18 28-26 38-16 4 3 12 3 16 0 10-10 24-2 38 16-14 22-30 32-46 32s-32-10-46-32z"
      fill="var(--accent)"
    />
    <path d="M44 108c24 4 30-2 46 0 16-2 22 4 46 0-16 10-30 14-46 14s-30-4-46-14z" fill="var(--sheet)" />
    <path d="M90 166v22" strokeDasharray="3 5" />
    <rect x="14" y="188" width="152" height="44" rx="22" fill="var(--sheet)" />
    <path d="M34 206v8M43 200v20M52 204v12M61 194v32M70 202v16M79 198v24M88 192v36M97 200v20M106 204v12M115 196v28M124 202v16M133 205v10M142 201v18" />
    <path d="M90 232v20" strokeDasharray="3 5" />
    <rect x="30" y="252" width="120" height="90" rx="12" fill="var(--sheet)" />
    <path d="M82 274v24l20-12z" />
  </>
)

/**
 * The pole starts at 184 and is 92 long, so it meets the table's edge at 276, where the foot rests
 * as well.
 */
const SoundOnly = () => (
  <>
    <path d="M0 0h180v320H0z" fill="var(--draw-leaf)" stroke="none" />
    <circle cx="90" cy="138" r="72" fill="var(--draw-sand)" stroke="none" />
    <path d="M22 128v20M34 112v52M146 112v52M158 128v20" />
    <path d="M56 130v18c0 22 14 36 34 36s34-14 34-36v-18M90 184v92" />
    <rect x="68" y="72" width="44" height="92" rx="22" fill="var(--sheet)" />
    <path d="M68 108V94c0-13 9-22 22-22s22 9 22 22v14z" fill="var(--accent)" />
    <path d="M68 108h44M80 124h20M80 136h20" />
    <path d="M58 276c0-10 10-14 32-14s32 4 32 14z" fill="var(--sheet)" />
    <Table />
  </>
)

/**
 * The page uses title as the React key and in the label of the picture, so titles must differ.
 */
type Format = { title: string; Lines: () => ReactNode }

export const formats: readonly Format[] = [
  { title: '单数字人直播', Lines: SingleHost },
  { title: '双数字人同屏', Lines: TwoHosts },
  { title: '摄像头驱动口型', Lines: CameraDriven },
  { title: '转播 / 录播直播', Lines: Rebroadcast },
  { title: '人脸人手讲品', Lines: HandsAndFace },
  { title: '持品数字人', Lines: HoldingHost },
  { title: '对口型录播转播', Lines: LipSync },
  { title: '纯音频直播', Lines: SoundOnly },
]
