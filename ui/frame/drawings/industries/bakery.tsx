/*
 * Draws a bakery street scene as a fragment of SVG shapes, for a surrounding SVG element with room
 * for 1600 by 880 units. A shop front fills the middle, and a phone on a tripod stands before it
 * at the left. The same shop owner figure appears in both, behind the window and on the phone's
 * screen, each time cut to its frame by a clip path. Fills come from CSS variables, so the scene
 * follows the colours of the page.
 */
import { useId } from 'react'
import { ShopOwner } from '../people.tsx'

/**
 * The ground begins at y 736, and the shop is drawn on that same line before its group is scaled
 * by .82 and moved down by 132: 736 × .82 + 132 is about 735.5, so it still stands on the ground.
 * Change the scale and the offset together, or the shop floats or sinks. The awning is divided by
 * nine: 918 units at the top give stripes of 102, and about 1010 at the bottom give scallops of
 * 112.2. Every second stripe, five in all, has the accent colour.
 */
export default function Bakery() {
  // Clip paths are found by ids that count for the whole HTML document, so fixed names would clash
  // if the scene were shown twice. The window uses this id as it is and the phone's screen adds a
  // "b", which keeps the two apart. Each clip sits on a group around the scaled figure, so its
  // rectangle is measured in the units of the window or phone and not in those of the figure.
  const id = useId()
  // Later shapes cover earlier ones, so the order matters: ground and trees, then the shop, then
  // the phone, which overlaps the shop's left edge. The awning follows the window because its
  // scallops hang over the window's top. Its outline is drawn a second time after the stripes,
  // which have no stroke and would hide half of the line. That second path sets no fill and takes
  // it from the surrounding element, which must be "none" there, as SVG's default black would
  // cover the stripes.
  return (
    <>
      <rect width="1600" height="880" fill="var(--draw-sand)" stroke="none" />
      <rect y="736" width="1600" height="144" fill="var(--draw-peach)" stroke="none" />
      <path d="M0 736h1600" />
      <path
        d="M340 350c-84 0-142-54-142-130S262 84 340 84s146 60 146 140-58 126-146 126zM1010 330c-80 0-130-52-130-124S936 74 1016 74s134 60 134 136-56 120-140 120z"
        fill="var(--draw-leaf)"
      />
      <path d="M340 340V160M340 226l-40-38M340 208l46-46M1016 340V150M1016 220l-40-38M1016 202l46-46" />
      <g transform="translate(96 132) scale(.82)">
        <path d="M150 736V150h1010v586z" fill="var(--sheet)" />
        <rect x="196" y="176" width="918" height="84" rx="8" fill="var(--ink)" />
        <text
          x="655"
          y="234"
          textAnchor="middle"
          fontSize="46"
          letterSpacing="18"
          fontWeight="600"
          fill="var(--sheet)"
          stroke="none"
          font-family="var(--face)"
        >
          小满面包房
        </text>
        <rect x="212" y="372" width="560" height="264" fill="var(--draw-sky)" />
        <path d="M212 452h250M212 540h250M462 372v264" />
        <path d="M240 452v-14c-8-4-6-18 8-18h54c14 0 16 14 8 18v14z" fill="var(--draw-clay)" />
        <path d="M256 428l6 10M272 428l6 10M288 428l6 10" />
        <path d="M336 452c0-16 12-24 28-24s28 8 28 24z" fill="var(--draw-clay)" />
        <path d="M352 435l6 8M364 433l4 8" />
        <path d="M398 452c0-16 12-24 28-24s28 8 28 24z" fill="var(--draw-clay)" />
        <path d="M414 435l6 8M426 433l4 8" />
        <path d="M236 540c0-16 12-24 28-24s28 8 28 24z" fill="var(--draw-clay)" />
        <path d="M252 523l6 8M264 521l4 8" />
        <path d="M298 540c0-16 12-24 28-24s28 8 28 24z" fill="var(--draw-clay)" />
        <path d="M314 523l6 8M326 521l4 8" />
        <path d="M372 540v-14c-8-4-6-18 8-18h54c14 0 16 14 8 18v14z" fill="var(--draw-clay)" />
        <path d="M388 516l6 10M404 516l6 10M420 516l6 10" />
        <path d="M244 602h32l-4 34h-24z" fill="var(--sheet)" />
        <path d="M241 596h38v6H241z" fill="var(--draw-peach)" />
        <path d="M296 602h32l-4 34h-24z" fill="var(--sheet)" />
        <path d="M293 596h38v6H293z" fill="var(--draw-peach)" />
        <path d="M352 636v-14c-8-4-6-18 8-18h54c14 0 16 14 8 18v14z" fill="var(--draw-clay)" />
        <path d="M368 612l6 10M384 612l6 10M400 612l6 10" />
        <clipPath id={id}>
          <rect x="462" y="372" width="310" height="264" />
        </clipPath>
        <g clipPath={`url(#${id})`}>
          <path
            d="M500 372v26M500 398c-14 0-22 10-22 24h44c0-14-8-24-22-24zM740 372v26M740 398c-14 0-22 10-22 24h44c0-14-8-24-22-24z"
            fill="var(--draw-peach)"
          />
          <g transform="translate(498 376) scale(1.22)">
            <ShopOwner />
          </g>
        </g>
        <path d="M196 636h592v22H196z" fill="var(--draw-clay)" />
        <path d="M212 658v78M772 658v78M212 372h560v264" />
        <path d="M852 736V372h208v364z" fill="var(--draw-clay)" />
        <path d="M880 400h152v212H880z" fill="var(--draw-sky)" />
        <path d="M880 640h152v66H880zM1036 566v34" />
        <rect x="916" y="452" width="80" height="44" rx="6" fill="var(--sheet)" />
        <path d="M936 452l20-26 20 26" />
        <text
          x="956"
          y="482"
          textAnchor="middle"
          fontSize="20"
          fontWeight="600"
          fill="var(--ink)"
          stroke="none"
          font-family="var(--face)"
        >
          营业中
        </text>
        <g>
          <path
            d="M196 276h918l46 84c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0z"
            fill="var(--sheet)"
          />
          <path d="M196 276H298L262.2 360c0 34-112 34-112.2 0z" fill="var(--accent)" stroke="none" />
          <path d="M400 276H502L486.7 360c0 34-112 34-112.2 0z" fill="var(--accent)" stroke="none" />
          <path d="M604 276H706L711.1 360c0 34-112 34-112.2 0z" fill="var(--accent)" stroke="none" />
          <path d="M808 276H910L935.5 360c0 34-112 34-112.2 0z" fill="var(--accent)" stroke="none" />
          <path d="M1012 276H1114L1160.0 360c0 34-112 34-112.2 0z" fill="var(--accent)" stroke="none" />
          <path d="M196 276h918l46 84c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0c0 34-112.2 34-112.2 0z" />
          <path d="M298 276L262.2 360" />
          <path d="M400 276L374.4 360" />
          <path d="M502 276L486.7 360" />
          <path d="M604 276L598.9 360" />
          <path d="M706 276L711.1 360" />
          <path d="M808 276L823.3 360" />
          <path d="M910 276L935.5 360" />
          <path d="M1012 276L1047.8 360" />
        </g>
        <g transform="translate(810 736) scale(0.8)">
          <path
            d="M0-44c-34-6-44-34-42-62 26 4 42 24 42 62zM0-44c34-10 42-40 38-70-26 8-38 30-38 70zM0-40c-6-40-2-74 8-96 14 26 12 66-8 96z"
            fill="var(--draw-leaf)"
          />
          <path d="M-28-46h56l-8 46h-40z" fill="var(--sheet)" />
        </g>
      </g>
      <g transform="translate(158 10) scale(1)">
        <path d="M0 700l-40 92M0 700l40 92M0 690v102" />
        <path d="M-8 640h16v60H-8z" fill="var(--sheet)" />
        <clipPath id={`${id}b`}>
          <rect x="-78" y="420" width="156" height="232" rx="18" />
        </clipPath>
        <rect x="-86" y="412" width="172" height="248" rx="24" fill="var(--ink)" />
        <rect x="-78" y="420" width="156" height="232" rx="18" fill="var(--draw-peach)" />
        <g clipPath={`url(#${id}b)`}>
          <g transform="translate(-96 424) scale(.960)">
            <ShopOwner />
          </g>
        </g>
        <rect x="-62" y="610" width="124" height="28" rx="6" fill="var(--ink)" />
        <path d="M-48 624h56M20 624h28" stroke="var(--sheet)" />
        <circle cx="-56" cy="442" r="6" fill="var(--accent)" stroke="none" />
      </g>
    </>
  )
}
