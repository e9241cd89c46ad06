/*
 * Gives the long-lived poster page a place on screen and keeps it in step with the route. The
 * URL's scene and step go to the page through `goTo`, and steps taken inside the page come back
 * through `moved` as a navigation. The page can also open the picture library, and is told when
 * that closes.
 */
import { getRouteApi, useNavigate } from '@tanstack/react-router'
import { lazy, Suspense, useLayoutEffect, useRef, useState } from 'react'
import { posterPlaceOf } from '#common/posters/places.ts'
import { Dialog, DialogContent, DialogHeader, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { posterPageOf } from './poster-page.ts'
import './posters.css'

/**
 * `lazy` needs a default export, so the named one is wrapped.
 */
const BrandImageManager = lazy(async () => {
  const { BrandImageManager } = await import('#ui/packaging/index.ts')
  return { default: BrandImageManager }
})

const route = getRouteApi('/poster/$scene/$step')

/** "海报获客": the screen that shows the user's poster page. */
export function PosterWorkspaceHost() {
  const { scene, step } = route.useParams()
  const navigate = useNavigate()
  const { user, generation } = useSession()
  const ownerId = user?.id
  // The initializer runs once for each mount, so this screen keeps its page even if the session
  // changes meanwhile.
  const [page] = useState(() => posterPageOf(ownerId === undefined ? null : { ownerId, generation }))
  const element = useRef<HTMLDivElement>(null)
  const [library, setLibrary] = useState({ isOpen: false, category: '' })

  // The cleanup moves the iframe back to the shelf. It must be a layout effect: its cleanup runs
  // before React removes `element`, while the iframe is still in the document and can be moved
  // without a reload.
  useLayoutEffect(() => {
    if (!element.current) return
    return page.show({
      element: element.current,
      // Replaces the entry, as the iframe has already added one for this step to the shared history.
      moved: params => void navigate({ to: '/poster/$scene/$step', params, replace: true }),
      openLibrary: category => setLibrary({ isOpen: true, category }),
    })
  }, [page, navigate])
  useLayoutEffect(() => page.goTo(posterPlaceOf({ scene, step })), [page, scene, step])

  function closeLibrary() {
    // The category stays as it was; only the open flag changes.
    setLibrary({ ...library, isOpen: false })
    page.tell({ type: 'library-closed' })
  }

  return (
    <>
      <div ref={element} className="poster-place" />
      <Dialog open={library.isOpen} onOpenChange={open => open || closeLibrary()}>
        <DialogContent className="poster-library" aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>我的资料 · 图片</DialogTitle>
          </DialogHeader>
          <Suspense fallback={<LoadingFace />}>
            <BrandImageManager category={library.category} />
          </Suspense>
        </DialogContent>
      </Dialog>
    </>
  )
}
