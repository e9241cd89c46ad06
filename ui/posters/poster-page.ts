import type { SessionScope } from '#common/account.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { type HostMessage, type PageMessage, postToFrame, readFrameMessage } from '#common/posters/frame.ts'
import { type PosterScene, type PosterStep, posterScenes, posterSteps } from '#common/posters/places.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { responseTo } from './answers.ts'

export type PosterPlace = { scene: PosterScene; step: PosterStep }
export type PosterPage = ReturnType<typeof createPosterPage>

/** The mounted screen that shows the page. */
type Screen = { element: HTMLElement; moved(place: PosterPlace): void; openLibrary(): void }

export const placeOf = (args: unknown): PosterPlace | null => {
  const { scene, step } = isRecord(args) ? args : ({} as PlainRecord)
  const place = { scene: posterScenes.find(id => id === scene), step: posterSteps.find(id => id === step) }
  return place.scene && place.step ? { scene: place.scene, step: place.step } : null
}

/** Whether the window's URL still is this place. */
const isAt = (place: PosterPlace | null) =>
  place !== null && window.location.hash === `#/poster/${place.scene}/${place.step}`

/**
 * The iframe with the poster page. The user's work, including paid posters, is in its memory, so the iframe is kept
 * alive while other screens are shown, and its orders continue.
 */
export function createPosterPage(account: SessionScope | null, shelf: () => HTMLElement | null) {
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

  async function answer(request: PageMessage & { type: 'request' }) {
    const response = await responseTo({ account, bridge: getDesktopBridge, media: cloudApi }, request)
    if (response) tell(response)
  }
  function listen(event: MessageEvent) {
    const message = readFrameMessage<PageMessage>(event, frame.contentWindow, window.location)
    switch (message?.type) {
      case 'ready':
        return void tellPlace()
      case 'open-library':
        return screen?.openLibrary()
      case 'position': {
        const moved = placeOf(message.args)
        // Ignored if the user has just navigated elsewhere: the page will follow that navigation.
        return void (moved && isAt(placeOf(message.from)) && screen?.moved(moved))
      }
      case 'request':
        return void answer(message)
    }
  }
  window.addEventListener('message', listen)

  return {
    tell,

    /** Moves the page into this screen. Returns the function that moves it back to the shelf. */
    show(next: Screen) {
      screen = next
      moveTo(next.element)
      return () => {
        screen = null
        const waiting = shelf()
        if (waiting?.isConnected && frame.isConnected) moveTo(waiting)
      }
    },

    /** Called when the window's URL has changed to this place. */
    goTo(next: PosterPlace | null) {
      place = next
      tellPlace()
    },

    end() {
      window.removeEventListener('message', listen)
      frame.remove()
    },
  }
}
