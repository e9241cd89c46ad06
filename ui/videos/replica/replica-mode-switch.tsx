import { useEffect, useRef } from 'react'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Segments } from '#ui/kit/parts/index.ts'
import type { ReplicaMode } from './rules.ts'

/** The other mode's project mounts the page anew: its switch takes the focus over. */
let isSwitching = false

/** Between the two ways of copying a video, each with a project of its own. */
export function ReplicaModeSwitch() {
  const mode = useWorkspaceValue('mode')
  const projects = useWorkspaceValue('projects')
  const busy = useWorkspaceValue('busy')
  const group = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isSwitching) group.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
    isSwitching = false
  }, [])

  async function change(next: ReplicaMode) {
    if (next === mode) return
    // One that still waits for its video is left to it.
    const isWaiting = Boolean(projects.find(project => project.mode === next)?.draft.videoIntent)
    isSwitching = true
    try {
      await workspaceActions.selectMode(next, isWaiting)
    } catch (error) {
      toastFailure(error)
    } finally {
      requestAnimationFrame(() => {
        isSwitching = false
      })
    }
  }
  return (
    <div ref={group}>
      <Segments
        label="复刻方式"
        value={mode === 'omni' ? 'omni' : 'motion'}
        options={[
          { value: 'motion', label: '动作迁移', disabled: busy },
          { value: 'omni', label: '全能复刻', disabled: busy },
        ]}
        onChange={next => void change(next)}
      />
    </div>
  )
}
