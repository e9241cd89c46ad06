import type { ComponentType } from 'react'
import type { SmartTask } from '#common/staff/tasks.ts'

/** Pages that other subjects bring. The frame hands them over, so that the console imports none of them. */
export type OtherPages = {
  comments: ComponentType<{ menus: readonly string[] }>
  knowledge: ComponentType<{ initialTask: SmartTask | null }>
  staff: ComponentType<{ onEditPublic(task: SmartTask): void }>
  channels: ComponentType<{ initialPlatform: string }>
  automation: ComponentType<{ onEditorChange(open: boolean): void }>
  outreach: ComponentType<{ kind: 'auto_reach' | 'mass_send'; onEditorChange(open: boolean): void }>
  team: ComponentType<{ section: 'team' | 'assign_agent' }>
  api: ComponentType
  webhook: ComponentType
  role: ComponentType
  members: ComponentType
}
