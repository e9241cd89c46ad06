import type { BrandImageCategory } from '#common/bridge/records.ts'
import type { MaterialRole, ModelCapabilities } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { hasExtraPortrait } from '#ui/creation/model/form/models.ts'

/** The modes that copy a video. */
export type ReplicaMode = 'motion' | 'omni'

/** How many pictures the model takes, fewer beside some videos. */
export const pictureLimit = ({ video }: Pick<CreationForm, 'video'>, capabilities?: ModelCapabilities): number =>
  (video ? capabilities?.videoImageLimit : undefined) ?? capabilities?.imageLimit ?? 1

/** How many of them are there: a person of the platform is one, too. */
export const usedPictures = (form: CreationForm, capabilities?: ModelCapabilities): number =>
  form.refs.length + (capabilities && hasExtraPortrait(form, capabilities) ? 1 : 0)

/** What a new picture is for: the first wish that the model allows, else what it allows first. */
export const roleFor = (allowed: readonly MaterialRole[], ...wishes: (MaterialRole | undefined)[]): MaterialRole =>
  wishes.find(role => role && allowed.includes(role)) ?? allowed[0] ?? 'person'

export const brandImageRoles: Partial<Record<BrandImageCategory, MaterialRole>> = {
  product: 'product',
  ip: 'person',
  store: 'background',
  logo: 'prop',
  qr: 'prop',
}
