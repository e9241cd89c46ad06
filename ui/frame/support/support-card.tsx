import type { ReactNode } from 'react'
import { PersonaPortrait } from '../drawings/index.ts'
import './support-card.css'
import { supportPersonas } from './personas.ts'
import type { SupportRole } from './support-entries.ts'
import type { Support } from './use-support-entries.ts'

export type SupportCardProps = {
  role: SupportRole
  /** What `useSupportEntries` answers; several cards can share it. */
  support: Support
  /** Under the name, in place of the persona's own category. */
  category?: string
  /** Text alternatives, in place of the name with "头像" and "二维码". */
  portraitLabel?: string
  codeLabel?: string
  /** Stand in the QR code's place while it is awaited or can't be loaded; without them the built-in code does. */
  loading?: ReactNode
  failed?: ReactNode
  /** Under the code, whenever there is one to scan. */
  hint?: ReactNode
  /** Below all of it: buttons. */
  children?: ReactNode
}

/** One person of customer service and the QR code that leads to them. */
export function SupportCard({ role, support, category, hint, children, ...more }: SupportCardProps) {
  const persona = supportPersonas.find(entry => entry.role === role) ?? supportPersonas[0]
  const code = support.code(role)
  const instead = code.state === 'loading' ? more.loading : code.state === 'failed' ? more.failed : undefined
  const codeLabel = more.codeLabel ?? `${persona.name}二维码`
  return (
    <section className="support-card">
      <div className="support-portrait">
        <PersonaPortrait persona={persona.portrait} label={more.portraitLabel ?? `${persona.name}头像`} size={160} />
      </div>
      <h3>{persona.name}</h3>
      <p className="quiet">{category ?? persona.category}</p>
      {instead ? (
        <div className="support-code" role="status">
          {instead}
        </div>
      ) : code.state === 'cloud' ? (
        <img
          className="support-code"
          src={code.url}
          alt={codeLabel}
          draggable={false}
          onError={() => support.codeFailed(role)}
        />
      ) : (
        <BuiltInCode persona={persona.placeholder} label={codeLabel} />
      )}
      {!instead && hint && <p className="small quiet">{hint}</p>}
      {children}
    </section>
  )
}
