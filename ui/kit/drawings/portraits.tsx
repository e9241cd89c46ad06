import type { ReactNode } from 'react'
import { headset, Mentor, Person, ShopOwner, Tamsi, Vensu } from './people.tsx'

export type Persona = 'business-helper' | 'mentor' | 'Tamsi' | 'Vensu'

const faces: Record<Persona, () => ReactNode> = { 'business-helper': ShopOwner, mentor: Mentor, Tamsi, Vensu }
export const personas = Object.keys(faces) as Persona[]

type PortraitProps = {
  size?: number
  /** The text alternative; without one the portrait is decorative. */
  label?: string
}
export type PersonaPortraitProps = PortraitProps & { persona: Persona }

/** The face alone where it is small, with the shoulders from 64 pixels. */
function Portrait({ size = 40, label, children }: PortraitProps & { children: ReactNode }) {
  const small = size < 64
  return (
    <svg
      className="avatar"
      viewBox={small ? '54 26 92 92' : '26 8 148 148'}
      style={{ width: size, height: size }}
      fill="none"
      stroke="var(--ink)"
      strokeWidth={small ? 3 : 2}
      strokeLinecap="round"
      strokeLinejoin="round"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      {children}
    </svg>
  )
}

/** The portrait of a persona that speaks for the product. */
export function PersonaPortrait({ persona, ...rest }: PersonaPortraitProps) {
  const Face = faces[persona]
  return (
    <Portrait {...rest}>
      <Face />
    </Portrait>
  )
}

const cuts = ['bob', 'side', 'long', 'short', 'tail', 'bun', 'curls'] as const
const hues = ['var(--ink)', 'var(--draw-clay)']
const tops = ['var(--draw-leaf)', 'var(--draw-sky)', 'var(--draw-peach)', 'var(--sheet)', 'var(--draw-clay)']

/** An AI staff member: always the same face for the same id. */
export function StaffPortrait({ id, ...rest }: PortraitProps & { id: string }) {
  let sum = 0
  for (const character of id) sum = (sum * 31 + character.charCodeAt(0)) % 1_000_003
  const pick = <Entry,>(entries: readonly Entry[], from: number) => entries[Math.floor(sum / from) % entries.length]
  return (
    <Portrait {...rest}>
      <Person hair={pick(cuts, 1)} hue={pick(hues, 7)} top={pick(tops, 14)} glasses={sum % 3 === 0} hat={headset} />
    </Portrait>
  )
}
