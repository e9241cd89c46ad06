import type { CandidateSource, PageContext, PageServices, ToolViewProps } from '../../chat/contract.ts'
import { rankByName, withServices } from '../../chat/primitives.ts'
import { skillLabels, skillModule } from './filled-in.ts'

const labelOf = (name: unknown) =>
  typeof name === 'string' && Object.hasOwn(skillLabels, name) ? skillLabels[name] : undefined

/** All skills of a source by their labels; the user's words are held against those. */
export const labelledSource = (source: CandidateSource): CandidateSource => ({
  async candidates(session, request) {
    const candidates = await source.candidates(session, { ...request, query: '' })
    if (request.signal.aborted) return []
    const labelled = candidates.map(candidate => {
      const label = labelOf(candidate.name)
      return label ? { ...candidate, label } : candidate
    })
    return rankByName(labelled, request.query)
  },
})

/** The call of a skill as it is shown: the label in place of the id. What is stored never changes. */
export function labelledCall(props: ToolViewProps): ToolViewProps {
  const { phase, block } = props
  if (phase === 'preparing') return props
  const relabelled = (argsRaw: string) => {
    try {
      const given = JSON.parse(argsRaw)
      const label = labelOf(given?.name)
      return label ? JSON.stringify({ ...given, name: label }) : null
    } catch {
      return null
    }
  }
  if (block.kind === 'settled') {
    const argsRaw = relabelled(block.call.argsRaw)
    return argsRaw === null ? props : { ...props, block: { ...block, call: { ...block.call, argsRaw } } }
  }
  const argsRaw = relabelled(block.argsRaw)
  return argsRaw === null ? props : { ...props, block: { ...block, argsRaw } }
}

/** Installs the page's skill module with Chinese names for the skills. */
export function installSkillDisplay(ctx: PageContext): void {
  const apply = (scope: PageContext) => {
    const inputTrigger = scope.use('inputTrigger')
    const slots = scope.use('slots')
    const register: PageServices['slots']['register'] = (place, Component) => {
      if (place.name !== 'tool.call.toolview' || place.key !== 'skill') return slots.register(place, Component)
      const View = Component as unknown as (props: ToolViewProps) => React.ReactNode
      const Labelled = (props: ToolViewProps) => <View {...labelledCall(props)} />
      return slots.register(place, Labelled as unknown as typeof Component)
    }
    return skillModule.apply?.(
      withServices(scope, {
        slots: { ...slots, register },
        inputTrigger: {
          ...inputTrigger,
          registerSource: source => inputTrigger.registerSource(labelledSource(source)),
        },
      }),
    )
  }
  ctx.plugin(
    { inject: [...new Set([...(skillModule.inject ?? []), 'slots', 'inputTrigger'] as const)], apply },
    undefined,
  )
}
