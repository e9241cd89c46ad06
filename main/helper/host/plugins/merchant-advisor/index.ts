import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { builtIn } from '#common/agent/names.ts'
import type { HostContext, PresetRow } from '#platform/agent/index.ts'

export const inject = ['agentPresets'] as const

const place = (name: string) => fileURLToPath(new URL(name, import.meta.url))

const row = (id: string, config?: unknown, more?: { name?: string; disabled?: boolean }): PresetRow => ({
  id,
  ...more,
  name: builtIn(`vav-${more?.name ?? id}`),
  ...(config !== undefined && { config }),
})

/** The adviser works elsewhere than where its texts lie: it gets their places in full. */
const personaText = () =>
  readFileSync(place('./persona.md'), 'utf8').replaceAll('references/', () => place('./references/'))

export function advisorPlugins(platform: NodeJS.Platform): PresetRow[] {
  const windows = platform === 'win32'
  return [
    row('persona', { prefix: personaText(), complete: false, includeRuntimeContext: true }),
    row('agent-instructions', { maxBytes: 65_536 }),
    row('time-context'),
    row('tool-bash', undefined, { disabled: windows }),
    row('tool-pwsh', undefined, { disabled: !windows }),
    row('tool-fs'),
    row('tool-fs-search', { sampleOverCapGlobResults: false }),
    row('tool-jobs'),
    row('skill-filesystem', { bundledSkillDir: place('./skills') }),
    row('tool-skill'),
    row('tool-web', { fetch: true, searchTimeoutMs: 60_000 }),
    row('tool-ask-user'),
    row('tool-todo', { allowParallelInProgress: false }),
    row('present', undefined, { name: 'tool-present' }),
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

/** Adds "Corvane · 生意参谋" to those whom one can talk to. */
export function apply(ctx: HostContext): void {
  ctx.use('agentPresets').register({
    id: 'morvia-corvane',
    name: 'Corvane · 生意参谋',
    order: 0,
    description: '用商业智慧与经营数据，为商户做经营诊断、财税与法律资料整理、营销策划、图文制作和客户复购。',
    plugins: advisorPlugins(process.platform),
  })
}
