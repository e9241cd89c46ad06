/*
 * Registers the merchant adviser as an agent preset, with its persona text and skills taken from
 * beside this module. The persona is read from disk synchronously while `apply` runs, so a later
 * edit to it shows only after another registration.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { HostContext, PresetRow } from '#platform/agent/contract.ts'
import { adviserRows } from '../adviser-rows.ts'

export const inject = ['agentPresets'] as const

/**
 * Resolves against this module's URL, so the working directory doesn't matter.
 */
const place = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/** Absolute paths, because the adviser's working folder isn't the one with its texts. */
const personaText = () =>
  readFileSync(place('./persona.md'), 'utf8').replaceAll('references/', () => place('./references/'))

export const advisorPlugins = (platform: NodeJS.Platform): PresetRow[] =>
  adviserRows({ persona: personaText(), skills: place('./skills'), platform })

/** Adds the agent "Corvane · 生意参谋". */
export function apply(ctx: HostContext): void {
  ctx.use('agentPresets').register({
    id: 'morvia-corvane',
    name: 'Corvane · 生意参谋',
    order: 0,
    description: '用商业智慧与经营数据，为商户做经营诊断、财税与法律资料整理、营销策划、图文制作和客户复购。',
    plugins: advisorPlugins(process.platform),
  })
}
