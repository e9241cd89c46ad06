/*
 * Registers the mentor's agent preset with the host. Its plugins are the rows shared by the
 * advisers plus one runtime plugin of its own, with the persona text and the skill folder taken
 * from beside this module.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { MENTOR_PRESET } from '#common/agent/names.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { adviserRows } from '../adviser-rows.ts'

export const inject = ['agentPresets'] as const

/**
 * Resolves against this module's folder, so the working directory of the process doesn't matter.
 */
const place = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/** Adds the agent "Kessa老师 · IP 导师". */
export function apply(ctx: HostContext): void {
  ctx.effect(
    () =>
      ctx.use('agentPresets').register({
        id: MENTOR_PRESET,
        name: 'Kessa老师 · IP 导师',
        order: 1,
        description: '结合 IP 知识与我的上下文，提供咨询、内容创作、多模态和办公成果。',
        plugins: adviserRows({
          persona: readFileSync(place('./persona.md'), 'utf8'),
          skills: place('./skills'),
          platform: process.platform,
          own: [{ id: 'morvia-ip-mentor-runtime', name: '@morvia/vav-ip-mentor/runtime' }],
        }),
      }),
    'morvia: IP mentor preset',
  )
}
