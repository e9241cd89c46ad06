/*
 * Keeps an on/off switch for web search per conversation, stores the switches in one file and
 * applies them in two places: a guard on each agent's tools that refuses the search, and a note in
 * the system prompt that tells the model not to try. Both look the switch up in the same in-memory
 * map, so a change needs no new guard. The file is loaded once at construction, and whatever
 * depends on it waits for that load.
 */
import { join } from 'node:path'
import { hasExactly, isRecord, type PlainRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type * as platform from '#platform/agent/index.ts'
import { privateFolder } from '#platform/node/index.ts'
import { refuseLater, storedFile } from '#platform/node/stored-file.ts'
import { isSessionId, type RemoteKit } from './mobile-conversations.ts'

const TOOL = 'web_search'
const REFUSED = '此对话已关闭智能搜索，请基于已有信息回答；需要联网时请用户开启智能搜索。'
const SWITCHED_OFF = {
  name: 'morvia:mobile-search',
  text: '用户已关闭智能搜索。不要调用 web_search；基于已有信息回答，最新信息需要请用户开启智能搜索。',
}

/**
 * Read-only, because a change replaces the whole map instead of editing it.
 */
type Switches = ReadonlyMap<string, boolean>

function parse(text: string): Switches {
  const { version, sessions } = JSON.parse(text)
  refuseLater(version, 1)
  // Any other version, or sessions that are no record, gives null here and so ends in the error
  // below.
  const entries = version === 1 && isRecord(sessions) ? Object.entries(sessions) : null
  // One bad entry rejects the whole file. An empty `sessions` passes and gives an empty map.
  if (!entries?.every(([id, enabled]) => isSessionId(id) && typeof enabled === 'boolean'))
    throw new Error('No switches')
  return new Map(entries as [string, boolean][])
}

/** Stores the web search switch of each conversation and enforces it in its agent. */
export function mobileSearchService({ TypertRemoteService, Remote, RemoteError }: RemoteKit, home: string) {
  const refusal = (message: string) => new RemoteError('gateway/bad-request', message)
  const file = storedFile(join(home, 'mobile-search-v1.json'), {
    name: '各对话的智能搜索开关',
    parse,
    anew: '智能搜索已恢复为开启',
  })

  class MobileSearch extends TypertRemoteService {
    static readonly inject = ['agents', 'tools', 'sessionQuery', 'systemPrompt', 'typert'] as const

    private switches: Switches = new Map()
    /**
     * Runs the changes one after another, so that each builds on the map the one before it left.
     */
    private readonly inOrder = serialQueue()
    /**
     * Holds the function that lifts each agent's guard; an agent has at most one entry.
     */
    private readonly guards = new Map<platform.Agent, platform.Off>()
    /**
     * Rejects if the file can't be read, which makes `read` and `configure` refuse. `usable` turns
     * the same outcome into a boolean, so the guard and the prompt can wait for it without
     * failing.
     */
    private readonly readiness: Promise<void>
    /** An unreadable file disables the switch, not the helper. */
    private readonly usable: Promise<boolean>

    constructor(ctx: platform.HostContext) {
      super(ctx, 'morviaMobileSearch')
      this.readiness = this.load()
      this.usable = this.readiness.then(
        () => true,
        error => {
          console.error('The search switches of the conversations are out of use:', error)
          return false
        },
      )
      ctx.on('agent/created', ({ agent }) => this.attach(agent))
      ctx.on('agent/disposed', ({ agent }) => this.detach(agent))
      // Agents that already exist raise no event here. One that is both listed and announced is
      // still guarded only once, because `attach` checks for that.
      for (const agent of ctx.use('agents').list()) void this.attach(agent)
      ctx.on('system-prompt/assemble', async (_, { agent }, next) => {
        const assembly = await next()
        // The note is added to a copy of the assembly, and only for a conversation that is
        // switched off.
        if (!(await this.usable) || !this.isOff(agent.session.id)) return assembly
        return { ...assembly, contexts: [...assembly.contexts, SWITCHED_OFF] }
      })
    }

    private async load() {
      const found = await file.read().catch(error => {
        throw refusal(messageOf(error))
      })
      // Without a stored file the map is empty, which means that search is on everywhere.
      this.switches = found ?? new Map()
    }

    /**
     * Only a stored `false` counts as off; a conversation without an entry has search on.
     */
    private isOff = (sessionId: string) => this.switches.get(sessionId) === false

    private async attach(agent: platform.Agent) {
      const isUsable = await this.usable
      const { ctx, guards } = this
      // Checked after the wait, since meanwhile the plugin may have stopped, the agent may have
      // been disposed or replaced, or another call may have guarded it. From here to `guards.set`
      // nothing waits, so two calls can't both pass.
      if (!isUsable || !ctx.active || guards.has(agent) || ctx.use('agents').get(agent.id) !== agent) return
      // Looks the switch up whenever it is called, so a guard set while search was on refuses it
      // once it is off.
      const rule = (name: string) => (name === TOOL && this.isOff(agent.session.id) ? REFUSED : undefined)
      guards.set(agent, ctx.use('tools').guard(agent, rule))
    }

    private detach(agent: platform.Agent) {
      this.guards.get(agent)?.()
      this.guards.delete(agent)
    }

    private async validate(request: PlainRecord, keys: readonly string[]): Promise<string> {
      const { sessionId } = request
      if (!hasExactly(request, keys) || !isSessionId(sessionId)) throw refusal('搜索设置无效')
      // Before the load is done the map is empty, and a switched-off conversation would be
      // reported as on.
      await this.readiness
      await this.ctx.use('sessionQuery').readSession(sessionId)
      return sessionId
    }

    async read(request: PlainRecord) {
      const sessionId = await this.validate(request, ['sessionId'])
      return { enabled: !this.isOff(sessionId) }
    }

    async configure(request: PlainRecord) {
      const sessionId = await this.validate(request, ['enabled', 'sessionId'])
      const { enabled } = request
      if (typeof enabled !== 'boolean') throw refusal('搜索设置无效')
      return this.inOrder(async () => {
        // Checked inside the queue, because a reply may have started while earlier changes were
        // being written.
        if (this.ctx.use('agents').get(sessionId)?.running) throw refusal('请在当前回复完成后切换搜索')
        // The map in use stays untouched until the file is written: if the write fails, the old
        // switches remain in force and match the file.
        const next = new Map(this.switches).set(sessionId, enabled)
        await privateFolder(home)
        await file.write(JSON.stringify({ version: 1, sessions: Object.fromEntries(next) }))
        this.switches = next
        return { enabled }
      })
    }
  }
  Remote(MobileSearch, 'read', 'configure')
  return MobileSearch
}
