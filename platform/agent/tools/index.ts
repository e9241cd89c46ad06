import { builtIn } from '#common/agent/names.ts'
import type { HostPlugin, PresetRow } from '../contract.ts'
import { skillFilesystem, toolSkill } from '../skills/plugins.ts'
import { skillService } from '../skills/service.ts'
import { toolBash, toolJobs, toolPwsh } from './commands/plugins.ts'
import { attachments } from './files/attachments.ts'
import { toolFs } from './files/plugin.ts'
import { toolFsSearch } from './files/search.ts'
import { agentInstructions, persona, timeContext, toolWorkspaceDependencies } from './prompt/plugins.ts'
import { toolAskUser, toolPresent, toolTodo } from './talk/plugins.ts'
import { toolWeb } from './web/plugin.ts'
import { webSearchProvider } from './web/provider.ts'

/** The runtime itself keeps every talk within its model's window; presets name these three all the same. */
const always = (name: string): HostPlugin => ({ name, apply() {} })

/**
 * The runtime's built-in plugins by the short name of their package (`vav-persona`). What is heavy in one is imported
 * at its first use.
 */
// biome-ignore lint/suspicious/noExplicitAny: each plugin knows its own settings
export const builtInPlugins: Record<string, HostPlugin<any>> = {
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
  'vav-compaction-basic': always('compaction-basic'),
  'vav-command-compact': always('command-compact'),
  'vav-compaction-tool-result-pruner': always('compaction-tool-result-pruner'),
}

/** Mounted in every profile, before its bundles: services for all, such as `attachments` and `skills`. */
export const baseEntries: { id: string; name: string; config?: unknown }[] = [
  { id: 'skills', name: builtIn('vav-skills') },
  { id: 'attachments', name: builtIn('vav-attachments') },
  { id: 'web-search', name: builtIn('vav-web-search-deepseek') },
]

const windows = process.platform === 'win32'
const row = (id: string, disabled = false): PresetRow => ({ id, name: builtIn(`vav-${id}`), disabled })

/** The plugins of the preset `standard`, by full package name. */
export const standardPlugins: PresetRow[] = [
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
  row('tool-workspace-dependencies'),
]
