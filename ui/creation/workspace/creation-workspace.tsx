import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { WorkflowProvider } from './workflow.tsx'

export type CreationWorkspace = {
  mode: CreationMode
  /** The most recently selected one comes first. */
  projects: readonly CreationProject[]
  active: CreationProject | null
  loading: boolean
  busy: boolean
  error: string
  syncError: string
  /** Opens the known project of the mode, or a new one when there is none or `fresh` asks for it. */
  selectMode(mode: CreationMode, fresh?: boolean): Promise<void>
  /** Mounts everything below anew. */
  reload(): Promise<void>
  /** Held by the generation screens: no other project can be opened meanwhile. */
  setBusy(busy: boolean): void
}

const WorkspaceContext = createContext<CreationWorkspace | null>(null)

export function useCreationWorkspace(): CreationWorkspace {
  const workspace = useContext(WorkspaceContext)
  if (!workspace) throw new Error('CreationWorkspaceProvider missing')
  return workspace
}

/** Knows which way of creating the user is in. It holds no projects: their store isn't part of the program yet. */
export function CreationWorkspaceProvider({ children }: { children: ReactNode }) {
  const [mode, setMode] = useState<CreationMode>('digital')
  const [busy, setBusy] = useState(false)
  const [reloads, setReloads] = useState(0)
  const workspace = useMemo<CreationWorkspace>(
    () => ({
      mode,
      projects: [],
      active: null,
      loading: false,
      busy,
      error: '',
      syncError: '',
      selectMode: async next => setMode(next),
      reload: async () => setReloads(count => count + 1),
      setBusy,
    }),
    [mode, busy],
  )
  return (
    <WorkspaceContext value={workspace}>
      <WorkflowProvider key={`${workspace.active?.id ?? 'legacy'}:${reloads}`}>{children}</WorkflowProvider>
    </WorkspaceContext>
  )
}
