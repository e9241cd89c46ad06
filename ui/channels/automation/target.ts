import { newAutomationFlow } from '#common/channels/flows/factories.ts'
import type { AutomationFlowData, StoredFlow } from '#common/channels/flows/records.ts'
import type { AutomationTemplate } from '#common/channels/flows/templates.ts'

/** What the editor has been opened on. Every opening is a working copy of its own. */
export type AutomationEditorTarget = {
  /** What is changed; a new flow has none. */
  row?: StoredFlow
  /** A template that is only looked at. */
  preview: boolean
  name: string
  data: AutomationFlowData
}

/** What a flow without a trigger held can't be edited: it begins anew. */
const copyOf = (data: StoredFlow['data']): AutomationFlowData => ({
  ...newAutomationFlow(),
  ...(data.trigger && structuredClone(data)),
})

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
