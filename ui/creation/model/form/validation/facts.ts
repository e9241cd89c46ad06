import type { CreationModel, MaterialRole } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationForm } from '../form.ts'
import { followsReferenceVideo, hasExtraPortrait, usedMaterials } from '../models.ts'

/** What the rules look at. */
export function factsOf(mode: CreationMode, given: CreationForm, { capabilities }: CreationModel) {
  const form = { ...given, refs: usedMaterials(mode, given) }
  const extraPortrait = hasExtraPortrait(form, capabilities)
  const byRole = (role: MaterialRole) => form.refs.filter(material => material.role === role)
  return {
    mode,
    form,
    capabilities,
    refs: form.refs,
    byRole,
    extraPortrait,
    /** How many pictures a prompt can name. */
    pictures: form.refs.length + (extraPortrait ? 1 : 0),
    follows: followsReferenceVideo(mode, form, capabilities),
  }
}

export type Facts = ReturnType<typeof factsOf>

/** The sentences whose conditions hold. Every rule is a condition and its sentence, in the order in which users read them. */
export type Problems = readonly (string | false | undefined)[]

/** Whether a picture or video is neither too tall nor too wide for any model. */
export const hasUsualRatio = (width = 0, height = 0) => width > 0 && width / height >= 0.4 && width / height <= 2.5

const MEBIBYTE = 1024 * 1024
/** What isn't known isn't too large. */
export const isLarger = (bytes: number | undefined, limitMB: number) =>
  bytes !== undefined && bytes > limitMB * MEBIBYTE
