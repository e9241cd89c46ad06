import './support-card.css'
import type { ReactNode } from 'react'
import { type Persona, PersonaPortrait, personaCodes } from '../drawings/index.ts'
import type { Support, SupportRole } from './support-entries.ts'

/**
 * The personas of customer service, in the order in which they are shown. `placeholder` replaces the cloud's QR code.
 */
export const supportPersonas = [
  { role: 'presales', name: 'Tamsi', category: '购买咨询', portrait: 'Tamsi', placeholder: personaCodes.Tamsi },
  { role: 'aftersales', name: 'Vensu', category: '使用售后', portrait: 'Vensu', placeholder: personaCodes.Vensu },
] as const satisfies { role: SupportRole; name: string; category: string; portrait: Persona; placeholder: string }[]

type SupportCardProps = {
  role: SupportRole
  /** The result of `useSupportEntries`, which several cards can share. */
  support: Support
  /** Replaces the persona's own category under the name. */
  category?: string
  /** Text alternatives that replace the name with "头像" and "二维码". */
  portraitLabel?: string
  codeLabel?: string
  /** Replace the QR code while it is loading or can't be loaded; without them the built-in code is shown. */
  loading?: ReactNode
  failed?: ReactNode
  /** Shown under the QR code while there is one to scan. */
  hint?: ReactNode
  /** Buttons below all of it. */
  children?: ReactNode
}

/** A contact of customer service with the QR code that leads to it. */
export function SupportCard({ role, support, category, hint, children, ...rest }: SupportCardProps) {
  const persona = supportPersonas.find(entry => entry.role === role) ?? supportPersonas[0]
  const { portraitLabel = `${persona.name}头像`, codeLabel = `${persona.name}二维码` } = rest
  const code = support.code(role)
  const notice = code.state === 'loading' ? rest.loading : code.state === 'failed' ? rest.failed : null
  return (
    <section className="support-card">
      <PersonaPortrait persona={persona.portrait} label={portraitLabel} size={144} />
      <h3>{persona.name}</h3>
      <p className="quiet">{category ?? persona.category}</p>
      {notice ? (
        <div className="support-code" role="status">
          {notice}
        </div>
      ) : (
        <img
          className="support-code"
          src={code.state === 'cloud' ? code.url : persona.placeholder}
          alt={codeLabel}
          draggable={false}
          onError={() => code.state === 'cloud' && support.codeFailed(role)}
        />
      )}
      {!notice && hint && <p className="small quiet">{hint}</p>}
      {children}
    </section>
  )
}
