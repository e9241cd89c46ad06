/*
 * Draws a photo studio where a photographer takes pictures of a bride before a paper backdrop. The
 * backdrop and the lamp come first, then the bride, then the photographer. What the two hold is
 * drawn in their own groups after the figure, so it covers the hands and moves along. The phone
 * shows the bride's look, without the veil and skirt, which belong to the scene.
 */
import { Figure, type Look, Person } from '../../people.tsx'
import { At, Frame, Phone, Plant, Room, Words } from '../place.tsx'

/**
 * The two strokes are the camera strap. They end at y 180, below the camera's top at 168, so the
 * camera hides their ends in the scene.
 */
const photographer: Look = {
  hair: 'short',
  top: 'var(--draw-clay)',
  wears: <path d="M78 136l14 44M122 136l-14 44" strokeWidth="4" />,
}
/**
 * The hair wreath is part of the look, so it appears both in the studio and on the phone.
 */
const bride: Look = {
  hair: 'bun',
  top: 'var(--sheet)',
  hat: (
    <>
      <path d="M74 56c8-14 44-14 52 0" strokeWidth="4" stroke="var(--accent)" />
      <circle cx="84" cy="46" r="6" fill="var(--draw-peach)" />
      <circle cx="100" cy="42" r="7" fill="var(--accent)" />
      <circle cx="116" cy="46" r="6" fill="var(--draw-peach)" />
    </>
  ),
}

/**
 * Placed so that its middle, 56 + 44 and 168 + 28, falls on 100, 196, the point where the bouquet
 * is centred too. Both belong to figures with their two arms in front.
 */
const Camera = () => (
  <At x={56} y={168}>
    <path d="M28 0l8-12h18l8 12z" fill="var(--ink)" />
    <rect width="88" height="56" rx="8" fill="var(--ink)" />
    <circle cx="44" cy="28" r="22" fill="var(--sheet)" />
    <circle cx="44" cy="28" r="12" fill="var(--draw-sky)" />
    <circle cx="76" cy="12" r="4" fill="var(--accent)" stroke="none" />
  </At>
)
/** A studio light behind white cloth, on its stand. */
const Softbox = () => (
  <At x={1056} y={190}>
    <path d="M0 130v416M0 470l-46 76M0 470l46 76" />
    <path d="M-96 6l20-56 176 40-20 132-176 14z" fill="var(--ink)" />
    <path d="M-96 6l20-56 40 118-60 68z" fill="var(--sheet)" />
  </At>
)
/**
 * The wrapping is painted first, so the blossoms cover its upper edge.
 */
const Flowers = () => (
  <At x={100} y={196}>
    <path d="M-10 14l-8 44h36l-8-44z" fill="var(--draw-leaf)" />
    <circle cx="-18" cy="4" r="14" fill="var(--accent)" />
    <circle cx="18" cy="4" r="14" fill="var(--accent)" />
    <circle cy="-8" r="15" fill="var(--draw-peach)" />
    <circle cy="12" r="13" fill="var(--draw-peach)" />
  </At>
)

/**
 * The veil must stay before the bride's figure to fall behind her. The softbox stands on the floor
 * because its feet end at 190 + 470 + 76 = 736.
 */
export default () => (
  <>
    <Room wall="var(--draw-sand)" floor="var(--draw-clay)" />
    <Words x={430} y={146} size={40} spacing={12}>
      拾光摄影
    </Words>
    <Frame x={316} y={186} width={104} height={130}>
      <path d="M52 92c-40-26-26-54-6-46 4 2 6 6 6 10 0-4 2-8 6-10 20-8 34 20-6 46z" fill="var(--accent)" />
    </Frame>
    <Frame x={444} y={186} width={104} height={130} fill="var(--draw-sky)">
      <path d="M0 100l34-40 26 28 16-16 28 28v30H0z" fill="var(--draw-leaf)" />
      <circle cx="76" cy="34" r="12" fill="var(--sheet)" />
    </Frame>
    <path d="M604 736V110M976 736V110" strokeWidth="4" />
    <path d="M630 140h320v470c0 80 20 130 80 190H550c60-60 80-110 80-190z" fill="var(--draw-peach)" />
    <path d="M590 116h400v28H590z" fill="var(--sheet)" />
    <Softbox />
    <At x={690} y={300} scale={1.08}>
      <path
        d="M100 30c-50 4-62 60-66 120-4 70-14 150-30 230h192c-16-80-26-160-30-230-4-60-16-116-66-120z"
        fill="var(--sheet)"
      />
      <Figure
        {...bride}
        left="front"
        right="front"
        legs="var(--sheet)"
        below={
          <>
            <path d="M60 240h80c10 60 34 130 56 180H4c22-50 46-120 56-180z" fill="var(--sheet)" />
            <path d="M76 262c-6 60-20 110-36 158M124 262c6 60 20 110 36 158M100 262v158" />
          </>
        }
      />
      <Flowers />
    </At>
    <At x={370} y={290} scale={1.08}>
      <Figure {...photographer} left="front" right="front" legs="var(--ink)" shoes="var(--sheet)" />
      <Camera />
    </At>
    <Plant x={1150} y={736} scale={1.3} />
    <Phone wall="var(--draw-peach)">
      <Person {...bride} />
    </Phone>
  </>
)
