import type { LibraryAsset } from '#common/creation/media.ts'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CommerceBrief, CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { commerceDurationChoices, subjectRole } from '#ui/creation/model/form/models.ts'
import type { PersonDescription, PortraitPhoto } from '../persons/index.ts'

/** The fields about the store or the product that the user types, and that "我的资料" may prefill. */
export type BriefField = 'businessName' | 'address' | 'description'

/** Completes a brief from before the director existed; undefined when nothing is missing. */
export function completeBrief(brief: CommerceBrief): CommerceBrief | undefined {
  const { businessName = '', address = '', offer = '', creativeType = '' } = brief
  if (brief.directorEnabled !== undefined) return undefined
  return { ...brief, directorEnabled: true, businessName, address, offer, creativeType }
}

/** How many more pictures the model accepts; a new person replaces the present one. */
export function remainingReferenceSlots({ refs, commerce }: CreationForm, limit = 9, forPerson = false): number {
  const subjects = refs.filter(({ role }) => role !== 'person').length
  if (forPerson) return Math.max(0, limit - subjects)
  const shown = commerce.avatarMode === 'image' ? refs.length - subjects + (commerce.presetId ? 1 : 0) : 0
  return Math.max(0, limit - subjects - shown)
}

export const subjectsOf = ({ refs }: CreationForm, mode: CreationMode) =>
  refs.filter(({ role }) => role === subjectRole(mode))
export const personOf = ({ refs }: CreationForm) => refs.find(({ role }) => role === 'person')
const withoutPerson = ({ refs }: CreationForm) => refs.filter(({ role }) => role !== 'person')

/** An uploaded picture, as the form stores it. */
export function toMaterial(asset: LibraryAsset, role: Material['role']): Material {
  const { id, name, url, width, height, size, format, expires_at } = asset
  return { id, name, url, width, height, size, format, expires_at, role }
}

type Change = Pick<CreationForm, 'commerce' | 'refs'>

/** Chooses a ready-made person. */
export const choosePreset = (form: CreationForm, presetId: string): Change => ({
  refs: withoutPerson(form),
  commerce: { ...form.commerce, avatarMode: 'image', presetId },
})

/** Chooses the photo of a real person. */
export const choosePhoto = (form: CreationForm, photo: PortraitPhoto): Change => ({
  refs: [...withoutPerson(form), { ...photo, role: 'person' }],
  commerce: { ...form.commerce, avatarMode: 'image', presetId: '' },
})

/** Adds pictures of the store or the product. A person's photo stays last, as when it is chosen again. */
export const addSubjects = (form: CreationForm, pictures: readonly Material[]): Pick<Change, 'refs'> => ({
  refs: [...withoutPerson(form), ...pictures, ...form.refs.filter(({ role }) => role === 'person')],
})

/** Chooses a person described in words. */
export const choosePerson = (form: CreationForm, description: PersonDescription): Change => ({
  refs: withoutPerson(form),
  commerce: { ...form.commerce, ...description, avatarMode: 'custom', presetId: '' },
})

export const removePerson = (form: CreationForm): Change => choosePreset(form, '')

/** Chooses another model. Duration and resolution are kept where it offers them. */
export function chooseModel({ duration, resolution }: CreationForm, { id, capabilities }: CreationModel) {
  const durations = commerceDurationChoices(capabilities)
  const { resolutions } = capabilities
  const [usual = durations[0] ?? duration] = [duration, 15].filter(seconds => durations.includes(seconds))
  const quality = resolutions.includes(resolution) ? resolution : (resolutions[0] ?? resolution)
  return { modelId: id, duration: usual, resolution: quality }
}
