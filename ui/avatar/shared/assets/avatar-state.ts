/*
 * Changes the chosen avatar in the workflow state without mutating it, and returns the same object
 * when there is nothing to change.
 */
import { effectiveAvatarId } from '#ui/creation/model/workflow/photo-edits.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'

export const switchAvatar = (state: WorkflowState, avatarId: string): WorkflowState =>
  avatarId === effectiveAvatarId(state) ? state : { ...state, avatarId }
export const removeAssetReferences = (state: WorkflowState, assetId: string): WorkflowState =>
  effectiveAvatarId(state) === assetId ? switchAvatar(state, '') : state
