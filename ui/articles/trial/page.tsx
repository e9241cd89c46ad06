/*
 * Mounts the growth page on its own in a browser, with a fake answering in place of the desktop
 * bridge. The fake is put on `window` before the first render, so it is in place when the page
 * starts asking. A router on hash history then takes `view` from the path and `article` and
 * `account` from the search part.
 */
import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  Outlet,
  RouterProvider,
} from '@tanstack/react-router'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import { holdRouter } from '#ui/kit/navigation.ts'
import { Toaster } from '#ui/kit/parts/index.ts'
import { WechatGrowthPage } from '../wechat-growth-page.tsx'
import { createFakeGrowth, type FakeGrowth } from '../tasks/fake-growth.ts'

declare global {
  interface Window {
    growthTrial: FakeGrowth
  }
}

const fake = createFakeGrowth()
window.growthTrial = fake
// The trial's address is no secure one.
crypto.randomUUID ??= () => `0-0-0-0-${Math.random().toString().slice(2)}`
Object.assign(window, { dovrelDesktop: { wechatGrowth: fake.answer, copyMentorReply: async () => {} } })

/** The page in a frame that leaves it as much room as the program does. */
const root = createRootRoute({
  component: () => (
    <div className="frame rail">
      <header className="title-bar" />
      <nav className="side" />
      <main className="work" style={{ display: 'flex', flexDirection: 'column', gap: 16, padding: 4 }}>
        <Outlet />
      </main>
      <Toaster />
    </div>
  ),
})
const growth = createRoute({
  getParentRoute: () => root,
  path: '/wechat-growth/$view',
  component: function Growth() {
    const { view } = growth.useParams()
    // Parameters that are absent become empty strings, so the page gets strings in either case.
    const { article = '', account = '' } = growth.useSearch() as { article?: string; account?: string }
    // A change of `view` or `article` changes the key and remounts the page with new state. A
    // change of `account` alone keeps the mounted one.
    return <WechatGrowthPage key={view + article} view={view} article={article} account={account} />
  },
})
const router = createRouter({ routeTree: root.addChildren([growth]), history: createHashHistory() })
holdRouter(router as never)

const place = document.getElementById('root')
if (place) createRoot(place).render(<RouterProvider router={router as never} />)
