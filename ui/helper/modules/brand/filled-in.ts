import { ownModuleIds, type PageModule } from '../../chat/contract.ts'

/** Placeholders that the host replaces in this module's code, and modules from the page's loader. */

type Appearance = { id: string; name: string; gender: 'female' | 'male' }
export type Appearances = { default: string; items: readonly Appearance[] }

declare const __MORVIA_SKILL_LABELS_JSON__: Record<string, string>
declare const __MORVIA_APPEARANCES_JSON__: Appearances
declare const require: (id: string) => PageModule

export const skillLabels = __MORVIA_SKILL_LABELS_JSON__
export const appearances = __MORVIA_APPEARANCES_JSON__
export const pictures = {
  mark: '__MORVIA_MARK_DATA_URI__',
  adviser: '__MORVIA_AGENT_DATA_URI__',
  mentor: '__MORVIA_MENTOR_DATA_URI__',
}

/** Required while loading, so that the page leaves it to this module to install them. */
export const skillModule = require(ownModuleIds.skill)
export const modelsModule = require(ownModuleIds.models)
export const inventoryModule = require(ownModuleIds.inventory)
export const companions = ['@morvia/vav-mobile-entry', '@morvia/vav-mentor-entry', '@morvia/vav-mobile-export'].map(
  id => require(id),
)
