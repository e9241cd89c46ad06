import { Failure } from '#common/failure.ts'
import {
  type HostMessage,
  type PageMessage,
  type PosterAction,
  type PosterActions,
  postToFrame,
} from '#common/posters/frame.ts'
import type { PosterPlace } from '#common/posters/places.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { limits, pageName } from './state/scenes.ts'
import { state } from './state/state.ts'

/** Copies a workspace state without the pictures that are stored in the cloud. */
export const workspaceSnapshot = (value: unknown): unknown =>
  JSON.parse(
    JSON.stringify(value, (_name, part) => {
      if (!part?.artifact_id) return part
      const { src, ...rest } = part
      return rest
    }) ?? 'null',
  )

/** Whether the service has definitely refused. Any other failure leaves open whether the request was carried out. */
export const isRefused = (error: unknown): boolean => settlementBy(usualSettling, error) === 'refused'

export type Api = <Action extends PosterAction>(
  args: { action: Action } & PosterActions[Action]['takes'],
) => Promise<PosterActions[Action]['gives']>

/** Requests to the host window, which forwards them to the poster service or handles local pictures itself. */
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

  /** Settles the pending request; ignores a response that arrives after its timeout. */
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

/** The last place known to the host. */
let told: PosterPlace | null = null

export function hostIsAt(place: PosterPlace): void {
  told = place
}

/**
 * Tells the host to update its URL. Only sent after a change: repeating the current place could undo a navigation
 * that the user has just started in the host window.
 */
export function tellPosition(): void {
  const place = { scene: state.route, step: pageName(state.step) }
  if (told?.scene === place.scene && told.step === place.step) return
  tellHost({ type: 'position', args: place, from: told })
  told = place
}
