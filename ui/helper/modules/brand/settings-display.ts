/*
 * Alters what the model settings and the plugin list register in the page's slots. Both installers
 * hand `installWith` a function that builds a replacement for `register`, and the module then runs
 * against that replacement.
 */
import type { PageContext, PageModule, PageServices, SlotProps } from '../../chat/contract.ts'
import { withServices } from '../../chat/primitives.ts'
import { inventoryModule, modelsModule } from './filled-in.ts'
import { labelledPlugins } from './plugin-labels.ts'

type Slots = PageServices['slots']

/** Installs a module of the page whose registrations first pass through `change`. */
function installWith(ctx: PageContext, module: PageModule, change: (slots: Slots) => Slots['register']): void {
  const apply = (scope: PageContext) => {
    const slots = scope.use('slots')
    // `change` receives the real `slots`, so the replacement can still forward to the original
    // `register`.
    return module.apply?.(withServices(scope, { slots: { ...slots, register: change(slots) } }))
  }
  ctx.plugin({ inject: [...new Set([...(module.inject ?? []), 'slots'] as const)], apply }, undefined)
}

/** The model settings without the runtime's own announcement. */
export const installModelsDisplay = (ctx: PageContext) =>
  installWith(ctx, modelsModule, slots => (place, Component) => {
    // Both name and id must match; other onboarding entries are registered normally.
    const isNotice = place.name === 'settings.onboarding' && place.id === 'welcome-notice'
    return isNotice ? () => {} : slots.register(place, Component)
  })

/** The list of plugins with Chinese texts. */
export const installInventoryDisplay = (ctx: PageContext) =>
  installWith(ctx, inventoryModule, slots => (place, Component) => {
    // Taken out of `place` so that the wrapper below calls the original function and not itself.
    const { inject } = place
    if (place.name !== 'settings.plugins.tab' || place.id !== 'all' || !inject) return slots.register(place, Component)
    const labelled = () => {
      const given = inject() as Partial<SlotProps['settings.plugins.tab']>
      const { list } = given
      // Wraps the function, not its result: nothing is fetched until the tab asks for its list.
      return { ...given, ...(list && { list: async () => labelledPlugins(await list()) }) }
    }
    return slots.register({ ...place, inject: labelled as unknown as typeof inject }, Component)
  })
