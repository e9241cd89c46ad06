import './hurry.ts'
import { createRoute } from '@tanstack/react-router'
import { rootRoute } from '#ui/frame/root/root-route.tsx'
import { routeTree } from '#ui/frame/routes.tsx'
import { Desk } from './desk.tsx'

const DeskRoute = createRoute({ getParentRoute: () => rootRoute, path: '/desk', component: Desk })
routeTree.addChildren([...Object.values(routeTree.children ?? {}), DeskRoute] as never)

// The router takes the routes as they are when it loads.
await import('#ui/main.tsx')
