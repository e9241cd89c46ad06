/*
 * Puts the publish dialog together from authorisations, drafts and publishing, which share one
 * core with the snapshot, the registry and a lock. Callers read the snapshot, subscribe to it and
 * start operations. Those that run under `exclusive` are ignored while another is busy, and their
 * errors end up in the snapshot.
 */
import type { SocialPublishingClient } from '../social-client.ts'
import { createAuthorizations } from './authorizations.ts'
import { createCore, type Timer } from './core.ts'
import { createDrafts, generateMetadata } from './drafts.ts'
import { createPublishing } from './publishing.ts'
import { createPublishRegistry, type PublishSnapshot } from './state.ts'

/**
 * Looks up the global functions at each call, so fake timers installed after this module was
 * loaded take effect.
 */
const platformTimer: Timer = {
  set: (callback, ms) => setTimeout(callback, ms),
  clear: handle => clearTimeout(handle as ReturnType<typeof setTimeout>),
}

export type PublishController = ReturnType<typeof createPublishController>

/** The operations of the publish dialog. None of them rejects: errors are reported in the snapshot. */
export function createPublishController(
  client: SocialPublishingClient,
  newKey: () => string,
  timer = platformTimer,
  registry = createPublishRegistry(),
) {
  const core = createCore(client, newKey, timer, registry)
  const { exclusive } = core
  const authorizations = createAuthorizations(core)
  const drafts = createDrafts(core)
  const publishing = createPublishing(core, drafts)

  function setVisible(open: boolean): void {
    // Without this, a repeated call would stop the poll and read the lists again.
    if (open === core.read().open) return
    authorizations.stopPoll()
    if (!open) drafts.invalidateRequest()
    core.setOpen(open)
    if (open) authorizations.resumePoll()
  }

  return {
    snapshot: core.read,
    subscribe: core.subscribe,
    setVisible,
    reload: () => exclusive(core.reload),
    close: () =>
      exclusive(async isCurrent => {
        // If this throws, the dialog stays open and `exclusive` reports the error.
        await authorizations.end(isCurrent)
        if (isCurrent()) setVisible(false)
      }),

    draft: (form: Partial<Pick<PublishSnapshot, 'platform' | 'label'>>) => core.set(form),
    add: () => exclusive(authorizations.add),
    reauthorize: (accountRef: string) => exclusive(isCurrent => authorizations.reauthorize(accountRef, isCurrent)),
    refresh: () => exclusive(authorizations.refresh),
    closeAuthorization: () =>
      exclusive(async isCurrent => {
        await authorizations.end(isCurrent)
        await core.reload(isCurrent)
      }),

    setAsset: drafts.setAsset,
    narration: drafts.narration,
    contentPlatform: drafts.contentPlatform,
    metadataDraft: drafts.metadataDraft,
    // Runs outside the lock, so the user can go on editing while the AI writes.
    generateMetadata: () => generateMetadata(core, drafts),

    toggle: publishing.toggle,
    review: publishing.review,
    back: publishing.back,
    publish: () => exclusive(publishing.publish),
    cancel: (jobId: string) =>
      exclusive(async isCurrent => {
        await client.cancel(jobId)
        await core.reload(isCurrent)
      }),

    /** Called after the registry has moved to another account or session. */
    reset(): void {
      authorizations.stopPoll()
      drafts.forget()
      core.reset()
      // Has to follow `core.reset()`, which takes the pending publish from the registry's new
      // scope.
      if (core.read().pending) drafts.show()
    },
    activate: core.activate,
    dispose(): void {
      authorizations.stopPoll()
      drafts.invalidateRequest()
      // Last, because the core ignores every change to the snapshot from here on.
      core.dispose()
    },
  }
}
