import type { ReactNode } from 'react'
import './layout.css'

/** The area of one creation step, below its heading; `spacious` keeps wide windows calm with broader margins. */
export const WorkflowPage = ({ children, spacious = false }: { children: ReactNode; spacious?: boolean }) => (
  <div className="workflow-page" data-spacious={spacious || undefined}>
    {children}
  </div>
)

/** The heading of a creation page: what it is for, a quiet line about it, and what can be done with the whole. */
export const CreationHeading = ({
  title,
  description,
  actions,
}: {
  title: string
  description?: string
  actions?: ReactNode
}) => (
  <header className="page-head">
    <div className="heading">
      <h1>{title}</h1>
      {description && <p className="quiet">{description}</p>}
    </div>
    {actions && <div className="beside push">{actions}</div>}
  </header>
)

/** The heading of a digital-human step, on one line. */
export const WorkflowPageHeader = ({ title, action }: { title: string; action?: ReactNode }) => (
  <header className="page-head step-head">
    <h1 className="cut" title={title}>
      {title}
    </h1>
    {action && <div className="beside push">{action}</div>}
  </header>
)
