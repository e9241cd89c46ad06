import { type Persona, personaCodes } from '../drawings/index.ts'
import type { SupportRole } from './support-entries.ts'

/** Who fronts customer service, in the order in which they are shown. `placeholder` stands in for the cloud's QR code. */
export const supportPersonas = [
  { role: 'presales', name: 'Tamsi', category: '购买咨询', portrait: 'Tamsi', placeholder: personaCodes.Tamsi },
  { role: 'aftersales', name: 'Vensu', category: '使用售后', portrait: 'Vensu', placeholder: personaCodes.Vensu },
] as const satisfies { role: SupportRole; name: string; category: string; portrait: Persona; placeholder: string }[]
