import { isCommerceMode } from '#common/creation/modes.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { CommerceResultPage } from './commerce-result-page.tsx'
import { GenerationPreviewPage } from './generation-preview-page.tsx'
import './result.css'

/** The finished videos of the open project. */
export const CreationResultPage = () =>
  isCommerceMode(useWorkspaceValue('mode')) ? <CommerceResultPage /> : <GenerationPreviewPage />
