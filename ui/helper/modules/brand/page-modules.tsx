/*
 * Installs three of the page's modules with altered services instead of altering the modules. Each
 * installer registers a plugin whose `apply` takes the real services from its scope, wraps the
 * registering functions, and runs the module's own `apply` with the wrapped set. What the module
 * registers thus passes through here first and is dropped, changed or forwarded as it is.
 */
import type { PageContext, PageModule, PageServices, SlotProps, ToolViewProps } from '../../chat/contract.ts'
import { withServices } from '../../chat/primitives.ts'
import { inventoryModule, modelsModule, skillLabels, skillModule } from './filled-in.ts'
import { labelledCall, labelledPlugins, labelledSource } from './labels.ts'

type Slots = PageServices['slots']

/** Installs one of the page's modules with a modified `register` function for slots. */
function installWith(ctx: PageContext, module: PageModule, change: (slots: Slots) => Slots['register']): void {
  // The services are fetched when the plugin is applied, and `register` is replaced on a copy, so
  // other users of `slots` are unaffected.
  const apply = (scope: PageContext) => {
    const slots = scope.use('slots')
    return module.apply?.(withServices(scope, { slots: { ...slots, register: change(slots) } }))
  }
  // 'slots' is added because `apply` uses it even if the module doesn't ask for it; the set
  // removes the duplicate if it does.
  ctx.plugin({ inject: [...new Set([...(module.inject ?? []), 'slots'] as const)], apply }, undefined)
}

/** Installs the model settings without the runtime's welcome notice. */
export const installModelsDisplay = (ctx: PageContext) =>
  installWith(ctx, modelsModule, slots => (place, Component) => {
    const isNotice = place.name === 'settings.onboarding' && place.id === 'welcome-notice'
    // The notice is never registered; the empty function stands in for the result the module
    // expects back.
    return isNotice ? () => {} : slots.register(place, Component)
  })

/** Installs the list of plugins with Chinese texts. */
export const installInventoryDisplay = (ctx: PageContext) =>
  installWith(ctx, inventoryModule, slots => (place, Component) => {
    const { inject } = place
    // Without `inject` there is no list to wrap, so such a registration is forwarded like those
    // for other places.
    if (place.name !== 'settings.plugins.tab' || place.id !== 'all' || !inject) return slots.register(place, Component)
    const labelled = () => {
      const given = inject() as Partial<SlotProps['settings.plugins.tab']>
      const { list } = given
      // The labelling happens on each call of `list`, so a reloaded list is labelled as well. If
      // no `list` was given, none is added.
      return { ...given, ...(list && { list: async () => labelledPlugins(await list()) }) }
    }
    return slots.register({ ...place, inject: labelled as unknown as typeof inject }, Component)
  })

/** Installs the page's skill module with Chinese names for the skills. */
export function installSkillDisplay(ctx: PageContext): void {
  const apply = (scope: PageContext) => {
    const inputTrigger = scope.use('inputTrigger')
    const slots = scope.use('slots')
    const register: PageServices['slots']['register'] = (place, Component) => {
      if (place.name !== 'tool.call.toolview' || place.key !== 'skill') return slots.register(place, Component)
      const View = Component as unknown as (props: ToolViewProps) => React.ReactNode
      // Labels the props at render time, so the module's own view needs no knowledge of labels.
      const Labelled = (props: ToolViewProps) => <View {...labelledCall(props, skillLabels)} />
      return slots.register(place, Labelled as unknown as typeof Component)
    }
    return skillModule.apply?.(
      withServices(scope, {
        slots: { ...slots, register },
        inputTrigger: {
          ...inputTrigger,
          // Every source that the module registers is wrapped, whatever it is.
          registerSource: source => inputTrigger.registerSource(labelledSource(source, skillLabels)),
        },
      }),
    )
  }
  ctx.plugin(
    { inject: [...new Set([...(skillModule.inject ?? []), 'slots', 'inputTrigger'] as const)], apply },
    undefined,
  )
}
