import { type AsyncRouteComponent, lazyRouteComponent } from '@tanstack/react-router'
import type { ModePageProps } from '#ui/creation/pieces/layout/creation-mode-page.tsx'

/** A lazily loaded screen with what its route hands to it; another `key` draws it anew. */
export function screen<Props extends object>(
  Screen: AsyncRouteComponent<Props>,
  useProps: () => Props & { key?: string },
): AsyncRouteComponent<object> {
  function Route() {
    const { key, ...props } = useProps()
    return <Screen key={key} {...(props as Props)} />
  }
  // Gone once the code is there, so it can't be copied.
  return Object.defineProperty(Route, 'preload', { get: () => Screen.preload })
}

const CreationModePage = lazyRouteComponent(
  () => import('#ui/creation/pieces/layout/creation-mode-page.tsx'),
  'CreationModePage',
)

/** A screen that works on a project of one of these modes; the first is opened when another is active. */
export function ofMode(
  modes: ModePageProps['modes'],
  Screen: AsyncRouteComponent<object>,
): AsyncRouteComponent<object> {
  const Route = () => (
    <CreationModePage modes={modes}>
      <Screen />
    </CreationModePage>
  )
  const preload = () => Promise.all([CreationModePage.preload?.(), Screen.preload?.()]).then(() => {})
  return Object.assign(Route, { preload })
}

const CreationHome = lazyRouteComponent(() => import('../shell/creation-home.tsx'), 'CreationHome')

/** The first route. The router waits for a screen's code before it draws anything, the sign-in screen too: not for this one's. */
export const HomeScreen = () => <CreationHome />
export const loadHomeScreen = () => CreationHome.preload?.()
