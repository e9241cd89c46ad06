import type { Persona } from '../drawings/index.ts'
import tamsiCode from './codes/tamsi.svg'
import vensuCode from './codes/vensu.svg'
import type { SupportRole } from './support-entries.ts'

/** Who fronts customer service, in the order in which they are shown. `placeholder` stands in for the cloud's QR code. */
export const supportPersonas = [
  { role: 'presales', name: 'Tamsi', category: '购买咨询', portrait: 'Tamsi', placeholder: tamsiCode },
  { role: 'aftersales', name: 'Vensu', category: '使用售后', portrait: 'Vensu', placeholder: vensuCode },
] as const satisfies { role: SupportRole; name: string; category: string; portrait: Persona; placeholder: string }[]
