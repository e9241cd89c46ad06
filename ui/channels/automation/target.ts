import { newAutomationFlow } from '#common/channels/flows/factories.ts'
import type { AutomationFlowData } from '#common/channels/flows/records.ts'
import type { AutomationTemplate } from '#common/channels/flows/templates.ts'
import type { ConsoleRecord } from '#common/console/records.ts'

/** A flow as it is stored; an old one may lack its trigger and more. */
export type StoredFlow = ConsoleRecord<Partial<AutomationFlowData>>

/** What the editor has been opened on. Every opening is a working copy of its own. */
export type AutomationEditorTarget = {
  /** What is changed; a new flow has none. */
  row?: StoredFlow
  /** A template that is only looked at. */
  preview: boolean
  name: string
  data: AutomationFlowData
}

const isWhole = (data: StoredFlow['data']): data is AutomationFlowData => data.trigger !== undefined

/** What a flow without a trigger held can't be edited: it begins anew. */
export const targetOfRow = (row: StoredFlow): AutomationEditorTarget => ({
  ...{ row, preview: false, name: row.name },
  data: isWhole(row.data) ? structuredClone(row.data) : newAutomationFlow(),
})

export function targetOfCopy({ name, data }: StoredFlow): AutomationEditorTarget {
  const { created_by: _, ...copy } = isWhole(data) ? structuredClone(data) : newAutomationFlow()
  return { preview: false, name: `${name}（副本）`, data: { ...copy, enabled: false } }
}

export const targetOfTemplate = (template: AutomationTemplate | null, preview = false): AutomationEditorTarget => ({
  ...{ preview, name: template?.name ?? '自动化规则' },
  data: template?.build() ?? newAutomationFlow(),
})
