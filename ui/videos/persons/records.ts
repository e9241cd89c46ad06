import type { MaterialRole } from '#common/creation/models.ts'
import type { PlatformPortraitLook, PortraitPreset } from '#common/creation/persons.ts'
import type { CommerceBrief, Material } from '#ui/creation/model/form/form.ts'

/** A photo of a person as the screens hand it on; as a reference of a form it has a role, too. */
export type PortraitPhoto = Omit<Material, 'role'> & { role?: MaterialRole }

/** Who a brief's `presetId` names. */
export type ChosenPreset = PortraitPreset | Pick<PlatformPortraitLook, 'id' | 'name' | 'url'>

/** Somebody described in words, who is made with the video. */
export type PersonDescription = Pick<CommerceBrief, 'ethnicity' | 'gender' | 'age' | 'avatarDescription'>
