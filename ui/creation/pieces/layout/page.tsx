import type { ReactNode } from 'react'
import { PageHead } from '#ui/kit/parts/index.ts'
import './layout.css'

/** The area of one creation step, below its heading; `spacious` keeps wide windows calm with broader margins. */
export const WorkflowPage = ({ children, spacious = false }: { children: ReactNode; spacious?: boolean }) => (
  <div className="workflow-page" data-spacious={spacious || undefined}>
    {children}
  </div>
)

/** The heading of a creation page: what it is for, a quiet line about it, and what can be done with the whole. */
export const CreationHeading = PageHead

/** The heading of a digital-human step, on one line. */
export const WorkflowPageHeader = ({ title, action }: { title: string; action?: ReactNode }) => (
  <PageHead title={title} actions={action} />
)
