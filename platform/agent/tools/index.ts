import type { HostPlugin, PresetRow } from '../contract.ts'

/** The runtime's built-in plugins by the short name of their package (`vav-persona`). What is heavy in one is imported at its first use. */
// biome-ignore lint/suspicious/noExplicitAny: each plugin knows its own settings
export const builtInPlugins: Record<string, HostPlugin<any>> = {}

/** Mounted in every profile, before its bundles: services for all, such as `attachments` and `skills`. */
export const baseEntries: { id: string; name: string; config?: unknown }[] = []

/** The plugins of the preset `standard`, by full package name. */
export const standardPlugins: PresetRow[] = []
