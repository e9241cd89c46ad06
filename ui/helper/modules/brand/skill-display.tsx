/*
 * Runs the page's skill module with two wrapped services, so that skill ids appear as labels both
 * among the input's candidates and in displayed calls. Both wrappers use the same `skillLabels`.
 */
import type { PageContext, PageServices, ToolViewProps } from '../../chat/contract.ts'
import { withServices } from '../../chat/primitives.ts'
import { skillLabels, skillModule } from './filled-in.ts'
import { labelledCall, labelledSource } from './skill-labels.ts'

/** Installs the page's skill module with Chinese names for the skills. */
export function installSkillDisplay(ctx: PageContext): void {
  const apply = (scope: PageContext) => {
    const inputTrigger = scope.use('inputTrigger')
    const slots = scope.use('slots')
    const register: PageServices['slots']['register'] = (place, Component) => {
      // Views for other tools, and registrations for other slots, are passed on untouched.
      if (place.name !== 'tool.call.toolview' || place.key !== 'skill') return slots.register(place, Component)
      const View = Component as unknown as (props: ToolViewProps) => React.ReactNode
      const Labelled = (props: ToolViewProps) => <View {...labelledCall(props, skillLabels)} />
      // Registered at the same place as the original view, which it renders inside.
      return slots.register(place, Labelled as unknown as typeof Component)
    }
    return skillModule.apply?.(
      withServices(scope, {
        slots: { ...slots, register },
        inputTrigger: {
          ...inputTrigger,
          registerSource: source => inputTrigger.registerSource(labelledSource(source, skillLabels)),
        },
      }),
    )
  }
  // Both services are requested here because `apply` uses them before the module runs.
  ctx.plugin(
    { inject: [...new Set([...(skillModule.inject ?? []), 'slots', 'inputTrigger'] as const)], apply },
    undefined,
  )
}
