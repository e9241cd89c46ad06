import { newAutomationFlow } from '#common/channels/flows/factories.ts'
import type { AutomationFlowData, StoredFlow } from '#common/channels/flows/records.ts'
import type { AutomationTemplate } from '#common/channels/flows/templates.ts'

/** The content that the editor opens with, as a copy of its own. */
export type AutomationEditorTarget = {
  /** The stored flow. Absent for a new one. */
  row?: StoredFlow
  /** A read-only preview of a template. */
  preview: boolean
  name: string
  data: AutomationFlowData
}

/**
 * A copy for editing. Flows without a trigger can't be edited and start anew. What a new flow has replaces null, too;
 * the cloud's own members stay as they are.
 */
function copyOf(data: StoredFlow['data']): AutomationFlowData {
  const blank = newAutomationFlow()
  if (!data.trigger) return blank
  const stored = Object.entries(structuredClone(data)).filter(([name, value]) => value !== null || !(name in blank))
  return { ...blank, ...Object.fromEntries(stored) }
}

export const targetOfRow = (row: StoredFlow): AutomationEditorTarget => ({
  row,
  preview: false,
  name: row.name,
  data: copyOf(row.data),
})

export function targetOfCopy({ name, data }: StoredFlow): AutomationEditorTarget {
  const { created_by: _, ...copy } = copyOf(data)
  return { preview: false, name: `${name}（副本）`, data: { ...copy, enabled: false } }
}

export const targetOfTemplate = (template: AutomationTemplate | null, preview = false): AutomationEditorTarget => ({
  preview,
  name: template?.name ?? '自动化规则',
  data: template?.build() ?? newAutomationFlow(),
})
