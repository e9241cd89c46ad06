/*
 * Gives the phone four remote calls on the helper's conversations: reading the pinned and archived
 * marks, renaming, pinning and removing. The three that change something first go through
 * `validate`, which checks the request's shape and then the conversation itself. They answer with
 * the marks as they are after the change, so the phone needn't ask again.
 */
import { hasExactly, matches, type PlainRecord } from '#common/checks.ts'
import { isOrdinary, personaOf } from '#common/phone/calls.ts'
import { within } from '#common/waiting.ts'
import type * as platform from '#platform/agent/index.ts'

/** The host's interface for remote services. */
export type RemoteKit = Pick<typeof platform, 'TypertRemoteService' | 'Remote' | 'RemoteError'>

const READ_MS = 15_000

/**
 * Also used for the search switches, both for requests and for the keys of their stored file.
 */
export const isSessionId = matches(/^[A-Za-z0-9_-]{1,160}$/)

/** Lets the phone manage the list of the helper's conversations. */
export function mobileConversationsService({ TypertRemoteService, Remote, RemoteError }: RemoteKit) {
  const refusal = (message: string) => new RemoteError('gateway/bad-request', message)
  // Limits only the wait for the two lookups in `validate`; the changes themselves run without
  // this limit.
  const inTime = <Value>(read: Promise<Value>) =>
    within(READ_MS, read, () => new RemoteError('gateway/timeout', '暂时读不到对话，请稍后重试'))

  class MobileConversations extends TypertRemoteService {
    static readonly inject = ['sessionController', 'workspaceController', 'workspaceRegistry', 'typert'] as const

    constructor(ctx: platform.HostContext) {
      super(ctx, 'morviaMobileConversations')
    }

    /**
     * Copies both collections into plain arrays, so the answer doesn't hold the registry's own.
     */
    private marks() {
      const { pinnedSessionIds, archivedSessionIds } = this.ctx.use('workspaceRegistry')
      return { pinnedSessionIds: [...pinnedSessionIds], archivedSessionIds: [...archivedSessionIds] }
    }

    /** The requested conversation, if the phone may access it. */
    private async validate(request: PlainRecord, keys: readonly string[]): Promise<string> {
      const { sessionId } = request
      // The keys must match exactly: a missing or an additional field is refused before any
      // session is looked up.
      if (!hasExactly(request, keys) || !isSessionId(sessionId)) throw refusal('对话信息无效')
      const sessions = this.ctx.use('sessionController')
      const { items } = await inTime(sessions.list({}))
      const listed = items.find(item => item.sessionId === sessionId)
      // An id that isn't listed and one of another kind of conversation get the same refusal.
      if (!listed || !isOrdinary(listed)) throw refusal('请从对话与任务中选择普通对话')
      const found = await inTime(sessions.projections({ sessionId }))
      // The list entry alone doesn't decide: the conversation's agent preset must also belong to a
      // persona.
      if (!personaOf(found?.values.agentPreset)) throw refusal('此对话不属于生意帮手')
      return sessionId
    }

    async read(request: PlainRecord) {
      if (!hasExactly(request, [])) throw refusal('对话查询参数无效')
      return this.marks()
    }

    async rename(request: PlainRecord) {
      const sessionId = await this.validate(request, ['sessionId', 'title'])
      // A title that isn't text becomes an empty one and goes to the controller, whose returned
      // title is the one reported to the phone.
      const wanted = typeof request.title === 'string' ? request.title : ''
      const { title } = await this.ctx.use('sessionController').rename({ sessionId, title: wanted })
      return { ...this.marks(), title }
    }

    async pin(request: PlainRecord) {
      const sessionId = await this.validate(request, ['pinned', 'sessionId'])
      // Comes after `validate`, which checks that the field is there but not its type.
      if (typeof request.pinned !== 'boolean') throw refusal('置顶参数无效')
      await this.ctx.use('workspaceController').setPinned(sessionId, request.pinned)
      return this.marks()
    }

    /** Removes it from the list; refused while the helper is still answering in it. */
    async remove(request: PlainRecord) {
      const sessionId = await this.validate(request, ['sessionId'])
      await this.ctx.use('workspaceController').archive(sessionId)
      return this.marks()
    }
  }
  // Names the methods that are offered remotely; `validate` and `marks` stay internal.
  Remote(MobileConversations, 'read', 'rename', 'pin', 'remove')
  return MobileConversations
}
