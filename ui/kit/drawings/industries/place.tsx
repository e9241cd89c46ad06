import { type ReactNode, useId } from 'react'

/** Moves a drawing's origin to x and y. */
export const At = ({
  x = 0,
  y = 0,
  scale = 1,
  children,
}: {
  x?: number
  y?: number
  scale?: number
  children: ReactNode
}) => <g transform={`translate(${x} ${y}) scale(${scale})`}>{children}</g>

/** Clips its children to a frame. */
export function Clip({ frame, children }: { frame: ReactNode; children: ReactNode }) {
  const id = useId()
  return (
    <>
      <clipPath id={id}>{frame}</clipPath>
      <g clipPath={`url(#${id})`}>{children}</g>
    </>
  )
}

/** How far wall and floor extend beyond the picture, for places of another aspect ratio. */
export const BEYOND = 1600

/** The wall behind everything. */
export const Wall = ({ fill }: { fill: string }) => (
  <rect y={-BEYOND} width={1600 + BEYOND} height={736 + BEYOND} fill={fill} stroke="none" />
)

/** The floor: its line at 736, and the foot of the picture below it. */
export const Ground = ({ fill = 'var(--draw-peach)' }: { fill?: string }) => (
  <>
    <rect y="736" width={1600 + BEYOND} height={144 + BEYOND} fill={fill} stroke="none" />
    <path d={`M0 736h${1600 + BEYOND}`} />
  </>
)

/** A room seen from the front: wall, skirting board, floor. */
export const Room = ({ wall, floor }: { wall: string; floor?: string }) => (
  <>
    <Wall fill={wall} />
    <Ground fill={floor} />
    <path d={`M0 720h${1600 + BEYOND}v16H0z`} fill="var(--sheet)" />
  </>
)

/** A phone that films, on its tripod: `children` is the person, in a box of 200 by 240. */
export const Phone = ({ wall = 'var(--draw-peach)', children }: { wall?: string; children: ReactNode }) => (
  <At x={158} y={10}>
    <path d="M0 700l-40 92M0 700l40 92M0 690v102" />
    <path d="M-8 640h16v60H-8z" fill="var(--sheet)" />
    <rect x="-86" y="412" width="172" height="248" rx="24" fill="var(--ink)" />
    <rect x="-78" y="420" width="156" height="232" rx="18" fill={wall} />
    <Clip frame={<rect x="-78" y="420" width="156" height="232" rx="18" />}>
      <At x={-96} y={424} scale={0.96}>
        {children}
      </At>
    </Clip>
    <rect x="-62" y="610" width="124" height="28" rx="6" fill="var(--ink)" />
    <path d="M-48 624h56M20 624h28" stroke="var(--sheet)" />
    <circle cx="-56" cy="442" r="6" fill="var(--accent)" stroke="none" />
  </At>
)

/** Stands on its foot; its crown reaches up to 640. */
export const Tree = ({ x, scale = 1 }: { x: number; scale?: number }) => (
  <At x={x} y={736} scale={scale}>
    <path d="M0-386c-84 0-142-54-142-130S-78-652 0-652s146 60 146 140S88-386 0-386z" fill="var(--draw-leaf)" />
    <path d="M0 0v-576M0-510l-40-38M0-528l46-46" />
  </At>
)

/** A potted plant; its origin is the foot, and it is 114 high. */
export const Plant = ({
  x,
  y,
  scale = 1,
  pot = 'var(--sheet)',
}: {
  x: number
  y: number
  scale?: number
  pot?: string
}) => (
  <At x={x} y={y} scale={scale}>
    <path
      d="M0-44c-34-6-44-34-42-62 26 4 42 24 42 62zM0-44c34-10 42-40 38-70-26 8-38 30-38 70zM0-40c-6-40-2-74 8-96 14 26 12 66-8 96z"
      fill="var(--draw-leaf)"
    />
    <path d="M-28-46h56l-8 46h-40z" fill={pot} />
  </At>
)

/** Hangs from its cord's upper end; without `y` from a ceiling that isn't seen. */
export const Lamp = ({
  x,
  y = 0,
  cord = 120,
  fill = 'var(--draw-peach)',
}: {
  x: number
  y?: number
  cord?: number
  fill?: string
}) => (
  <At x={x} y={y}>
    <path d={`M0 ${y ? 0 : -BEYOND}V${cord}`} />
    <path d={`M0 ${cord}c-26 0-40 18-40 44h80c0-26-14-44-40-44z`} fill={fill} />
  </At>
)

/** A framed picture on the wall. */
export const Frame = ({
  x,
  y,
  width,
  height,
  fill = 'var(--sheet)',
  children,
}: {
  x: number
  y: number
  width: number
  height: number
  fill?: string
  children?: ReactNode
}) => (
  <At x={x} y={y}>
    <rect width={width} height={height} rx="4" fill={fill} />
    {children}
  </At>
)

/** A window onto the sky, with its cross. */
export const Pane = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }) => (
  <>
    <rect x={x} y={y} width={width} height={height} fill="var(--draw-sky)" />
    <path
      d={`M${x + width / 2} ${y}v${height}M${x} ${y + height / 2}h${width}M${x - 12} ${y + height}h${width + 24}`}
    />
  </>
)

export const Words = ({
  x,
  y,
  size,
  fill = 'var(--ink)',
  spacing,
  children,
}: {
  x: number
  y: number
  size: number
  fill?: string
  spacing?: number
  children: string
}) => (
  <text
    x={x}
    y={y}
    textAnchor="middle"
    fontSize={size}
    fontWeight="600"
    letterSpacing={spacing}
    fill={fill}
    stroke="none"
    fontFamily="var(--face)"
  >
    {children}
  </text>
)
