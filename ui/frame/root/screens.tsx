import { type AsyncRouteComponent, lazyRouteComponent } from '@tanstack/react-router'
import type { ModePageProps } from '#ui/creation/pieces/layout/creation-mode-page.tsx'

/** A lazily loaded screen with the props that its route passes to it; another `key` remounts it. */
export function screen<Props extends object>(
  Screen: AsyncRouteComponent<Props>,
  useProps: () => Props & { key?: string },
): AsyncRouteComponent<object> {
  function Route() {
    const { key, ...props } = useProps()
    return <Screen key={key} {...(props as Props)} />
  }
  // A getter, since the router removes `preload` from the screen once its code is loaded.
  return Object.defineProperty(Route, 'preload', { get: () => Screen.preload })
}

const CreationModePage = lazyRouteComponent(
  () => import('#ui/creation/pieces/layout/creation-mode-page.tsx'),
  'CreationModePage',
)

/**
 * A screen for projects of these modes. If the active project has another mode, a project of the first one is opened.
 */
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

/**
 * The first route. The router renders nothing, not even the sign-in screen, until a route's code has loaded; this
 * component has none to wait for.
 */
export const HomeScreen = () => <CreationHome />
export const loadHomeScreen = () => CreationHome.preload?.()
