/*
 * Draws the pictures of the introduction as SVG, in one shared box of 480 by 300 units. Small
 * parts such as bubbles, round portraits, books and pages are drawn around their own origin and
 * then placed and scaled, and larger functions compose them into scenes. Later shapes cover
 * earlier ones, so the order inside a scene is its depth: ground first, then paths, then what
 * stands on them. The last component picks a scene by name and gives it the frame and the spoken
 * label.
 */
import type { ReactNode } from 'react'
import { At, Clip, Plant } from '#ui/kit/drawings/industries/place.tsx'
import { Figure, looks, Person, ShopOwner, Tamsi, Vensu } from '#ui/kit/drawings/people.tsx'
import { PlatformLines } from '../shared/platform-mark.tsx'

/** The introduction's pictures: ink lines, one sand-coloured ground, one thing in the accent. */

const Ground = ({ y = 176 }: { y?: number }) => (
  <ellipse cx="240" cy={y} rx="228" ry="104" fill="var(--draw-sand)" stroke="none" />
)

/** A dotted path with an arrowhead. */
const Way = ({ d, tip }: { d: string; tip?: string }) => (
  <>
    <path d={d} strokeDasharray="1 7" />
    {tip && <path d={tip} />}
  </>
)

/** A speech bubble with the mark of a platform, in a box of 92 by 52. */
const Talk = ({ platform, right }: { platform: string; right?: boolean }) => (
  <>
    <path
      transform={right ? 'matrix(-1 0 0 1 92 0)' : undefined}
      d="M12 0h68c8 0 12 4 12 12v18c0 8-4 12-12 12H30L16 52V42h-4C4 42 0 38 0 30V12C0 4 4 0 12 0z"
      fill="var(--sheet)"
    />
    <At x={10} y={10} scale={1.1}>
      <PlatformLines platform={platform} />
    </At>
    <path d="M42 16h38M42 27h22" />
  </>
)

/** A person in a round frame. */
const Round = ({ x, y, r, wall, children }: { x: number; y: number; r: number; wall: string; children: ReactNode }) => (
  <At x={x} y={y}>
    <circle r={r} fill={wall} />
    <Clip frame={<circle r={r} />}>
      <At x={-r * 1.75} y={-r * 1.3} scale={r * 0.0175}>
        {children}
      </At>
    </Clip>
    <circle r={r} />
  </At>
)

/** Books on a shelf; the origin is their foot, and they are 76 high. */
const Books = () => (
  <>
    <rect y="-76" width="18" height="76" rx="3" fill="var(--draw-peach)" />
    <rect x="18" y="-64" width="16" height="64" rx="3" fill="var(--sheet)" />
    <rect x="34" y="-72" width="20" height="72" rx="3" fill="var(--draw-leaf)" />
    <path d="M57-62l14-4 17 62-15 4z" fill="var(--draw-sky)" />
    <path d="M5-62h8M39-58h10M39-50h10" />
  </>
)

/**
 * A sheet 42 wide and 56 high with its upper right corner folded by 12; the origin is its upper
 * left corner. The fill hides whatever was drawn beneath it.
 */
const Page = ({ tint = 'var(--sheet)' }: { tint?: string }) => (
  <>
    <path d="M4 0h26l12 12v40c0 3-1 4-4 4H4c-3 0-4-1-4-4V4c0-3 1-4 4-4z" fill={tint} />
    <path d="M30 0v12h12M8 22h26M8 32h26M8 42h16" />
  </>
)

/**
 * The y given is the upper edge of the board, so books placed at the same y stand on it: the hero
 * uses 238 for both.
 */
const Counter = ({ x, y, width }: { x: number; y: number; width: number }) => (
  <rect x={x} y={y} width={width} height="14" rx="4" fill="var(--draw-clay)" />
)

const Hero = () => {
  // One shape with three uses: filled as the background, as the frame that clips the figure, and
  // once more at the end so that its outline lies over the clipped picture. It carries no fill of
  // its own, which lets the surrounding group colour the first use. A change of size here keeps
  // all three in step.
  const screen = <rect x="176" y="30" width="132" height="186" rx="14" />
  return (
    <>
      <Ground />
      <Way d="M108 60c36 0 18 66 44 74M108 136h48M108 210c36 0 18-66 44-72" tip="M158 130l8 6-8 6" />
      <At x={12} y={38}>
        <Talk platform="xiaohongshu" />
      </At>
      <At x={12} y={112}>
        <Talk platform="douyin" />
      </At>
      <At x={12} y={186}>
        <Talk platform="wecom" />
      </At>
      <At x={326} y={52} scale={0.8}>
        <ShopOwner />
      </At>
      <path d="M226 214h32v24h-32zM212 238c0-6 60-6 60 0z" fill="var(--ink)" />
      <g fill="var(--draw-sky)">{screen}</g>
      <Clip frame={screen}>
        <path d="M176 92h132M190 92V64h22v28M272 92V54h18v38" />
        <At x={140} y={44} scale={1.02}>
          <Tamsi />
        </At>
      </Clip>
      {screen}
      <Round x={308} y={42} r={24} wall="var(--draw-peach)">
        <Vensu />
      </Round>
      <Counter x={128} y={238} width={344} />
      <At x={138} y={238} scale={0.58}>
        <Books />
      </At>
      <Plant x={322} y={238} scale={0.42} />
    </>
  )
}

/**
 * Bubbles sit at heights 30, 127 and 224, and the middle one of each side is moved 12 outwards.
 * Left and right mirror each other about x 240: a bubble of 92 at x 8 leaves the same margin as
 * one at x 380. The dotted paths end inside the circle of radius 82, which is drawn after them and
 * hides their ends. The portrait of radius 70 on top leaves a ring 12 wide.
 */
const Channels = () => (
  <>
    <Ground y={152} />
    <Way d="M110 52c40 0 40 46 66 62M100 150h66M110 246c40 0 40-44 66-60" />
    <Way d="M370 52c-40 0-40 46-66 62M380 150h-66M370 246c-40 0-40-44-66-60" />
    {(['xiaohongshu', 'douyin', 'wx_video'] as const).map((platform, place) => (
      <At key={platform} x={place === 1 ? 8 : 20} y={30 + place * 97}>
        <Talk platform={platform} />
      </At>
    ))}
    {(['wechat_kf', 'kuaishou', 'wecom'] as const).map((platform, place) => (
      <At key={platform} x={place === 1 ? 380 : 368} y={30 + place * 97}>
        <Talk platform={platform} right />
      </At>
    ))}
    <circle cx="240" cy="150" r="82" fill="var(--sheet)" />
    <Round x={240} y={150} r={70} wall="var(--draw-sky)">
      <Tamsi />
    </Round>
  </>
)

/**
 * The shelf boards have their upper edges at 118, 184 and 240, and the two sets of books take the
 * first two as their foot; moving a board means moving what stands on it. The pages come after the
 * dotted path so that they lie over it, and the path stops at x 300, just short of the chat panel
 * at 312.
 */
const Knowledge = () => (
  <>
    <Ground />
    <path d="M28 52h136v196H28z" fill="var(--sheet)" />
    <path d="M28 118h136v8H28zM28 184h136v8H28zM28 240h136v8H28zM36 248v12M156 248v12" fill="var(--draw-clay)" />
    <At x={40} y={118} scale={0.72}>
      <Books />
    </At>
    <Plant x={134} y={118} scale={0.4} />
    <rect x="40" y="148" width="46" height="36" rx="4" fill="var(--draw-peach)" />
    <path d="M54 160h18" />
    <At x={94} y={184} scale={0.66}>
      <Books />
    </At>
    <path d="M42 240v-34h30v34M78 240v-28h30v28M114 240v-34h36v34M52 216h10M88 222h10M124 216h16" />
    <Way d="M172 92c44-44 96-40 128 4" tip="M289 94l12 4 1-12" />
    <g transform="rotate(-14 196 92)">
      <At x={180} y={70} scale={0.84}>
        <Page />
      </At>
    </g>
    <g transform="rotate(10 258 66)">
      <At x={240} y={34} scale={0.84}>
        <Page tint="var(--draw-peach)" />
      </At>
    </g>
    <rect x="312" y="24" width="136" height="240" rx="18" fill="var(--sheet)" />
    <path d="M312 66V42c0-12 6-18 18-18h100c12 0 18 6 18 18v24z" fill="var(--draw-sky)" />
    <Round x={336} y={46} r={14} wall="var(--draw-peach)">
      <Tamsi />
    </Round>
    <path d="M358 46h42M312 66h136" />
    <path d="M328 82h62c5 0 8 3 8 8v18c0 5-3 8-8 8h-54l-10 8V90c0-5 0-8 2-8z" fill="var(--draw-sand)" />
    <path d="M338 94h48M338 104h28" />
    <path d="M370 140h62c2 0 2 3 2 8v56l-10-8h-54c-5 0-8-3-8-8v-40c0-5 3-8 8-8z" fill="var(--accent)" />
    <path d="M374 154h46M374 166h46M374 178h26" />
    <rect x="326" y="228" width="108" height="22" rx="11" fill="var(--sheet)" />
    <path d="M338 239h34M418 234l6 5-6 5" />
  </>
)

/** A card of 44 with a task that an agent has done. */
const Done = ({ x, y, d }: { x: number; y: number; d: string }) => (
  <At x={x} y={y}>
    <rect width="44" height="44" rx="10" fill="var(--sheet)" />
    <path d={d} />
  </At>
)

/**
 * The accent line starts at 36, 252 and ends at 422, 108, by the foot of the flag. It is drawn
 * before the portraits, which are set along it and cover it in part. The task cards hang 6 to 8
 * units above the three larger portraits: the first card ends at 98 + 44 = 142, while its portrait
 * begins at 190 - 42 = 148. A portrait that moves needs its card moved too.
 */
const Agents = () => (
  <>
    <Ground y={184} />
    <path
      d="M36 252c52 12 50-44 92-52s58 26 100-4 44-66 86-66 52 16 108-22"
      stroke="var(--accent)"
      strokeWidth="5"
      strokeLinecap="round"
    />
    <path d="M422 106V44" />
    <path d="M422 46h40l-10 14 10 14h-40z" fill="var(--accent)" />
    <ellipse cx="422" cy="106" rx="12" ry="4" fill="var(--ink)" />
    <Round x={40} y={238} r={28} wall="var(--sheet)">
      <Person hair="tail" hue="var(--draw-clay)" top="var(--draw-sky)" />
    </Round>
    <Round x={134} y={190} r={42} wall="var(--draw-sky)">
      <Vensu />
    </Round>
    <Round x={242} y={172} r={42} wall="var(--draw-leaf)">
      <Tamsi />
    </Round>
    <Round x={344} y={124} r={42} wall="var(--draw-sky)">
      <Person {...looks.vensu} hair="curls" top="var(--draw-peach)" />
    </Round>
    <Done x={92} y={98} d="M28 19a9 9 0 1 0-18 0a9 9 0 1 0 18 0M26 26l8 8" />
    <Done x={220} y={78} d="M12 14h20M12 22h20M12 30h12" />
    <Done x={322} y={30} d="M12 23l7 7 13-15" />
  </>
)

const Together = () => {
  // Cuts the figures off at 236, the upper edge of the counter, so that they appear to stand
  // behind it. Without the cut, whatever reaches lower would show below the counter, which is 14
  // high.
  const floor = <path d="M0 0h480v236H0z" />
  return (
    <>
      <Ground />
      <Clip frame={floor}>
        <At x={22} y={38} scale={0.92}>
          <Figure {...looks.tamsi} right="out" />
        </At>
        <At x={274} y={38} scale={0.92}>
          <Figure {...looks.owner} left="out" />
        </At>
      </Clip>
      <path
        d="M196 92h88c9 0 14 5 14 14v56c0 9-5 14-14 14h-36l-8 12-8-12h-36c-9 0-14-5-14-14v-56c0-9 5-14 14-14z"
        fill="var(--sheet)"
      />
      <At x={194} y={104} scale={1.2}>
        <PlatformLines platform="xiaohongshu" />
      </At>
      <path d="M228 110h56M228 122h36M196 144h88M196 158h60" />
      <Counter x={8} y={236} width={464} />
      <Plant x={44} y={236} scale={0.5} />
      <At x={412} y={236} scale={0.5}>
        <Books />
      </At>
    </>
  )
}

/**
 * The keys are the names that pages pass in, and the type below is derived from them. Adding a
 * function here makes its name valid at once; renaming one breaks the callers at type checking.
 */
const scenes = { Hero, Channels, Knowledge, Agents, Together }
export type SceneName = keyof typeof scenes

export function Scene({ name, label }: { name: SceneName; label: string }) {
  // The capital letter matters: JSX would take a lower-case name for a plain element.
  const Lines = scenes[name]
  return (
    <svg className="drawing" viewBox="0 0 480 300" role="img" aria-label={label}>
      <Lines />
    </svg>
  )
}
