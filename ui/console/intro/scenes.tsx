import type { ReactNode } from 'react'
import { ShopOwner, Tamsi, Vensu } from '#ui/kit/drawings/people.tsx'

/** The introduction's pictures: ink lines, one sand-coloured ground, one thing in the accent. */

const Ground = () => <ellipse cx="240" cy="196" rx="216" ry="86" fill="var(--draw-sand)" stroke="none" />

type At = { x: number; y: number; scale?: number; children: ReactNode }
const At = ({ x, y, scale = 1, children }: At) => <g transform={`translate(${x} ${y}) scale(${scale})`}>{children}</g>

/** A message in a box of 84 by 52; its tail points left or right. */
const Bubble = ({ fill = 'var(--sheet)', right = false }: { fill?: string; right?: boolean }) => (
  <>
    <path
      transform={right ? 'matrix(-1 0 0 1 84 0)' : undefined}
      d="M12 0h60c8 0 12 4 12 12v18c0 8-4 12-12 12H28L14 52V42h-2C4 42 0 38 0 30V12C0 4 4 0 12 0z"
      fill={fill}
    />
    <path d="M16 15h50M16 27h32" />
  </>
)

const Headset = () => (
  <>
    <path d="M12 66V50C12 18 88 18 88 50v16" fill="none" />
    <rect x="0" y="56" width="22" height="38" rx="11" fill="var(--accent)" />
    <rect x="78" y="56" width="22" height="38" rx="11" fill="var(--accent)" />
    <path d="M89 94c0 16-16 20-34 20" />
    <circle cx="50" cy="114" r="5" fill="var(--ink)" />
  </>
)

const Books = () => (
  <>
    <rect x="0" y="0" width="18" height="76" rx="3" fill="var(--draw-peach)" />
    <rect x="20" y="10" width="16" height="66" rx="3" fill="var(--sheet)" />
    <rect x="38" y="4" width="20" height="72" rx="3" fill="var(--draw-leaf)" />
    <path d="M62 14l16-4 14 64-16 4z" fill="var(--draw-sky)" />
    <path d="M-8 78h112M5 14h8M42 20h12M42 28h12" />
  </>
)

const Arrow = ({ d }: { d: string }) => <path d={d} fill="none" strokeDasharray="2 7" />

const Hero = () => (
  <>
    <Ground />
    <At x={26} y={40}>
      <Bubble />
    </At>
    <At x={14} y={112}>
      <Bubble fill="var(--draw-peach)" />
    </At>
    <At x={40} y={184}>
      <Bubble />
    </At>
    <Arrow d="M116 62c30 4 40 30 62 44M104 136h72M128 206c24-4 34-22 52-38" />
    <rect x="180" y="76" width="120" height="128" rx="16" fill="var(--sheet)" />
    <At x={196} y={82} scale={0.88}>
      <Headset />
    </At>
    <At x={184} y={218} scale={0.6}>
      <Books />
    </At>
    <Arrow d="M304 140h32" />
    <At x={318} y={46}>
      <ShopOwner />
    </At>
  </>
)

const Channels = () => (
  <>
    <Ground />
    <circle cx="240" cy="148" r="70" fill="var(--sheet)" />
    <At x={190} y={82}>
      <Headset />
    </At>
    {(
      [
        [28, 34, false],
        [24, 194, false],
        [368, 34, true],
        [372, 194, true],
      ] as const
    ).map(([x, y, right], place) => (
      <At key={`${x} ${y}`} x={x} y={y}>
        <Bubble right={right} fill={place % 3 ? 'var(--draw-sky)' : 'var(--draw-peach)'} />
      </At>
    ))}
    <Arrow d="M118 70l52 36M112 206l56-24M362 70l-52 36M366 206l-56-24" />
  </>
)

const Knowledge = () => (
  <>
    <Ground />
    <At x={44} y={70} scale={1.35}>
      <Books />
    </At>
    <path d="M36 210h148v12H36z" fill="var(--draw-clay)" />
    <Arrow d="M196 140c20-20 34-20 52 0" />
    <path d="M238 132l10 9 1-14" fill="none" />
    <At x={262} y={56} scale={1.9}>
      <Bubble />
    </At>
    <At x={300} y={176} scale={1.5}>
      <Bubble right fill="var(--accent)" />
    </At>
  </>
)

const Agents = () => (
  <>
    <Ground />
    <path
      d="M30 214c60 0 60-60 120-60s60 60 120 60 60-60 120-60h60"
      fill="none"
      stroke="var(--accent)"
      strokeWidth="5"
    />
    <At x={34} y={36} scale={0.62}>
      <Vensu />
    </At>
    <At x={176} y={50} scale={0.62}>
      <Tamsi />
    </At>
    <At x={318} y={36} scale={0.62}>
      <Vensu />
    </At>
    <circle cx="96" cy="214" r="24" fill="var(--sheet)" />
    <path d="M92 210m-8 0a8 8 0 1 0 16 0a8 8 0 1 0-16 0M98 216l9 9" />
    <circle cx="238" cy="228" r="24" fill="var(--sheet)" />
    <path d="M228 218h20M228 228h20M228 238h12" />
    <circle cx="380" cy="214" r="24" fill="var(--sheet)" />
    <path d="M370 215l7 7 13-15" />
  </>
)

const Together = () => (
  <>
    <Ground />
    <At x={16} y={44}>
      <Tamsi />
    </At>
    <At x={264} y={44}>
      <ShopOwner />
    </At>
    <At x={186} y={34} scale={1.3}>
      <Bubble fill="var(--accent)" />
    </At>
    <Arrow d="M196 148h88" />
    <path d="M276 140l9 8-9 8" fill="none" />
    <path d="M10 262h460v22H10z" fill="var(--draw-clay)" />
  </>
)

const scenes = { Hero, Channels, Knowledge, Agents, Together }
export type SceneName = keyof typeof scenes

export function Scene({ name, label }: { name: SceneName; label: string }) {
  const Lines = scenes[name]
  return (
    <svg className="drawing" viewBox="0 0 480 300" role="img" aria-label={label}>
      <Lines />
    </svg>
  )
}
