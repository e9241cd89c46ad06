import './hurry.ts'
import { createRoute } from '@tanstack/react-router'
import { AutoConfigPanel } from '#ui/creation/settings/auto-config-panel.tsx'
import { rootRoute } from '#ui/frame/root/root-route.tsx'
import { routeTree } from '#ui/frame/routes.tsx'
import { Desk } from './desk.tsx'

const DeskRoute = createRoute({ getParentRoute: () => rootRoute, path: '/desk', component: Desk })
const DefaultsRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/desk-defaults',
  component: () => (
    <>
      <Desk />
      <AutoConfigPanel />
    </>
  ),
})
routeTree.addChildren([...Object.values(routeTree.children ?? {}), DeskRoute, DefaultsRoute] as never)

// The router takes the routes as they are when it loads.
await import('#ui/main.tsx')
