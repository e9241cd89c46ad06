import { getRouteApi, useNavigate } from '@tanstack/react-router'
import { lazy, Suspense, useLayoutEffect, useRef, useState } from 'react'
import { Dialog, DialogContent, DialogHeader, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { createPosterPage, placeOf } from './poster-page.ts'
import { usePosterShelf } from './poster-shelf.tsx'

const BrandImageManager = lazy(async () => {
  const { BrandImageManager } = await import('#ui/packaging/index.ts')
  return { default: BrandImageManager }
})

const route = getRouteApi('/poster/$scene/$step')

/** "海报获客": the screen that shows the session's poster page. */
export function PosterWorkspaceHost() {
  const { scene, step } = route.useParams()
  const navigate = useNavigate()
  const { user, generation } = useSession()
  const ownerId = user?.id
  const shelf = usePosterShelf()
  const element = useRef<HTMLDivElement>(null)
  const [library, setLibrary] = useState(false)

  useLayoutEffect(() => {
    if (!element.current) return
    const account = ownerId === undefined ? null : { ownerId, generation }
    shelf.page ??= createPosterPage(account, () => shelf.element)
    return shelf.page.show({
      element: element.current,
      // Replaces the entry, as the iframe has already added one for this step to the shared history.
      moved: params => void navigate({ to: '/poster/$scene/$step', params, replace: true }),
      openLibrary: () => setLibrary(true),
    })
  }, [shelf, ownerId, generation, navigate])
  useLayoutEffect(() => shelf.page?.goTo(placeOf({ scene, step })), [shelf, scene, step])

  function closeLibrary() {
    setLibrary(false)
    shelf.page?.tell({ type: 'library-closed' })
  }

  return (
    <>
      <div ref={element} className="poster-place" />
      <Dialog open={library} onOpenChange={open => open || closeLibrary()}>
        <DialogContent className="poster-library" aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>我的资料 · 图片</DialogTitle>
          </DialogHeader>
          <Suspense fallback={<LoadingFace />}>
            <BrandImageManager />
          </Suspense>
        </DialogContent>
      </Dialog>
    </>
  )
}
