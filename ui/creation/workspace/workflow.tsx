import { createContext, type ReactNode, useContext } from 'react'

export type Workflow = {
  /** A copy or a title is being written. */
  textBusy: boolean
}

const WorkflowContext = createContext<Workflow | null>(null)

export function useWorkflow(): Workflow {
  const workflow = useContext(WorkflowContext)
  if (!workflow) throw new Error('useWorkflow must be used within WorkflowProvider')
  return workflow
}

const idle: Workflow = { textBusy: false }

/** The state that the steps of one project share; no step writes any yet. */
export const WorkflowProvider = ({ children }: { children: ReactNode }) => (
  <WorkflowContext value={idle}>{children}</WorkflowContext>
)
