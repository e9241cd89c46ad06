import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { invalidate } from '../../model/workflow/invalidation.ts'
import { currentOutfitArtifact, effectiveAvatarId } from '../../model/workflow/photo-edits.ts'
import type { WorkflowState } from '../../model/workflow/state.ts'
import { photoMaxBytes } from '../pictures/normalize-photo.ts'

/** Chooses another person: results that show the previous one are dropped, the dubbing stays. */
export const switchAvatar = (state: WorkflowState, avatarId: string): WorkflowState =>
  avatarId === effectiveAvatarId(state) ? state : { ...invalidate(state, 'avatarChosen'), avatarId }

/** Removes all references to a deleted asset from the workflow's settings. Results made with it stay. */
export function removeAssetReferences(state: WorkflowState, assetId: string): WorkflowState {
  return withoutCoverPhoto(withoutAvatar(state, assetId), assetId)
}

function withoutAvatar(state: WorkflowState, assetId: string): WorkflowState {
  const isPhoto = state.avatarMode === 'image'
  if (isPhoto && effectiveAvatarId(state) === assetId) return switchAvatar(state, '')
  const edited = currentOutfitArtifact(state)
  if (edited && state.avatarId === assetId) {
    // The edited photo can be used without its original.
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

type Needs = {
  assets(): Promise<readonly LibraryAsset[]>
  normalize(file: File): Promise<File>
  upload(kind: 'photo', name: string, file: File, scope: SessionScope): Promise<LibraryAsset>
  /** False once another account or project is open: the upload then stops. */
  holds(): boolean
}

const avatarKinds = ['photo', 'avatar']

/** Uploads a photo as a new avatar with a unique name. Returns undefined once `holds` is false. */
export async function savePhotoAvatar(
  { name, file, scope }: { name: string; file: File; scope: SessionScope },
  { assets, normalize, upload, holds }: Needs,
): Promise<LibraryAsset | undefined> {
  if (file.size > photoMaxBytes) throw new Error('照片不得超过10MB')
  const known = await assets()
  if (!holds()) return undefined
  if (known.some(asset => avatarKinds.includes(asset.kind) && asset.name === name))
    throw new Error('形象名称已存在，请更换名称')
  const photo = await normalize(file)
  if (!holds()) return undefined
  const saved = await upload('photo', name, photo, scope)
  return holds() ? saved : undefined
}

const MEBIBYTE = 1024 * 1024

/** The accepted file extensions. */
export const avatarVideoTypes = ['mp4', 'avi', 'mov', 'mkv', 'webm']
const ending = new RegExp(`\\.(?:${avatarVideoTypes.join('|')})$`, 'i')

/** Why this video file is refused, or undefined. `paired`: one of two cameras, with a larger limit. */
export function avatarVideoTrouble({ name, size }: Pick<File, 'name' | 'size'>, paired: boolean): string | undefined {
  if (!ending.test(name)) return '请选择支持的视频格式'
  if (size === 0) return '视频文件为空，请重新选择素材'
  if (paired) return size >= 1024 * MEBIBYTE ? '每份视频须小于1GB' : undefined
  return size > 256 * MEBIBYTE ? '素材不得超过 256MB' : undefined
}
