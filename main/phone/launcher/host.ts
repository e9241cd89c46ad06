import type { RemoteFailure, SessionPage } from '#common/agent/wire.ts'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'

/** A host method's value; a refusal is an error that carries the host's code as `remoteCode`. */
export type HostCall = (method: string, args: unknown, signal?: AbortSignal) => Promise<unknown>
export type RefusedCall = Error & { remoteCode?: RemoteFailure['code'] }

export type SessionFacts = { agentPreset?: unknown; title?: unknown }
/** A conversation in the host's list. */
export type ListedSession = {
  sessionId: string
  /** Either one marks a conversation that was started by an agent. */
  parentSessionId?: string | null
  origin?: string
  updatedAt: number
  running?: boolean
  projections?: { values?: SessionFacts }
}
export type Projections = { values: SessionFacts & { inbox?: Record<string, unknown> }; asOfSeq: number }
/** The order that the user has given the conversations on the phone. */
export type Marks = { archived: ReadonlySet<string>; pinned: readonly string[] }

/** The host's remote methods; they fail once the launcher's account or host has changed. */
export function createHost({
  rpc,
  current,
  manageConversations,
}: {
  rpc: HostCall
  current(): boolean
  manageConversations: boolean
}) {
  const ending = new AbortController()
  const check = () => {
    if (ending.signal.aborted || !current()) throw new Failure('登录已变化')
  }
  async function call<Value>(method: string, args: object): Promise<Value> {
    check()
    try {
      const value = await rpc(method, args, ending.signal)
      check()
      return value as Value
    } catch (error) {
      // A refusal of the host is final, also after a change of account.
      if ((error as RefusedCall).remoteCode === undefined) check()
      throw error
    }
  }

  return {
    check,
    close: () => ending.abort(),
    async sessions(): Promise<ListedSession[]> {
      const answer = await call<{ items?: ListedSession[] } | null>('session/list', { _request: {} })
      return (answer?.items ?? []).filter(isRecord)
    },
    /** Null for a conversation that is missing or whose log is damaged: neither can be continued. */
    projections: (sessionId: string) =>
      call<Projections | null>('session/projections', { request: { sessionId } }).catch((error: RefusedCall) => {
        if (error.remoteCode === 'session/damaged') return null
        throw error
      }),
    page: (sessionId: string, range: { throughSeq: number; beforeSeq?: number }) =>
      call<SessionPage>('session/page', {
        request: { address: { kind: 'session', sessionId }, ...range, maxMessages: 500 },
      }),
    async createSession(sessionId: string, agentPreset: string) {
      const { workspace } = await call<{ workspace: { workspaceId: string } }>('workspace/initializeDefault', {})
      return call<{ sessionId?: string; agentPreset?: string } | null>('session/create', {
        request: { sessionId, workspaceId: workspace.workspaceId, agentPreset },
      })
    },
    prompt: (sessionId: string, requestId: string, text: string) =>
      call<{ accepted?: unknown } | null>('session/prompt', {
        request: {
          requestId,
          sessionId,
          mode: 'queue',
          content: [{ type: 'text', text }],
          clientTimeZone: 'Asia/Shanghai',
        },
      }),
    /** Null where conversations are not managed. */
    async marks(): Promise<Marks | null> {
      if (!manageConversations) return null
      type Answer = { archivedSessionIds: string[]; pinnedSessionIds: string[] }
      const { archivedSessionIds, pinnedSessionIds } = await call<Answer>('morviaMobileConversations/read', {
        request: {},
      })
      return { archived: new Set(archivedSessionIds), pinned: pinnedSessionIds }
    },
  }
}

export type Host = ReturnType<typeof createHost>
