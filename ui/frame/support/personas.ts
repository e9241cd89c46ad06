import type { Persona } from '../drawings/index.ts'
import type { SupportRole } from './support-entries.ts'

export type SupportPersona = {
  role: SupportRole
  name: string
  category: string
  portrait: Persona
  /** The QR code that is shown when the cloud has none. */
  placeholder: Persona
}

/** Who fronts customer service, in the order in which they are shown. */
export const supportPersonas = [
  { role: 'presales', name: 'Tamsi', category: '购买咨询', portrait: 'Tamsi', placeholder: 'Tamsi' },
  { role: 'aftersales', name: 'Vensu', category: '使用售后', portrait: 'Vensu', placeholder: 'Vensu' },
] as const satisfies SupportPersona[]
