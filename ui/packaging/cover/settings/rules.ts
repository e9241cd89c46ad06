import { isId, type PlainRecord } from '#common/checks.ts'
import type { BrandAsset, LibraryAsset } from '#common/creation/media.ts'
import { picturesOfCover } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { plainDocument } from '../rules.ts'

type Change = Partial<WorkflowState>

export type PictureOption = { id: string; name: string }

/**
 * The user's pictures that a cover can use. Those that are only on this machine are left out: the cloud doesn't know
 * their ids.
 */
export const pictureOptions = (brand: readonly BrandAsset[], assets: readonly LibraryAsset[]): PictureOption[] => [
  ...brand.map(({ asset_id, name }) => ({ id: asset_id, name: `${name} · 我的资料` })),
  ...assets.filter(({ id }) => isId(id)).map(({ id, name }) => ({ id, name })),
]

export type Pictures = {
  options: readonly PictureOption[]
  /** All lists of pictures have been read. */
  complete: boolean
}

/** Whether a picture is chosen that isn't among the options. */
export const isMissing = (id: string, options: Pictures['options']) =>
  isId(id) && !options.some(option => option.id === id)

export const photoOf = ({ coverDocument = plainDocument }: WorkflowState) => coverDocument.photo

/** Whether the person's picture is generated, instead of taken from the video. */
export function isPersonCustomised(state: WorkflowState): boolean {
  const { background, prompt, source_asset_id } = photoOf(state)
  return Boolean(background === true || prompt || source_asset_id || state.coverPhotoJobId)
}

const withPhoto = ({ coverDocument = plainDocument }: WorkflowState, photo: PlainRecord): Change => ({
  coverDocument: { ...coverDocument, photo },
})

export const changePhoto = (state: WorkflowState, change: PlainRecord) =>
  withPhoto(state, { ...photoOf(state), ...change })

export function takeOriginalFrame(state: WorkflowState): Change {
  const { prompt: _, source_asset_id: __, ...photo } = photoOf(state)
  return { ...withPhoto(state, { ...photo, background: false }), coverPhotoJobId: undefined }
}

/** The option that keeps the present cover's person. */
export const KEEP_PERSON = 'keep'

export const personSource = (state: WorkflowState) =>
  String(photoOf(state).source_asset_id ?? (state.coverPhotoJobId ? KEEP_PERSON : ''))

/** Whether the cover would be ordered with a picture that was deleted or replaced. */
export const usesGonePicture = (state: WorkflowState, { options, complete }: Pictures) =>
  complete && picturesOfCover(state).some(id => isMissing(id, options))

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
