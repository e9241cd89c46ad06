import type { ReactNode } from 'react'
import { At, Words } from './place.tsx'

/** Cloth over a shop window: `width` at the wall, wider in front; every other stripe is coloured. */
export function Awning({
  x,
  y,
  width,
  stripes = 9,
  fill = 'var(--accent)',
}: {
  x: number
  y: number
  width: number
  stripes?: number
  fill?: string
}) {
  const above = (stripe: number) => (width / stripes) * stripe
  const below = (stripe: number) => ((width + 92) / stripes) * stripe - 46
  const sag = (width + 92) / stripes
  const edges = Array.from({ length: stripes + 1 }, (_, stripe) => stripe)
  const cloth = `M0 0h${width}L${below(stripes)} 84${`c0 34-${sag} 34-${sag} 0`.repeat(stripes)}z`
  return (
    <At x={x} y={y}>
      <path d={cloth} fill="var(--sheet)" />
      {edges
        .slice(0, -1)
        .map(
          stripe =>
            stripe % 2 === 0 && (
              <path
                key={stripe}
                d={`M${above(stripe)} 0H${above(stripe + 1)}L${below(stripe + 1)} 84c0 34-${sag} 34-${sag} 0z`}
                fill={fill}
                stroke="none"
              />
            ),
        )}
      <path
        d={`${cloth}${edges
          .slice(1, -1)
          .map(stripe => `M${above(stripe)} 0L${below(stripe)} 84`)
          .join('')}`}
      />
    </At>
  )
}

export type ShopProps = {
  sign: string
  /** The colour of the awning; without one the wall stays bare. */
  awning?: string
  door?: string
  /** What is seen in the window, from 212 to 772 and from 372 to 636. */
  children: ReactNode
  /** What stands before the shop. */
  before?: ReactNode
}

/** A shop from the street, drawn from 150 to 1160 and standing on 736. */
export const Shop = ({ sign, awning, door = 'var(--draw-clay)', children, before }: ShopProps) => (
  <At x={96} y={132} scale={0.82}>
    <path d="M150 736V150h1010v586z" fill="var(--sheet)" />
    <rect x="196" y="176" width="918" height="84" rx="8" fill="var(--ink)" />
    <Words x={655} y={234} size={46} spacing={18} fill="var(--sheet)">
      {sign}
    </Words>
    <rect x="212" y="372" width="560" height="264" fill="var(--draw-sky)" />
    {children}
    <path d="M196 636h592v22H196z" fill="var(--draw-clay)" />
    <path d="M212 658v78M772 658v78M212 372h560v264M212 372v264" />
    <path d="M852 736V372h208v364z" fill={door} />
    <path d="M880 400h152v212H880z" fill="var(--draw-sky)" />
    <path d="M880 640h152v66H880zM1036 566v34" />
    <rect x="916" y="452" width="80" height="44" rx="6" fill="var(--sheet)" />
    <path d="M936 452l20-26 20 26" />
    <Words x={956} y={482} size={20}>
      营业中
    </Words>
    {awning && <Awning x={196} y={276} width={918} fill={awning} />}
    {before}
  </At>
)
