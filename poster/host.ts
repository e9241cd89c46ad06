import { Failure } from '#common/failure.ts'
import {
  type HostMessage,
  type PageMessage,
  type PosterAction,
  type PosterActions,
  type PosterPlace,
  postToFrame,
} from '#common/posters/frame.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { limits, pageName } from './state/scenes.ts'
import { state } from './state/state.ts'

/** A copy of a workspace state without the pictures that the cloud keeps anyway. */
export const workspaceSnapshot = (value: unknown): unknown =>
  JSON.parse(
    JSON.stringify(value, (_name, part) => {
      if (!part?.artifact_id) return part
      const { src, ...rest } = part
      return rest
    }) ?? 'null',
  )

/** The service refused for certain. After any other failure nobody knows whether something was made. */
export const isRefused = (error: unknown): boolean => settlementBy(usualSettling, error) === 'refused'

export type Api = <Action extends PosterAction>(
  args: { action: Action } & PosterActions[Action]['takes'],
) => Promise<PosterActions[Action]['gives']>

/** The page's only way to the poster service and to the host's local pictures. */
export function createRequests(post: (message: PageMessage) => void) {
  type Waiting = { resolve(value: unknown): void; reject(error: Error): void; timer: ReturnType<typeof setTimeout> }
  const waiting = new Map<string, Waiting>()

  const api: Api = args => {
    const sent = args.action === 'save' && 'state' in args ? { ...args, state: workspaceSnapshot(args.state) } : args
    return new Promise((resolve, reject) => {
      const id = crypto.randomUUID()
      const timer = setTimeout(() => {
        waiting.delete(id)
        reject(new Failure('本次请求连接超时，后台仍会处理，请勿重复提交'))
      }, limits.requestMs)
      waiting.set(id, { resolve: resolve as Waiting['resolve'], reject, timer })
      post({ type: 'request', id, args: sent })
    })
  }

  /** Hands a response to whoever waits for it. One that comes too late changes nothing. */
  function settle(response: HostMessage & { type: 'response' }): void {
    const request = waiting.get(response.id)
    if (!request) return
    clearTimeout(request.timer)
    waiting.delete(response.id)
    if ('error' in response) request.reject(new Failure(response.error, { status: response.status }))
    else request.resolve(response.value)
  }

  return { api, settle }
}

export const tellHost = (message: PageMessage) => postToFrame(window.parent, message, window.location)

export const { api, settle } = createRequests(tellHost)

/** What the host's address says, as far as the page knows. */
let told: PosterPlace | null = null

export function hostIsAt(place: PosterPlace): void {
  told = place
}

/**
 * Lets the host's address follow the page. It is told of moves only: repeating where the page stands could undo a move that
 * the user has just begun in the side navigation.
 */
export function tellPosition(): void {
  const place = { scene: state.route, step: pageName(state.step) }
  if (told?.scene === place.scene && told.step === place.step) return
  tellHost({ type: 'position', args: place, from: told })
  told = place
}
