import { currentPhotoEditDraft } from '#ui/creation/model/workflow/photo-edits.ts'
import type { PhotoEditDraft, PhotoEditTarget, WorkflowState } from '#ui/creation/model/workflow/state.ts'

export const targetWords: Record<PhotoEditTarget, string> = { outfit: '服装', background: '背景' }

/** What pictures that the user supplies for a target are in the library. */
export const materialKinds: Record<PhotoEditTarget, string> = {
  outfit: 'outfit_material',
  background: 'background_material',
}

/** Changes the draft of the current target; that of the other one stays. */
export const withPhotoEditDraft = (patch: Partial<PhotoEditDraft>) => (state: WorkflowState) => ({
  ...state,
  photoEditDrafts: {
    ...state.photoEditDrafts,
    [state.photoEditTarget ?? 'outfit']: { ...currentPhotoEditDraft(state), ...patch },
  },
})

/** Nothing is chosen from a library any more. */
export const noMaterial = { materialId: undefined, systemMaterialId: undefined }

/** The draft says what is wanted. */
export const isComplete = ({ mode, text, materialId, systemMaterialId }: PhotoEditDraft): boolean =>
  Boolean(mode === 'text' ? text.trim() : materialId || systemMaterialId)
