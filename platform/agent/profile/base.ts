/*
 * Gathers what a profile starts from: the built-in plugins by package name, the entries to mount,
 * the standard preset and the runtime's settings. The tools bring their own plugins and entries;
 * the provider for the user's key and the page modules are added here. An entry refers to its
 * plugin only by name, so each name in base needs its key in builtIns.
 */
import type { ConfigShape } from '#common/agent/context.ts'
import { permissionPresets } from '#common/agent/events.ts'
import { builtIn } from '#common/agent/names.ts'
import type { AgentPreset, HostPlugin } from '../contract.ts'
import { ownKeyProvider } from '../model/own-key.ts'
import { baseEntries, builtInPlugins, standardPlugins } from '../tools/index.ts'

/** Packages whose work is done in the page. */
const pageOnly = (name: string): HostPlugin => ({ name, apply() {} })

/**
 * Each id is used twice: ui-skill is the entry's id, and vav-client-ui-skill is its key in
 * builtIns.
 */
const pageModules = ['ui-skill', 'ui-settings-models', 'ui-settings-plugin-inventory']

// biome-ignore lint/suspicious/noExplicitAny: each plugin knows its own settings
export const builtIns: Readonly<Record<string, HostPlugin<any>>> = {
  ...builtInPlugins,
  'vav-llm-deepseek-api-key': ownKeyProvider,
  ...Object.fromEntries(pageModules.map(id => [`vav-client-${id}`, pageOnly(id)])),
}

/** What every profile mounts before its bundles. */
export const base = [
  { id: 'llm-deepseek', name: builtIn('vav-llm-deepseek-api-key') },
  ...baseEntries,
  ...pageModules.map(id => ({ id, name: builtIn(`vav-client-${id}`) })),
]

export const standard: AgentPreset = {
  id: 'standard',
  name: '生意帮手',
  order: 0,
  description: '聊经营、看数据、写文案、整理文件，日常的事都可以交给它。',
  plugins: standardPlugins,
}

export const GENERAL = 'general'
/** Settings of the runtime itself. */
export const generalSettings: ConfigShape = {
  permission: { type: 'text', enum: permissionPresets, default: 'workspace-write', label: '新对话的权限' },
  provider: { type: 'text', default: '', hidden: true },
  model: { type: 'text', default: '', hidden: true },
}
