import type { PageContext } from '../chat/contract.ts'

const isSessionId = (value: string) => /^[A-Za-z0-9_-]{1,128}$/.test(value)

/** Opens the conversation named in the page's URL, which the phone sets. Only once, after loading. */
export function install(ctx: PageContext): void {
  const named = new URLSearchParams(location.search).getAll('morvia_session')
  const [sessionId] = named
  if (named.length !== 1 || sessionId === undefined || !isSessionId(sessionId)) return

  let state: 'waiting' | 'queued' | 'opened' = 'waiting'
  ctx.inject(['uiWorkspace', 'workspaces', 'sessions', 'layout'], scope => {
    if (state === 'opened') return
    state = 'waiting'
    const lists = [scope.use('workspaces').list, scope.use('sessions').list]
    const areReady = () => lists.every(list => list.getSnapshot().phase === 'ready')
    const stops = lists.map(list => scope.effect(() => list.subscribe(look)))

    function open() {
      if (state !== 'queued' || !scope.active) return
      if (!areReady()) {
        state = 'waiting'
        return
      }
      state = 'opened'
      for (const stop of stops) stop()
      scope.use('layout').beginNavigation()
      if (sessionId !== undefined) scope.use('uiWorkspace').openSession(sessionId)
    }
    /** Opens in a microtask, so that the store first finishes notifying its other listeners. */
    function look() {
      if (state !== 'waiting' || !areReady()) return
      state = 'queued'
      queueMicrotask(open)
    }
    look()
  })
}
