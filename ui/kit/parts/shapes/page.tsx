import type { ReactNode } from 'react'

export type PageHeadProps = {
  title: ReactNode
  description?: ReactNode
  actions?: ReactNode
  /** Before the title: the way back. */
  lead?: ReactNode
  /** Beside the title: the screen's views, a badge. */
  children?: ReactNode
}

/** The top of every screen: what it is for, a quiet line about it, and at the right what concerns the whole. */
export const PageHead = ({ title, description, actions, lead, children }: PageHeadProps) => (
  <header className="page-head">
    {lead}
    <div className="heading">
      <h1 title={typeof title === 'string' ? title : undefined}>{title}</h1>
      {description && <p className="quiet">{description}</p>}
    </div>
    {children}
    {actions && <div className="beside push">{actions}</div>}
  </header>
)

export type StepFooterProps = {
  /** Why the next step can't be pressed yet. */
  reason?: ReactNode
  /** The buttons, the next step last. */
  children: ReactNode
}

/** The bottom of a step: its buttons at the right. */
export const StepFooter = ({ reason, children }: StepFooterProps) => (
  <footer className="step-footer">
    {reason && <div className="reason">{reason}</div>}
    {children}
  </footer>
)
