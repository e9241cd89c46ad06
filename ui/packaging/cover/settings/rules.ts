import { isId, type PlainRecord } from '#common/checks.ts'
import type { BrandAsset, LibraryAsset } from '#common/creation/media.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { coverOfVideo } from '#ui/creation/model/requests/bodies.ts'
import { coverOrderFields, picturesOfCover } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { chooseTemplate, isPersonTemplate, plainDocument } from '../rules.ts'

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

/** The generated person of the shown cover, with what it was made of; undefined on another template. */
function personOfShown(state: WorkflowState) {
  const { snapshot = {} } = coverOfVideo(state) ?? {}
  if (snapshot.cover_recipe !== state.coverRecipe) return undefined
  const { coverDocument = plainDocument, coverPhotoJobId } = coverOrderFields(snapshot, [])
  return coverPhotoJobId ? { ...withPhoto(state, coverDocument.photo), coverPhotoJobId } : undefined
}

/** "人物定制" on the current template: the shown cover's person, or else a new one. */
export const takePerson = (state: WorkflowState): Change =>
  isPersonCustomised(state) ? {} : (personOfShown(state) ?? changePhoto(state, { background: true }))

/** "人物定制": on the current template if it supports that, else on the first that does and needs no picture. */
export function customisePerson(state: WorkflowState, templates: readonly StaticCoverTemplate[]): Change {
  const able = templates.filter(isPersonTemplate)
  const template =
    able.find(({ id }) => id === state.coverRecipe) ??
    able.find(({ image_slots = [] }) => image_slots.every(slot => slot.optional))
  if (!template) return {}
  const chosen = chooseTemplate(state, template)
  return { ...chosen, ...takePerson({ ...state, ...chosen }) }
}

export function takeOriginalFrame(state: WorkflowState): Change {
  const { prompt: _, source_asset_id: __, ...photo } = photoOf(state)
  return { ...withPhoto(state, { ...photo, background: false }), coverPhotoJobId: undefined }
}

/** The option that keeps the present cover's person. */
export const KEEP_PERSON = 'keep'

export const personSource = (state: WorkflowState) =>
  String(photoOf(state).source_asset_id ?? (state.coverPhotoJobId ? KEEP_PERSON : ''))

/** Whether there is a person to keep: that of the present settings, or of the shown cover. */
export const canKeepPerson = (state: WorkflowState) => Boolean(state.coverPhotoJobId || personOfShown(state))

/** Whether the cover would be ordered with a picture that was deleted or replaced. */
export const usesGonePicture = (state: WorkflowState, { options, complete }: Pictures) =>
  complete && picturesOfCover(state).some(id => isMissing(id, options))

/** An empty `id` takes the person from the video. */
export function choosePerson(state: WorkflowState, id: string): Change {
  const shown = personOfShown(state)
  if (id === KEEP_PERSON) return state.coverPhotoJobId ? {} : (shown ?? {})
  const { source_asset_id: _, ...photo } = photoOf(state)
  const chosen = withPhoto(state, id ? { ...photo, source_asset_id: id } : photo)
  // The picture of which the shown person was made brings this back, too.
  return id && deepEqual(chosen.coverDocument, shown?.coverDocument)
    ? { ...shown }
    : { ...chosen, coverPhotoJobId: undefined }
}

export function fillImageSlot({ coverImageAssets }: WorkflowState, slot: string, id: string): Change {
  const { [slot]: _, ...others } = coverImageAssets
  return { coverImageAssets: id ? { ...others, [slot]: id } : others }
}
