/*
 * Creates conversations, admits prompts and reads conversations back, on top of the store's event
 * logs. Methods that change a conversation load it, check the input, append events and flush, so a
 * refused request leaves no event. `prompt` hands the checked message to `agents`, which does the
 * answering. The permissions work on conversations that are already loaded, while the controllers
 * load what they need. What the list shows is put together in `row` from the store, the workspaces
 * and the draft.
 */
import { randomUUID } from 'node:crypto'
import { realpath } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { contentOf, isOtherVersionKnown, otherVersionSent, readDraft, splitSkill } from '#common/agent/draft.ts'
import { type ContentPart, type PermissionPreset, permissionPresets } from '#common/agent/events.ts'
import type { SessionRow } from '#common/agent/wire.ts'
import { isRecord, isWhole } from '#common/checks.ts'
import { serialQueue } from '#common/queues.ts'
import type { HostServices, Session } from './contract.ts'
import type { Agents } from './loop/agents.ts'
import type { Presets } from './profile/presets.ts'
import { RemoteError } from './remote.ts'
import { isSessionId, type LiveSession, missing, type SessionStore } from './sessions/store.ts'
import type { Workspaces } from './sessions/workspaces.ts'
import { isInside } from './tools/access/paths.ts'

const LONGEST_TEXT = 1_000_000
const LONGEST_TITLE = 30
const SWITCHED_OFF = '这位帮手已停用，请在生意帮手的设置中启用对应的插件'

const invalid = (message: string) => new RemoteError('gateway/arguments-invalid', message)

/**
 * An image needs a media type and may lack a name; a file needs a name.
 */
function isPart(value: unknown): value is ContentPart {
  if (!isRecord(value)) return false
  if (value.type === 'text') return typeof value.text === 'string'
  const named = typeof value.path === 'string' && (value.name === undefined || typeof value.name === 'string')
  if (value.type === 'image') return named && typeof value.mediaType === 'string'
  return value.type === 'file' && named && typeof value.name === 'string'
}

function checkTimeZone(zone: unknown): void {
  try {
    // `DateTimeFormat` throws on an unknown zone but takes undefined as the system's own, so a
    // missing zone has to be refused here.
    if (typeof zone !== 'string') throw new RangeError()
    new Intl.DateTimeFormat('en', { timeZone: zone })
  } catch {
    throw new RemoteError('session/invalid-time-zone', '时区无效')
  }
}

/** Validates a prompt: text, and files within the conversation's workspace. */
export async function checkContent(content: unknown, workspace: string): Promise<ContentPart[]> {
  if (!Array.isArray(content) || !content.every(isPart)) throw invalid('消息内容无效')
  // Text counts by its trimmed length and each attachment as 1. `'  hi '` with one file gives 3,
  // an image alone gives 1, and nothing but blanks gives 0 and is refused.
  const said = content.reduce((sum, part) => sum + (part.type === 'text' ? part.text.trim().length : 1), 0)
  if (!said) throw invalid('请先输入内容')
  if (said > LONGEST_TEXT) throw invalid('消息太长，请把内容放进文件里再发送')
  // Both sides are compared as real paths, so a link inside the workspace that leads out of it is
  // refused, and a workspace reached through a link still works.
  const root = await realpath(workspace).catch(() => workspace)
  for (const part of content) {
    if (part.type === 'text') continue
    // A path that can't be resolved, such as that of a deleted file, becomes null and is refused
    // below. So is the workspace folder itself.
    const path = await realpath(resolve(workspace, part.path)).catch(() => null)
    if (path === null || path === root || !isInside(root, path))
      throw new RemoteError('session/attachment-invalid', `附件“${part.name ?? basename(part.path)}”已不在，请重新添加`)
  }
  return content
}

/** The conversation's title: the beginning of its first prompt. A skill alone gives none, so the next prompt does. */
export function titleOf(content: readonly ContentPart[]): string {
  // Attachments add an empty string here. Line breaks and control characters shrink to single
  // spaces, so the title stays on one line.
  const words = content.map(part => (part.type === 'text' ? part.text : '')).join(' ')
  const { words: line } = splitSkill(words.replace(/[\s\0-\x1f\x7f-\x9f]+/g, ' ').trim())
  const file = content.find(part => part.type !== 'text')
  // Spreading splits by code point, so the cut can't halve an emoji. 30 characters stay whole; 31
  // become the first 30 and an ellipsis.
  const letters = [...(line || (file && 'name' in file ? (file.name ?? '') : ''))]
  return letters.length > LONGEST_TITLE ? `${letters.slice(0, LONGEST_TITLE).join('')}…` : letters.join('')
}

function checkTitle(value: unknown): string {
  const title = typeof value === 'string' ? value.trim() : ''
  // Length is counted in code points after trimming. A line break at the end is therefore trimmed
  // away, while one in the middle is refused.
  if (!title || [...title].length > 80 || /[\0-\x1f\x7f-\x9f]/.test(title))
    throw new RemoteError('gateway/bad-request', '名称请输入 1–80 个字符')
  return title
}

const bad = (message: string) => new RemoteError('gateway/bad-request', message)

/** Conversations for plugins and remote callers: create, prompt, cancel, rename, list and page through them. */
export function createSessionControl({
  store,
  agents,
  presets,
  workspaces,
  limited,
  defaultPermission,
  draftOf,
}: {
  store: SessionStore
  agents: Agents
  presets: Presets
  workspaces: Workspaces
  /** Presets that the program itself works with: their conversations aren't listed. */
  limited(preset: string): boolean
  defaultPermission(): PermissionPreset
  /** What was typed in a conversation and not sent. */
  draftOf(id: string): string
}) {
  /** Serialises creations: two of the same id would both start its log. */
  const creating = serialQueue()

  // Undefined means that the conversation doesn't belong in the list: it is unknown, or its preset
  // is one of the program's own.
  function row(id: string): SessionRow | undefined {
    const known = store.row(id)
    if (!known || limited(known.projections.values.agentPreset)) return undefined
    // A draft is looked up just for a blank conversation, so that the list can show how it begins.
    // Spreading `false` adds nothing.
    const draft = known.blank ? contentOf(readDraft(draftOf(id))) : []
    const begins = draft.length > 0 && { draft: titleOf(draft) }
    return { ...known, ...begins, pinned: workspaces.pinned.includes(id), archived: workspaces.archived.includes(id) }
  }

  // Doesn't load anything: a session that isn't in memory counts as missing, so callers load it
  // first.
  function liveOf(session: Session): LiveSession {
    const live = store.loaded(session.id)
    if (!live) throw missing()
    return live
  }

  const permissions: HostServices['permissionPresets'] = {
    names: permissionPresets,
    current: session => liveOf(session).state.permission ?? defaultPermission(),
    isListed(session) {
      const { id, state } = liveOf(session)
      return !limited(state.preset) && !workspaces.archived.includes(id)
    },
    // Elsewhere a question would wait for ever.
    policy: session => (permissions.isListed(session) ? liveOf(session).state.policy : 'never'),
    set(session, preset) {
      if (!permissionPresets.includes(preset)) throw bad('权限无效')
      const live = liveOf(session)
      // Compares with the recorded permission, not with the default. Setting the current value on
      // a conversation that has none therefore records it, and a later change of the default
      // doesn't affect it; `prompt` relies on this.
      if (live.state.permission !== preset) live.append([{ type: 'permission/preset', data: { preset } }])
    },
  }

  const controller: HostServices['sessionController'] = {
    // Can be repeated with the same id: an existing conversation is loaded and returned instead of
    // being created again.
    create: ({ sessionId, workspaceId, agentPreset = 'standard' }) =>
      creating(async () => {
        if (!isSessionId(sessionId)) throw bad('对话编号无效')
        if (!workspaces.has(workspaceId)) throw new RemoteError('workspace/not-found', '没有找到这个工作区')
        if (!presets.has(agentPreset)) throw new RemoteError('session/preset-unknown', SWITCHED_OFF)
        const selected = { type: 'agent-preset/selected', data: { agentPreset, workspaceId } } as const
        if (!store.has(sessionId)) {
          await store.create(sessionId, [selected, { type: 'approval/policy', data: { policy: 'ask' } }])
          return { sessionId, agentPreset }
        }
        const live = await store.load(sessionId)
        const { requestIds, preset, workspaceId: folder } = live.state
        // A conversation without messages may still change its assistant and its folder.
        if (requestIds.size === 0 && (preset !== agentPreset || folder !== workspaceId)) {
          // The agent is disposed of before the log names another assistant or folder.
          await agents.dispose(sessionId)
          live.append([selected])
        }
        await live.flush()
        // With messages in it, a conversation keeps its assistant, so this may differ from the one
        // that was asked for.
        return { sessionId, agentPreset: live.state.preset }
      }),

    async prompt({ sessionId, requestId, content, clientTimeZone }, signal) {
      if (typeof requestId !== 'string' || !/^[\w.:-]{1,160}$/.test(requestId)) throw bad('请求编号无效')
      const live = await store.load(sessionId)
      if (!presets.has(live.state.preset)) throw bad(SWITCHED_OFF)
      checkTimeZone(clientTimeZone)
      const parts = await checkContent(content, live.workspace)
      // The last point at which the caller can withdraw the prompt.
      signal?.throwIfAborted()
      const { requestIds } = live.state
      // A repeated request is confirmed but not admitted again; the flush makes sure that the
      // confirmation doesn't come before the write. For a new request, no await stands between
      // this check and the call of `agents.admit`, so no other prompt can slip in.
      if (requestIds.has(requestId)) {
        await live.flush()
        return { accepted: true }
      }
      // Edited on one device while another was still sending it: only the user knows whether both shall run.
      if (isOtherVersionKnown(requestId, requestIds))
        throw new RemoteError(otherVersionSent, '这条消息的另一版已经发出。这一版也要的话，请点“重新发送”')
      // From its first message on, a conversation keeps its permission.
      permissions.set(live, permissions.current(live))
      // The message gets an id of its own, and the caller's request id travels along as `rpcId`.
      await agents.admit(
        live,
        { id: randomUUID(), content: parts, source: { kind: 'user', rpcId: requestId } },
        titleOf(parts),
      )
      return { accepted: true }
    },

    async cancel({ sessionId }) {
      agents.cancel((await store.load(sessionId)).id)
      return {}
    },

    async rename({ sessionId, title }) {
      const live = await store.load(sessionId)
      const name = checkTitle(title)
      live.append([{ type: 'session/title', data: { title: name } }])
      await live.flush()
      return { title: name }
    },

    list: async () => ({
      items: store
        .ids()
        .flatMap(id => row(id) ?? [])
        .sort((a, b) => b.updatedAt - a.updatedAt),
    }),

    async projections({ sessionId }) {
      // An unknown conversation gives null here, whereas most other methods let the load fail.
      if (!store.has(sessionId)) return null
      const { state, events } = await store.load(sessionId)
      const { preset: agentPreset, title, inbox } = state
      return {
        values: { agentPreset, title, inbox: { 'next-turn': [...inbox], 'next-step': [] } },
        asOfSeq: events.length,
      }
    },

    async page({ address, throughSeq, beforeSeq = throughSeq + 1, maxMessages }) {
      if (!isWhole(throughSeq) || !isWhole(beforeSeq) || !isWhole(maxMessages, 1, 5000)) throw bad('分页参数无效')
      const { events } = await store.load(address.sessionId)
      // Sequence numbers count from 1 without a gap.
      const end = Math.min(throughSeq, beforeSeq - 1, events.length)
      const start = Math.max(0, end - maxMessages)
      return { records: events.slice(start, end).map(event => ({ event })), hasMore: start > 0 }
    },
  }

  const workspaceController: HostServices['workspaceController'] = {
    initializeDefault: workspaces.initializeDefault,
    add: workspaces.add,
    async setPinned(id, pinned) {
      if (!store.has(id)) throw missing()
      await workspaces.setPinned(id, pinned)
      store.touch(id)
    },
    async archive(id) {
      if (!store.has(id)) throw missing()
      // Must be checked before archiving, since the policy of an archived conversation turns to
      // 'never' and would change under a running answer.
      if (agents.get(id)?.running) throw new RemoteError('session/running', '这段对话还在回答，请先停止再移除')
      await workspaces.archive(id)
      store.touch(id)
    },
  }

  return {
    row,
    permissions,
    controller,
    workspaceController,
    async readSession(id: string) {
      const { state, events } = await store.load(id)
      return { session: { agentPreset: state.preset }, events }
    },
  }
}

export type SessionControl = ReturnType<typeof createSessionControl>
