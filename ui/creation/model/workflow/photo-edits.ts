import { isRecord } from '#common/checks.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import { invalidate } from './invalidation.ts'
import {
  type PhotoEditDraft,
  type PhotoEditTarget,
  timeText,
  type WorkflowArtifact,
  type WorkflowState,
} from './state.ts'

/** The longest chain of edits of one photo. */
const MOST_EDITS = 8

/** A photo of the user's library; `photo_edit` names the photo that it was made from. */
export type PhotoAsset = MediaAsset & { photo_edit?: { reference_id: string; edit_target?: string } }

const targetOf = (value: unknown): PhotoEditTarget => (value === 'background' ? 'background' : 'outfit')

/** The user's input for the next edit. */
export function currentPhotoEditDraft({
  photoEditTarget = 'outfit',
  photoEditDrafts,
  outfitText = '',
}: Pick<WorkflowState, 'photoEditTarget' | 'photoEditDrafts' | 'outfitText'>): PhotoEditDraft {
  return photoEditDrafts?.[photoEditTarget] ?? { mode: 'library', text: outfitText }
}

/** The edited photo, if it was made from the chosen one. */
export function currentOutfitArtifact({
  avatarMode,
  avatarId,
  artifacts: { outfit },
}: Pick<WorkflowState, 'avatarMode' | 'avatarId' | 'artifacts'>): WorkflowArtifact | undefined {
  const root = outfit?.snapshot?.root_photo_id ?? outfit?.snapshot?.reference_id
  return avatarMode === 'image' && root === avatarId ? outfit : undefined
}

/** The id of the photo or video that a digital human is made from. */
export const effectiveAvatarId = (state: Pick<WorkflowState, 'avatarMode' | 'avatarId' | 'artifacts'>) =>
  currentOutfitArtifact(state)?.id ?? state.avatarId

/** The fingerprint of a photo edit. */
export const photoEditFingerprint = (state: WorkflowState) =>
  JSON.stringify([
    state.avatarMode,
    state.avatarId,
    effectiveAvatarId(state),
    state.photoEditTarget ?? 'outfit',
    currentPhotoEditDraft(state),
  ])

/** Undoes the last edit, or all edits. */
export function undoPhotoEdit(state: WorkflowState, toOriginal = false): WorkflowState {
  const undone = invalidate(state, 'photoEditUndone')
  const outfit = toOriginal ? undefined : state.photoEditPrevious
  return outfit ? { ...undone, artifacts: { ...undone.artifacts, outfit } } : undone
}

/** Applies an edited photo, if it was made from the current one. */
export function applyOutfitResult(state: WorkflowState, result: WorkflowArtifact): WorkflowState {
  if (state.avatarMode !== 'image' || result.snapshot.reference_id !== effectiveAvatarId(state)) return state
  const current = currentOutfitArtifact(state)
  const flags = current?.snapshot.edit_flags
  const next = invalidate(state, 'photoEdited')
  const snapshot = {
    ...result.snapshot,
    root_photo_id: state.avatarId,
    edit_flags: { ...(isRecord(flags) && flags), [targetOf(result.snapshot.edit_target)]: true },
  }
  return { ...next, artifacts: { ...next.artifacts, outfit: { ...result, snapshot } }, photoEditPrevious: current }
}

/** The original photo, followed by its edits up to this one; undefined when the chain is broken. */
function editChain(id: string, photos: readonly PhotoAsset[]): PhotoAsset[] | undefined {
  const chain: PhotoAsset[] = []
  for (let next: string | undefined = id; next !== undefined; next = chain[0]?.photo_edit?.reference_id) {
    const photo = photos.find(asset => asset.id === next)
    if (!photo || chain.includes(photo) || chain.length > MOST_EDITS) return undefined
    chain.unshift(photo)
  }
  return chain[0]?.kind === 'photo' && chain.length > 1 ? chain : undefined
}

/** Restores the edits of a chosen photo from the user's library, so that they can be undone. */
export function rebuildPhotoEditChain(state: WorkflowState, photos: readonly PhotoAsset[]): WorkflowState {
  const [root, ...edits] = (state.avatarMode === 'image' && editChain(state.avatarId, photos)) || []
  if (!root) return state
  const flags: Partial<Record<PhotoEditTarget, true>> = {}
  const steps = edits.map(({ id, name, created_at, photo_edit }): WorkflowArtifact => {
    const target = targetOf(photo_edit?.edit_target)
    flags[target] = true
    return {
      id,
      kind: 'outfit',
      label: name,
      demo: false,
      downloadable: true,
      createdAt: timeText(created_at),
      snapshot: {
        reference_id: photo_edit?.reference_id,
        root_photo_id: root.id,
        edit_target: target,
        edit_flags: { ...flags },
      },
    }
  })
  const next = invalidate(state, 'photoEditsRebuilt')
  return {
    ...next,
    avatarId: root.id,
    artifacts: { ...next.artifacts, outfit: steps.at(-1) },
    photoEditPrevious: steps.at(-2),
  }
}
