import type { ReactNode } from 'react'
import { Mentor, ShopOwner, Tamsi, Vensu } from './people.tsx'

export type Persona = 'business-helper' | 'mentor' | 'Tamsi' | 'Vensu'

const faces: Record<Persona, () => ReactNode> = { 'business-helper': ShopOwner, mentor: Mentor, Tamsi, Vensu }
export const personas = Object.keys(faces) as Persona[]

export type PersonaPortraitProps = {
  persona: Persona
  size?: number
  /** Its text alternative; without one it is only an ornament. */
  label?: string
}

/** One who speaks for the product: the face alone where it is small, with the shoulders from 64 pixels. */
export function PersonaPortrait({ persona, size = 40, label }: PersonaPortraitProps) {
  const Face = faces[persona]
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
      <Face />
    </svg>
  )
}
