/*
 * Connects the names that profiles and presets use with the plugins that ship with the runtime.
 * builtIns holds the code, while base and the standard preset refer to it only by name, through
 * builtIn. That lets a package in the profile's folder take the place of a built-in one, since the
 * package lookup tries the folder first. A name that is found in neither place fails when it is
 * loaded.
 */
import type { ConfigShape } from '#common/agent/context.ts'
import { permissionPresets } from '#common/agent/events.ts'
import { builtIn } from '#common/agent/names.ts'
import type { AgentPreset, HostPlugin, PresetRow } from '../contract.ts'
import { ownKeyProvider } from '../model/providers.ts'
import { skillFilesystem, skillService, toolSkill } from '../skills/plugins.ts'
import { toolBash, toolJobs, toolPwsh } from '../tools/commands.ts'
import { attachments } from '../tools/files/attachments.ts'
import { toolFs } from '../tools/files/plugin.ts'
import { toolFsSearch } from '../tools/files/search.ts'
import { agentInstructions, persona, timeContext, toolWorkspaceDependencies } from '../tools/prompt.ts'
import { toolAskUser, toolPresent, toolTodo } from '../tools/talk.ts'
import { toolWeb, webSearchProvider } from '../tools/web.ts'

/** A placeholder for plugins that profiles and presets name, but whose work the runtime or the page does itself. */
const empty = (name: string): HostPlugin => ({ name, apply() {} })

/**
 * These ids feed both builtIns and base, so adding one here registers the plugin and mounts it.
 * The plugin does nothing in the host; its entry makes the loader include the matching page
 * script, such as vav-client-ui-skill.js.
 */
const pageModules = ['ui-skill', 'ui-settings-models', 'ui-settings-plugin-inventory']

/**
 * The runtime's built-in plugins by the short name of their package (`vav-persona`). Heavy libraries are imported at
 * their first use.
 */
// biome-ignore lint/suspicious/noExplicitAny: each plugin knows its own settings
export const builtIns: Readonly<Record<string, HostPlugin<any>>> = {
  'vav-llm-deepseek-api-key': ownKeyProvider,
  'vav-skills': skillService,
  'vav-attachments': attachments,
  'vav-web-search-deepseek': webSearchProvider,
  'vav-persona': persona,
  'vav-time-context': timeContext,
  'vav-agent-instructions': agentInstructions,
  'vav-tool-bash': toolBash,
  'vav-tool-pwsh': toolPwsh,
  'vav-tool-jobs': toolJobs,
  'vav-tool-fs': toolFs,
  'vav-tool-fs-search': toolFsSearch,
  'vav-tool-web': toolWeb,
  'vav-skill-filesystem': skillFilesystem,
  'vav-tool-skill': toolSkill,
  'vav-tool-ask-user': toolAskUser,
  'vav-tool-todo': toolTodo,
  'vav-tool-present': toolPresent,
  'vav-tool-workspace-dependencies': toolWorkspaceDependencies,
  'vav-compaction-basic': empty('compaction-basic'),
  'vav-command-compact': empty('command-compact'),
  'vav-compaction-tool-result-pruner': empty('compaction-tool-result-pruner'),
  ...Object.fromEntries(pageModules.map(id => [`vav-client-${id}`, empty(id)])),
}

/** Mounted in every profile, before its bundles. */
export const base: { id: string; name: string; config?: unknown }[] = [
  { id: 'llm-deepseek', name: builtIn('vav-llm-deepseek-api-key') },
  { id: 'skills', name: builtIn('vav-skills') },
  { id: 'attachments', name: builtIn('vav-attachments') },
  { id: 'web-search', name: builtIn('vav-web-search-deepseek') },
  { id: 'tool-workspace-dependencies', name: builtIn('vav-tool-workspace-dependencies') },
  ...pageModules.map(id => ({ id, name: builtIn(`vav-client-${id}`) })),
]

/**
 * Read once at load, and used to enable exactly one of the two shells: pwsh on Windows, bash
 * everywhere else.
 */
const windows = process.platform === 'win32'
/**
 * The id must be the key in builtIns without its vav- prefix: tool-fs leads to vav-tool-fs. A
 * misspelt id is not noticed here.
 */
const row = (id: string, disabled = false): PresetRow => ({ id, name: builtIn(`vav-${id}`), disabled })

/**
 * Both shell rows are present on every system and differ only in their disabled flag. The
 * compaction plugins have keys in builtIns but no row here.
 */
const standardPlugins: PresetRow[] = [
  row('persona'),
  row('agent-instructions'),
  row('time-context'),
  row('tool-fs'),
  row('tool-fs-search'),
  row('tool-bash', windows),
  row('tool-pwsh', !windows),
  row('tool-jobs'),
  row('skill-filesystem'),
  row('tool-skill'),
  row('tool-web'),
  row('tool-ask-user'),
  row('tool-todo'),
  row('tool-present'),
]

/**
 * Only the plugin rows depend on the system; the id and the texts are the same everywhere.
 */
export const standard: AgentPreset = {
  id: 'standard',
  name: '生意帮手',
  order: 0,
  description: '聊经营、看数据、写文案、整理文件，日常的事都可以交给它。',
  plugins: standardPlugins,
}

export const GENERAL = 'general'
/** The runtime's own settings. */
export const generalSettings: ConfigShape = {
  permission: { type: 'text', enum: permissionPresets, default: 'workspace-write', label: '新对话的权限' },
  provider: { type: 'text', default: '', hidden: true },
  model: { type: 'text', default: '', hidden: true },
}
