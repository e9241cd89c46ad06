import { getRouteApi, useNavigate } from '@tanstack/react-router'
import { lazy, Suspense, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type HostMessage, type PageMessage, postToFrame, readFrameMessage } from '#common/posters/frame.ts'
import { posterScenes, posterSteps } from '#common/posters/places.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Dialog, DialogContent, DialogHeader, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { responseTo } from './answers.ts'
import './posters.css'

const BrandImageManager = lazy(async () => {
  const { BrandImageManager } = await import('#ui/packaging/index.ts')
  return { default: BrandImageManager }
})

const route = getRouteApi('/poster/$scene/$step')

const pageAddress = () => new URL('poster/workspace.html', window.location.href).href

const placeOf = (args: unknown) => {
  const { scene, step } = isRecord(args) ? args : ({} as PlainRecord)
  const place = { scene: posterScenes.find(id => id === scene), step: posterSteps.find(id => id === step) }
  return place.scene && place.step ? { scene: place.scene, step: place.step } : null
}

/**
 * "海报获客": shows the poster page in a frame and answers it. Everything that the user has made, paid posters too, lives
 * in that frame's memory: it stays the same one until another user is signed in.
 */
export function PosterWorkspaceHost() {
  const { scene, step } = route.useParams()
  const navigate = useNavigate()
  const { user, generation } = useSession()
  const ownerId = user?.id
  const frame = useRef<HTMLIFrameElement>(null)
  const [libraryOf, setLibraryOf] = useState<string | null>(null)

  const tell = useCallback((message: HostMessage) => {
    const page = frame.current?.contentWindow
    if (page) postToFrame(page, message, window.location)
  }, [])

  const place = useRef({ scene, step })
  const tellPlace = useCallback(() => {
    const { scene, step } = place.current
    const shown = placeOf({ scene, step })
    if (shown) tell({ type: 'route', ...shown })
  }, [tell])
  useLayoutEffect(() => {
    place.current = { scene, step }
    tellPlace()
  }, [scene, step, tellPlace])

  useEffect(() => {
    const account = ownerId === undefined ? null : { ownerId, generation }
    async function answer(request: PageMessage & { type: 'request' }) {
      const response = await responseTo({ account, bridge: getDesktopBridge, media: cloudApi }, request)
      if (response) tell(response)
    }
    function listen(event: MessageEvent) {
      const message = readFrameMessage<PageMessage>(event, frame.current?.contentWindow, window.location)
      switch (message?.type) {
        case 'ready':
          return tellPlace()
        case 'open-library':
          return setLibraryOf(ownerId ?? '')
        case 'position': {
          const params = placeOf(message.args)
          // The page has made the step its own entry of the history that the two share.
          return void (params && navigate({ to: '/poster/$scene/$step', params, replace: true }))
        }
        case 'request':
          return void answer(message)
      }
    }
    window.addEventListener('message', listen)
    return () => window.removeEventListener('message', listen)
  }, [ownerId, generation, navigate, tell, tellPlace])

  function closeLibrary() {
    setLibraryOf(null)
    tell({ type: 'library-closed' })
  }

  return (
    <>
      <iframe
        key={ownerId ?? 'signed-out'}
        ref={frame}
        className="poster-frame"
        title="海报获客创作区"
        src={pageAddress()}
        sandbox="allow-scripts allow-same-origin allow-downloads"
      />
      <Dialog open={libraryOf === (ownerId ?? '')} onOpenChange={open => open || closeLibrary()}>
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
