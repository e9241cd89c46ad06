import type { ReactNode } from 'react'
import { Mentor, ShopOwner } from './people.tsx'

export type Persona = 'business-helper' | 'mentor' | 'Tamsi' | 'Vensu'

const faces: Record<Persona, () => ReactNode> = {
  'business-helper': ShopOwner,
  mentor: Mentor,
  Tamsi: ShopOwner,
  Vensu: Mentor,
}
export const personas = Object.keys(faces) as Persona[]

export type PersonaPortraitProps = {
  persona: Persona
  size?: number
  /** Its text alternative; without one it is only an ornament. */
  label?: string
}

/** The face of one who speaks for the product. */
export function PersonaPortrait({ persona, size = 40, label }: PersonaPortraitProps) {
  const Face = faces[persona]
  return (
    <svg
      className="avatar"
      viewBox="54 26 92 92"
      style={{ width: size, height: size }}
      fill="none"
      stroke="var(--ink)"
      strokeWidth="3"
      strokeLinecap="round"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <Face />
    </svg>
  )
}
