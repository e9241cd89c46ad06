/*
 * Builds the list of plugin rows that make up one adviser's agent. The helper turns a short id
 * into a row with a built-in plugin name; the exported function lists the shared rows, then the
 * caller's `own` rows, and ends with a nested group for compaction.
 */
import { builtIn } from '#common/agent/names.ts'
import type { PresetRow } from '#platform/agent/contract.ts'

/**
 * `more` is spread before `name`, so the prefixed name replaces the bare one: id `present` with
 * name `tool-present` keeps its id and gets `builtIn('vav-tool-present')`.
 */
const row = (id: string, config?: unknown, more?: { name?: string; disabled?: boolean }): PresetRow => ({
  id,
  ...more,
  name: builtIn(`vav-${more?.name ?? id}`),
  ...(config !== undefined && { config }),
})

/** The plugins of the advisers that a shop owner talks to; `own` are those of a single adviser. */
export function adviserRows({
  persona,
  skills,
  platform,
  own = [],
}: {
  /** The adviser's persona prompt. */
  persona: string
  /** The folder of the adviser's skills. */
  skills: string
  platform: NodeJS.Platform
  own?: readonly PresetRow[]
}): PresetRow[] {
  // Of the two shell rows exactly one is enabled: tool-pwsh on win32, tool-bash elsewhere.
  const windows = platform === 'win32'
  return [
    row('persona', { prefix: persona, complete: false, includeRuntimeContext: true }),
    row('agent-instructions', { maxBytes: 65_536 }),
    row('time-context'),
    row('tool-bash', undefined, { disabled: windows }),
    row('tool-pwsh', undefined, { disabled: !windows }),
    row('tool-fs'),
    row('tool-fs-search', { sampleOverCapGlobResults: false }),
    row('tool-jobs'),
    row('skill-filesystem', { bundledSkillDir: skills }),
    row('tool-skill'),
    row('tool-web', { fetch: true, searchTimeoutMs: 60_000 }),
    row('tool-ask-user'),
    row('tool-todo', { allowParallelInProgress: false }),
    row('present', undefined, { name: 'tool-present' }),
    ...own,
    {
      id: 'compaction',
      plugins: [
        row('compaction-basic'),
        row('command-compact'),
        row(
          'tool-result-pruner',
          { thresholdChars: 8192, headChars: 4096, tailChars: 1024 },
          { name: 'compaction-tool-result-pruner' },
        ),
      ],
    },
  ]
}
