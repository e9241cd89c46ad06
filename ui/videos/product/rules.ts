import type { LibraryAsset } from '#common/creation/media.ts'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CommerceBrief, CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { commerceDurationChoices, subjectRole } from '#ui/creation/model/form/models.ts'
import type { PersonDescription, PortraitPhoto } from '../persons/index.ts'

/** What the user types about the store or the product, and what "我的资料" may fill in. */
export type BriefField = 'businessName' | 'address' | 'description'

/** A brief from before the director had these fields; nothing where it is complete. */
export function completeBrief(brief: CommerceBrief): CommerceBrief | undefined {
  const { businessName = '', address = '', offer = '', creativeType = '' } = brief
  if (brief.directorEnabled !== undefined) return undefined
  return { ...brief, directorEnabled: true, businessName, address, offer, creativeType }
}

/** How many more pictures there is room for; a person takes the place of the one before. */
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

/** A picture that was taken in, as the form holds it. */
export function toMaterial(asset: LibraryAsset, role: Material['role']): Material {
  const { id, name, url, width, height, size, format, expires_at } = asset
  return { id, name, url, width, height, size, format, expires_at, role }
}

type Change = Pick<CreationForm, 'commerce' | 'refs'>

/** One of the ready-made people. */
export const choosePreset = (form: CreationForm, presetId: string): Change => ({
  refs: withoutPerson(form),
  commerce: { ...form.commerce, avatarMode: 'image', presetId },
})

/** A real person's photo. */
export const choosePhoto = (form: CreationForm, photo: PortraitPhoto): Change => ({
  refs: [...withoutPerson(form), { ...photo, role: 'person' }],
  commerce: { ...form.commerce, avatarMode: 'image', presetId: '' },
})

/** Somebody described in words. */
export const choosePerson = (form: CreationForm, description: PersonDescription): Change => ({
  refs: withoutPerson(form),
  commerce: { ...form.commerce, ...description, avatarMode: 'custom', presetId: '' },
})

export const removePerson = (form: CreationForm): Change => choosePreset(form, '')

/** Another model keeps the length and the quality where it can. */
export function chooseModel({ duration, resolution }: CreationForm, { id, capabilities }: CreationModel) {
  const durations = commerceDurationChoices(capabilities)
  const { resolutions } = capabilities
  const [usual = durations[0] ?? duration] = [duration, 15].filter(seconds => durations.includes(seconds))
  const quality = resolutions.includes(resolution) ? resolution : (resolutions[0] ?? resolution)
  return { modelId: id, duration: usual, resolution: quality }
}
