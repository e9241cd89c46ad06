import type { PackagingTemplate } from '#common/creation/templates.ts'
import { switchPackagingTemplate } from '#ui/creation/model/templates/inputs.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'

/** The catalogue as it stands, and whether it may be chosen from. */
export type TemplateCatalog = {
  items: readonly PackagingTemplate[]
  loading: boolean
  error: string
  refresh(): unknown
  disabled: boolean
}

export const LOADING = '正在加载网感包装模板…'

/** The state with a template applied, which is always done without inputs. */
export const withTemplate = (state: WorkflowState, template: PackagingTemplate): WorkflowState => ({
  ...state,
  ...switchPackagingTemplate(state, template.id, template),
  packagingSelectedTemplate: template.id,
  packagingInputs: {},
  packagingContentSha256: template.standard?.content_sha256,
})

/** The state with none applied; the card goes on showing the `remembered` one. */
export const withoutTemplate = (state: WorkflowState, remembered: string): WorkflowState => ({
  ...state,
  ...switchPackagingTemplate(state, ''),
  packagingSelectedTemplate: remembered,
  packagingInputs: {},
})
