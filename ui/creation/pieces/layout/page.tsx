import type { ReactNode } from 'react'
import { PageHead } from '#ui/kit/parts/index.ts'
import './layout.css'

/** The layout of a creation step. `spacious`: broader margins in wide windows. */
export const WorkflowPage = ({ children, spacious = false }: { children: ReactNode; spacious?: boolean }) => (
  <div className="workflow-page" data-spacious={spacious || undefined}>
    {children}
  </div>
)

/** The heading of a creation page: title, description and actions. */
export const CreationHeading = PageHead

/** The one-line heading of a digital-human step. */
export const WorkflowPageHeader = ({ title, action }: { title: string; action?: ReactNode }) => (
  <PageHead title={title} actions={action} />
)
