import { ownModuleIds, type PageModule } from '../../chat/contract.ts'

/** What the host fills into this module's text when it stages it, and what the page's loader gives. */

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

/** Modules that the page leaves to this one, because it asks for them while it is loaded. */
export const skillModule = require(ownModuleIds.skill)
export const modelsModule = require(ownModuleIds.models)
export const inventoryModule = require(ownModuleIds.inventory)
export const companions = ['@morvia/vav-mobile-entry', '@morvia/vav-mentor-entry', '@morvia/vav-mobile-export'].map(
  id => require(id),
)
