import { isId, type PlainRecord } from '#common/checks.ts'
import type { BrandAsset, LibraryAsset } from '#common/creation/media.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { plainDocument } from '../rules.ts'

type Change = Partial<WorkflowState>

export type PictureOption = { id: string; name: string }

/** The user's pictures that a cover can take. One that lies only on this machine has no id that the cloud knows. */
export const pictureOptions = (brand: readonly BrandAsset[], assets: readonly LibraryAsset[]): PictureOption[] => [
  ...brand.map(({ asset_id, name }) => ({ id: asset_id, name: `${name} · 我的资料` })),
  ...assets.filter(({ id }) => isId(id)).map(({ id, name }) => ({ id, name })),
]

export const photoOf = ({ coverDocument = plainDocument }: WorkflowState) => coverDocument.photo

/** Whether the cloud makes the person's picture, and doesn't take the video's own frame. */
export function isPersonCustomised(state: WorkflowState): boolean {
  const { background, prompt, source_asset_id } = photoOf(state)
  return Boolean(background === true || prompt || source_asset_id || state.coverPhotoJobId)
}

/** Another way to make the picture puts the candidates of the old one away. */
const withPhoto = ({ coverDocument = plainDocument }: WorkflowState, photo: PlainRecord): Change => ({
  coverDocument: { ...coverDocument, photo },
  coverCandidateRoot: null,
})

export const changePhoto = (state: WorkflowState, change: PlainRecord) =>
  withPhoto(state, { ...photoOf(state), ...change })

export function takeOriginalFrame(state: WorkflowState): Change {
  const { prompt: _, source_asset_id: __, ...photo } = photoOf(state)
  return { ...withPhoto(state, { ...photo, background: false }), coverPhotoJobId: undefined }
}

/** Stands for the person of the present cover among the pictures. */
export const KEEP_PERSON = 'keep'

export const personSource = (state: WorkflowState) =>
  String(photoOf(state).source_asset_id ?? (state.coverPhotoJobId ? KEEP_PERSON : ''))

/** An empty `id` takes the person from the video. */
export function choosePerson(state: WorkflowState, id: string): Change {
  if (id === KEEP_PERSON) return {}
  const { source_asset_id: _, ...photo } = photoOf(state)
  return { ...withPhoto(state, id ? { ...photo, source_asset_id: id } : photo), coverPhotoJobId: undefined }
}

export function fillImageSlot({ coverImageAssets }: WorkflowState, slot: string, id: string): Change {
  const { [slot]: _, ...others } = coverImageAssets
  return { coverImageAssets: id ? { ...others, [slot]: id } : others }
}
