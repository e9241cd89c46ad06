import { randomBytes } from 'node:crypto'
import type { LogEvent } from '#common/agent/events.ts'
import { MENTOR_PRESET } from '#common/agent/names.ts'
import { type MentorReceipt, mentorMessages, mentorReceipt, wasAdmitted } from '#common/agent/receipts.ts'
import { Failure, sentenceOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { tellStoredDamage } from '#platform/node/stored-file.ts'
import { sha256 } from '../../sha256.ts'
import { type MentorIndexStore, openMentorIndex } from './mentor-index.ts'
import { createCompanionStore } from './plugins/ip-mentor/store.ts'
import { isLogLost, limited } from './session-calls.ts'

const NEW_TITLE = '新对话'
const TITLE_LENGTH = 100
const MOST_LISTED = 100
const NOT_STARTED = '导师任务未能启动，请稍后重试'
const LOST = '这次对话的记录已损坏，无法取回导师的回答'

const isOpen = ({ status }: MentorReceipt) => status === 'pending' || status === 'unknown'

/** The operations on the mentor's conversations. The service serialises them. */
function createOperations({ ctx, index }: { ctx: HostContext; index: MentorIndexStore }) {
  /** The log of a conversation that was created here with the mentor as its only agent. */
  async function logOf(id: string): Promise<readonly LogEvent[]> {
    if (!index.conversation(id)) throw new Failure('导师对话不存在')
    const { session, events } = await ctx.use('sessionQuery').readSession(id)
    const selected = events.findLast(({ type }) => type === 'agent-preset/selected')
    const preset = selected?.type === 'agent-preset/selected' ? selected.data.agentPreset : session.agentPreset
    if (preset !== MENTOR_PRESET) throw new Failure('不允许访问其它智能体会话')
    return events
  }

  async function create() {
    const { workspace } = await limited(signal => ctx.use('workspaceController').initializeDefault(signal)).catch(
      cause => {
        throw new Failure('导师工作区尚未准备好', { cause })
      },
    )
    const id = randomBytes(16).toString('hex')
    const { workspaceId } = workspace
    await ctx.use('sessionController').create({ sessionId: id, workspaceId, agentPreset: MENTOR_PRESET })
    const now = Date.now()
    await index.addConversation({ id, title: NEW_TITLE, createdAt: now, updatedAt: now })
    return { id, title: NEW_TITLE, messages: [] }
  }

  /** Whether the conversation has messages from the user, beyond the requests of screens for topics or an analysis. */
  async function isOwnTalk(id: string): Promise<boolean> {
    const asked = index.questionsOf(id).map(([key]) => key)
    if (!asked.length) return true
    const events = await logOf(id).catch(() => [])
    return events.some(
      ({ type, data }) => type === 'user/message' && data.source.kind === 'user' && !asked.includes(data.source.rpcId),
    )
  }

  async function workspace() {
    const removed = ctx.use('workspaceRegistry').archivedSessionIds
    for (const { id } of index.conversations()) {
      if (removed.includes(id) || !(await isOwnTalk(id))) continue
      try {
        await logOf(id)
        return { id }
      } catch (error) {
        if (!isLogLost(error)) throw error
        // Reported once: from now on the new conversation is the latest.
        tellStoredDamage('最近一段导师对话的记录已损坏，已为你新建对话，其它对话不受影响')
        break
      }
    }
    return create()
  }

  async function read(id: string) {
    const events = await logOf(id)
    const { title, createdAt } = index.conversation(id) ?? { title: NEW_TITLE, createdAt: 0 }
    return { id, title, updated_at: (events.at(-1)?.time ?? createdAt) / 1000, messages: mentorMessages(events) }
  }

  async function request(key: string): Promise<MentorReceipt> {
    const question = index.question(key)
    if (!question) return { status: 'failed', message: '导师未接纳本次请求，未开始生成。请重新发起。' }
    if (question.state === 'failed') return { status: 'failed', message: question.message }
    try {
      return mentorReceipt(await logOf(question.id), key, question)
    } catch (error) {
      // Permanent: the caller must stop polling.
      if (isLogLost(error)) return { status: 'failed', message: LOST }
      throw error
    }
  }

  async function ask(id: string, text: string, key: string): Promise<MentorReceipt> {
    const fingerprint = sha256(`${id}\n${text}`)
    const known = index.question(key)
    if (known && known.fingerprint !== fingerprint) throw new Failure('请求标识已用于另一问题')
    if (known) return request(key)

    const conversation = index.conversation(id)
    if (!conversation) throw new Failure('导师对话不存在')
    const refused = (cause: unknown) => ({ state: 'failed' as const, message: sentenceOf(cause, NOT_STARTED) })
    let events: readonly LogEvent[]
    try {
      events = await logOf(id)
    } catch (cause) {
      // Final, so it can be answered at every poll: no request can have started there.
      const { state, message } = refused(cause)
      await index.addQuestion(key, { id, fingerprint, state, message })
      return { status: 'failed', message }
    }
    const hasOpen = index
      .questionsOf(id)
      .some(([earlier, question]) => question.state !== 'failed' && isOpen(mentorReceipt(events, earlier, question)))
    if (hasOpen) throw new Failure('请先查询当前对话的原请求')

    // Conversations that only screens use are hidden from the user's list; once running, they could not be.
    if (!events.some(({ type }) => type === 'user/message')) await ctx.use('workspaceController').archive(id)
    const question = await index.addQuestion(key, { id, fingerprint, state: 'prepared' })
    try {
      const content = [{ type: 'text' as const, text }]
      const prompt = { sessionId: id, requestId: key, mode: 'queue' as const, content, clientTimeZone: 'Asia/Shanghai' }
      await limited(signal => ctx.use('sessionController').prompt(prompt, signal))
    } catch (cause) {
      const log = await logOf(id).catch(() => null)
      if (log && !wasAdmitted(log, key)) {
        Object.assign(question, refused(cause))
        // A full disk must not fail the poll for the answer.
        await index.save().catch(() => {})
      }
      throw new Failure(sentenceOf(cause, NOT_STARTED), { cause })
    }
    question.state = 'accepted'
    if (conversation.title === NEW_TITLE) conversation.title = text.slice(0, TITLE_LENGTH)
    conversation.updatedAt = Date.now()
    // The request is running and its log proves that, so a full disk doesn't make it a failure.
    await index.save().catch(() => {})
    return { status: 'pending' }
  }

  return {
    /** Hides conversations that only screens have used; earlier versions left them in the user's list. */
    async tidy() {
      const { archivedSessionIds, pinnedSessionIds } = ctx.use('workspaceRegistry')
      const settled = new Set([...archivedSessionIds, ...pinnedSessionIds])
      for (const { id } of index.conversations()) {
        if (settled.has(id) || (await isOwnTalk(id))) continue
        // Kept while it is running, or when its log is damaged and may contain the user's words.
        await logOf(id)
          .then(() => ctx.use('workspaceController').archive(id))
          .catch(() => {})
      }
    },

    async list() {
      const latest = index.conversations().slice(0, MOST_LISTED)
      return { items: latest.map(({ id, title, updatedAt }) => ({ id, title, updated_at: updatedAt / 1000 })) }
    },
    workspace,
    create,
    read,
    request,
    ask,
  }
}

export type Operations = ReturnType<typeof createOperations>

export type MentorService = { execute(operation: string, fields: Record<string, unknown>): Promise<unknown> }

/**
 * Answers questions of the program's screens through the mentor agent. Each question is sent once per idempotency key;
 * every later poll reads the outcome from the conversation's log.
 */
export function createMentorHostService(ctx: HostContext, home: string): MentorService {
  const inOrder = serialQueue()
  const calendar = createCompanionStore(home)
  let opened: Operations | null = null

  async function operations(): Promise<Operations> {
    // An unreadable index isn't cached: the next call reads it again, and it is never overwritten.
    opened ??= createOperations({ ctx, index: await openMentorIndex(home) })
    return opened
  }

  // In the background, since hundreds of old conversations take seconds. An unreadable index is reported by the first
  // operation that needs it.
  inOrder(operations)
    .then(mentor => mentor.tidy())
    .catch(() => {})

  return {
    execute: (operation, { id, text, key, action, input }) =>
      inOrder(async () => {
        if (operation === 'companion') return calendar.execute(action, input)
        const mentor = await operations()
        switch (operation) {
          case 'list':
          case 'workspace':
          case 'create':
            return mentor[operation]()
          case 'read':
            return mentor.read(String(id))
          case 'request':
            return mentor.request(String(key))
          case 'ask':
            return mentor.ask(String(id), String(text), String(key))
          default:
            throw new Failure('导师操作无效')
        }
      }),
  }
}
