/*
 * Maps names such as `session/prompt` to the functions that answer them. Many entries pass
 * straight on to the controllers in `control`; the others check or reshape a request around a call
 * to a store, the settings or the loader. `session/prompt` and `session/draft` share the drafts in
 * `memory`: an accepted message clears its own draft, and a draft that arrives after its message
 * isn't kept. Methods report a failure by throwing, and `call` in remote-methods.ts turns that
 * into an answer.
 */
import { isDraftOf, isDraftSent, readDraft } from '#common/agent/draft.ts'
import { isRecord } from '#common/checks.ts'
import type { HostServices } from '../contract.ts'
import type { Agents } from '../loop/agents.ts'
import type { Tools } from '../loop/tools.ts'
import type { Providers } from '../model/providers.ts'
import type { Loader } from '../profile/loader.ts'
import type { Presets } from '../profile/presets.ts'
import { RemoteError } from '../remote.ts'
import type { SessionControl } from '../session-control.ts'
import type { createPageMemory } from '../sessions/page-memory.ts'
import { isSessionId, type SessionStore } from '../sessions/store.ts'
import type { Workspaces } from '../sessions/workspaces.ts'
import type { OwnMethods } from './remote-methods.ts'

/** The remote methods of the runtime itself, for the page and the main process. */
export function ownMethods({
  control,
  agents,
  store,
  workspaces,
  memory,
  presets,
  tools,
  providers,
  settings,
  credentials,
  loader,
}: {
  control: SessionControl
  agents: Agents
  store: SessionStore
  workspaces: Workspaces
  memory: Awaited<ReturnType<typeof createPageMemory>>
  presets: Presets
  tools: Tools
  providers: Providers
  settings: HostServices['settings']
  credentials: HostServices['credentials']
  loader: Loader
}): OwnMethods {
  // Some of the controller's methods go into the table as bare references and are called without
  // their object, so they must not use `this`.
  const { controller, workspaceController, permissions } = control
  return {
    'session/list': controller.list,
    'session/projections': controller.projections,
    'session/page': controller.page,
    'session/create': controller.create,
    async 'session/prompt'(request) {
      // The conversation was archived while it was still open: a new message brings it back into the list.
      if (workspaces.archived.includes(request.sessionId)) {
        // While a conversation is archived, `permissions.policy` gives 'never', so the restore has
        // to finish before the prompt is admitted. It isn't undone if the prompt is refused
        // afterwards.
        await workspaces.restore(request.sessionId)
        store.touch(request.sessionId)
      }
      // A refused prompt throws here, before the draft is touched, so the user's text stays in
      // place.
      const accepted = await controller.prompt(request)
      // The page may never get this answer, and would offer the message again. A full disk doesn't refuse the message.
      if (isDraftOf(memory.draft(request.sessionId), request.content, request.requestId))
        await memory.setDraft(request.sessionId, '').catch(() => {})
      return accepted
    },
    'session/cancel': controller.cancel,
    'session/rename': controller.rename,
    async 'session/answer'({ sessionId, id, answer }) {
      agents.answer(await store.load(sessionId), id, answer)
      return {}
    },
    async 'session/draft'({ sessionId, draft }) {
      if (!isSessionId(sessionId)) throw new RemoteError('gateway/bad-request', '对话编号无效')
      // Without a string in `draft` the method just reads. Either way the answer is what the
      // memory holds now, which may differ from what was sent.
      if (typeof draft === 'string') {
        // Three cases follow: an unsent draft is stored; a sent one with the id of the stored
        // draft clears it; a sent one with another id leaves the stored draft alone. A
        // conversation that isn't loaded is judged against an empty set of request ids.
        const isSent = isDraftSent(draft, store.loaded(sessionId)?.state.requestIds ?? new Set())
        // On a slow connection a draft may arrive after its message, and even after a later draft.
        if (!isSent || readDraft(memory.draft(sessionId)).id === readDraft(draft).id)
          await memory.setDraft(sessionId, isSent ? '' : draft).finally(() => store.touch(sessionId))
      }
      return { draft: memory.draft(sessionId) }
    },
    async 'session/permission'({ sessionId, preset }) {
      const session = await store.load(sessionId)
      if (preset !== undefined) {
        // `set` throws on an unknown preset before anything is written. The flush comes before the
        // answer, so a failed write reaches the caller.
        permissions.set(session, preset)
        await session.flush()
      }
      return { preset: permissions.current(session), policy: permissions.policy(session) }
    },
    async 'session/pin'({ sessionId, pinned }) {
      // Anything but the boolean `true` unpins, a missing value or the string 'true' included.
      await workspaceController.setPinned(sessionId, pinned === true)
      return {}
    },
    async 'session/archive'({ sessionId }) {
      await workspaceController.archive(sessionId)
      return {}
    },
    'session/folder': async ({ sessionId }) => ({ path: (await store.load(sessionId)).workspace }),
    'workspace/initializeDefault': () => workspaceController.initializeDefault(),
    'workspace/list': () => ({ items: workspaces.list() }),
    'workspace/add': ({ path }) => workspaceController.add(path),
    'preset/list': () => ({
      items: presets
        .list()
        .filter(({ id }) => !tools.limited(id))
        .map(({ id, name, description, order }) => ({ id, name, description, order })),
    }),
    'settings/describe': () => ({ namespaces: [...settings.describe()] }),
    async 'settings/update'({ ns, value }) {
      if (!isRecord(value)) throw new RemoteError('settings/invalid', '设置的值无效')
      await settings.update(ns, value)
      return {}
    },
    'model/list': () => ({ items: providers.offered() }),
    'credential/describe': ({ ref }) => credentials.describe(ref),
    async 'credential/set'({ ref, key }) {
      await credentials.set(ref, String(key))
      return credentials.describe(ref)
    },
    'plugin/list': async () => ({
      entries: await loader.bundles(),
      agentPresets: presets.list().map(preset => ({
        id: preset.id,
        rows: presets.rows(preset).map(({ id, name, disabled = false }) => ({ id, name, disabled })),
      })),
    }),
    async 'plugin/enable'({ moduleName, enabled }) {
      await loader.enable(moduleName, enabled === true)
      return {}
    },
    async 'page/state'({ state }) {
      // A state that isn't a record is ignored, so a call without one reads the current state.
      if (isRecord(state)) await memory.setState(state)
      return { state: memory.state }
    },
  }
}
