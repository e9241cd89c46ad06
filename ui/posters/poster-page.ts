import type { SessionScope } from '#common/account.ts'
import { type HostMessage, type PageMessage, postToFrame, readFrameMessage } from '#common/posters/frame.ts'
import { type PosterPlace, type PosterScene, posterPlaceOf } from '#common/posters/places.ts'
import { askFirst } from '#ui/creation/cloud/ask-first.tsx'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { askAtEnd } from '#ui/kit/session/question-at-end.ts'
import { responseTo } from './answers.ts'
import { createRelay } from './relay.ts'

type PosterPage = ReturnType<typeof createPosterPage>

/** The mounted screen that shows the page. */
type Screen = { element: HTMLElement; moved(place: PosterPlace): void; openLibrary(category: string): void }

/** Whether the window's URL still is this place. */
const isAt = (place: PosterPlace | null) =>
  place !== null && window.location.hash === `#/poster/${place.scene}/${place.step}`

/** The element outside the components that holds the page while no screen shows it. */
function createShelf(): HTMLElement {
  const shelf = document.createElement('div')
  shelf.className = 'poster-shelf'
  shelf.inert = true
  return document.body.appendChild(shelf)
}

/**
 * The iframe with the poster page. The user's work, including paid posters, is in its memory, so the iframe is kept
 * alive while other screens are shown, and its orders continue. It also outlives a session that the cloud has ended.
 */
function createPosterPage(owner: SessionScope | null, onEnd: () => void) {
  const shelf = createShelf()
  const frame = document.createElement('iframe')
  frame.className = 'poster-frame'
  frame.title = '海报获客创作区'
  frame.sandbox.add('allow-scripts', 'allow-same-origin', 'allow-downloads')
  frame.src = new URL('poster/workspace.html', window.location.href).href
  let screen: Screen | null = null
  let place: PosterPlace | null = null

  /** `moveBefore` keeps the iframe's page; any other way to move it in the DOM would reload it. */
  function moveTo(parent: HTMLElement) {
    if (frame.isConnected && 'moveBefore' in parent) parent.moveBefore(frame, null)
    else parent.append(frame)
  }
  function tell(message: HostMessage) {
    if (frame.contentWindow) postToFrame(frame.contentWindow, message, window.location)
  }
  const tellPlace = () => place && tell({ type: 'route', ...place })

  const relay = createRelay<PageMessage & { type: 'request' }>({
    account: owner,
    async send(request, account) {
      const response = await responseTo({ account, bridge: getDesktopBridge, media: cloudApi }, request)
      if (response) tell(response)
    },
    refuse({ id, args }) {
      const isOrder = args.action === 'generate'
      if (isOrder) tell({ type: 'response', id, error: '登录中断，海报没有提交', status: 409 })
      return isOrder
    },
    interrupted: () => tell({ type: 'interrupted' }),
    end,
  })
  function listen(event: MessageEvent) {
    const message = readFrameMessage<PageMessage>(event, frame.contentWindow, window.location)
    switch (message?.type) {
      case 'ready':
        return void tellPlace()
      case 'open-library':
        return screen?.openLibrary(message.category)
      case 'notice':
        return void ((screen && message.isShown) || toast.warning(message.text, { description: message.about }))
      case 'position': {
        const moved = posterPlaceOf(message.args)
        // Ignored if the user has just navigated elsewhere: the page will follow that navigation.
        return void (moved && isAt(posterPlaceOf(message.from)) && screen?.moved(moved))
      }
      case 'request':
        return relay.take(message)
    }
  }
  /** The page's own answer to whether it may be closed: the browser ignores what a sandboxed frame says. */
  const hasUnsavedWork = () =>
    frame.contentWindow?.dispatchEvent(new Event('beforeunload', { cancelable: true })) === false
  window.addEventListener('message', listen)
  const stopAsking = askAtEnd(hasUnsavedWork, '请先下载或清空“海报获客”里的内容')
  const unsubscribe = getDesktopBridge().onSessionChanged(relay.follow)

  function end() {
    unsubscribe()
    stopAsking()
    window.removeEventListener('message', listen)
    frame.remove()
    shelf.remove()
    onEnd()
  }

  return {
    tell,
    end,
    scene: () => place?.scene,
    belongsTo: (account: SessionScope | null) => account?.ownerId === owner?.ownerId,
    hasUnsavedWork,

    /** Moves the page into this screen. Returns the function that moves it back to the shelf. */
    show(next: Screen) {
      screen = next
      moveTo(next.element)
      return () => {
        screen = null
        if (frame.isConnected) moveTo(shelf)
      }
    },

    /** Called when the window's URL has changed to this place. */
    goTo(next: PosterPlace | null) {
      place = next
      tellPlace()
    },
  }
}

let page: PosterPage | null = null

/** The account's poster page as it was left, or a new one. */
export function posterPageOf(account: SessionScope | null): PosterPage {
  if (!page?.belongsTo(account)) page?.end()
  page ??= createPosterPage(account, () => {
    page = null
  })
  return page
}

/** The workshop that the user has opened last, or the one to begin with. */
export const lastPosterScene = (): PosterScene => page?.scene() ?? 'remake'

/** Asks before a sign-out would lose posters; false if the user stays. */
export const mayEndPosters = async (): Promise<boolean> =>
  !page?.hasUnsavedWork() ||
  askFirst({
    title: '海报里有未保存的内容',
    text: '退出登录后，海报的资料和文字会丢失。做好的海报可以先下载。',
    confirmLabel: '仍要退出',
    destructive: true,
  })
