import { invalidate } from '../../model/workflow/invalidation.ts'
import { currentOutfitArtifact, effectiveAvatarId } from '../../model/workflow/photo-edits.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'

/** Another person speaks: what showed the one before goes, the voice stays. */
export const switchAvatar = (state: WorkflowState, avatarId: string): WorkflowState =>
  avatarId === effectiveAvatarId(state) ? state : { ...invalidate(state, 'avatarChosen'), avatarId }

/** An asset was deleted: nothing may be made with it any more. What was made with it stays. */
export function removeAssetReferences(state: WorkflowState, assetId: string): WorkflowState {
  return withoutCoverPhoto(withoutAvatar(state, assetId), assetId)
}

function withoutAvatar(state: WorkflowState, assetId: string): WorkflowState {
  const isPhoto = state.avatarMode === 'image'
  if (isPhoto && effectiveAvatarId(state) === assetId) return switchAvatar(state, '')
  const edited = currentOutfitArtifact(state)
  if (edited && state.avatarId === assetId) {
    // The edited copy doesn't need the photo that it began with.
    const artifacts = { ...state.artifacts, outfit: undefined }
    return { ...state, avatarId: edited.id, artifacts, photoEditPrevious: undefined }
  }
  return state.photoEditPrevious?.id === assetId ? { ...state, photoEditPrevious: undefined } : state
}

function withoutCoverPhoto(state: WorkflowState, assetId: string): WorkflowState {
  const { coverDocument } = state
  if (coverDocument?.photo.source_asset_id !== assetId) return state
  const { source_asset_id, ...photo } = coverDocument.photo
  return { ...state, coverDocument: { ...coverDocument, photo } }
}
