import type { BrandImageCategory } from '#common/bridge/records.ts'
import type { MaterialRole, ModelCapabilities } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { hasExtraPortrait } from '#ui/creation/model/form/models.ts'

/** The modes that copy a video. */
export type ReplicaMode = 'motion' | 'omni'

/** How many pictures the model accepts; some accept fewer beside a video. */
export const pictureLimit = ({ video }: Pick<CreationForm, 'video'>, capabilities?: ModelCapabilities): number =>
  (video ? capabilities?.videoImageLimit : undefined) ?? capabilities?.imageLimit ?? 1

/** How many pictures are in use, including a person of the platform. */
export const usedPictures = (form: CreationForm, capabilities?: ModelCapabilities): number =>
  form.refs.length + (capabilities && hasExtraPortrait(form, capabilities) ? 1 : 0)

/** The purpose of a new picture: the first wish that the model allows, else its first option. */
export const roleFor = (allowed: readonly MaterialRole[], ...wishes: (MaterialRole | undefined)[]): MaterialRole =>
  wishes.find(role => role && allowed.includes(role)) ?? allowed[0] ?? 'person'

export const brandImageRoles: Partial<Record<BrandImageCategory, MaterialRole>> = {
  product: 'product',
  ip: 'person',
  store: 'background',
  logo: 'prop',
  qr: 'prop',
}
