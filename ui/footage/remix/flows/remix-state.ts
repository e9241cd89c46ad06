import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { UploadKind } from '#common/bridge/records.ts'
import type { TextRequest } from '#common/cloud/answers/texts.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { RemixJob } from '#common/creation/remix.ts'
import { codeOf } from '#common/failure.ts'
import type { TakenVideo } from '#ui/creation/switching/take-to-packaging.ts'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects/projects.ts'
import { createStore, type Store } from '#ui/kit/store.ts'
import { type RemixDraft, remixDraftOf } from '../model/draft.ts'
import { isJobRunning, remixFailureText } from '../model/job.ts'
import type { RemixApi } from '../remix-api.ts'

export type RemixNeeds = {
  snapshot: SnapshotSource
  /** The open project with its draft as it is now. */
  project(): CreationProject | null
  workspace: Pick<WorkspaceOperations, 'patchDraft' | 'flush' | 'setBusy' | 'setFollowing'>
  api: RemixApi
  textRequest(key: string): Promise<TextRequest>
  upload(kind: UploadKind, file: File, scope: SessionScope): Promise<LibraryAsset>
  /** Takes a finished video on to packaging. */
  take(video: TakenVideo): Promise<void>
  sayFailed(error: unknown): void
  /** A pause that ends, failing, when the signal aborts. */
  wait(ms: number, signal: AbortSignal): Promise<void>
  now(): number
  newKey(): string
}

/** One at a time, and none while the other is read. */
type RemixWork = 'start' | 'script' | 'version' | 'confirm' | 'import' | 'transcript'

export type RemixState = {
  draft: RemixDraft
  /** The remix that is shown. */
  job: RemixJob | null
  /** The line below the video: what is being done, or what went wrong. */
  status: string
  troubled: boolean
  working: RemixWork | null
  /** A remix of an earlier visit hasn't been read yet. */
  recovering: boolean
  capability: { available: boolean; reason?: string } | null
  capabilityError: string
  importErrors: readonly { name: string; error: string }[]
  /** What a video says. `finished`: the request has ended, so another video can be chosen. */
  transcript: { text: string; status: string; finished: boolean }
}

export const noTranscript: RemixState['transcript'] = { text: '', status: '', finished: false }

export type RemixDesk = ReturnType<typeof createDesk>

/** What the flows of one remix editor share: its draft, the account it belongs to, and whose turn it is. */
export function createDesk(needs: RemixNeeds) {
  const project = needs.project()
  const opened = remixDraftOf(project)
  const state: Store<RemixState> = createStore<RemixState>({
    draft: opened,
    job: null,
    status: '',
    troubled: false,
    working: null,
    recovering: Boolean(opened.jobId),
    capability: null,
    capabilityError: '',
    importErrors: [],
    transcript: noTranscript,
  })
  let scope = AbortSignal.abort()

  /** Keeps other projects closed while something of this one is under way. */
  function hold() {
    const { working, job } = state.read()
    needs.workspace.setFollowing(working !== null || isJobRunning(job))
  }
  const say = (status: string, troubled = false) => state.set({ status, troubled })

  return {
    needs,
    state,
    say,
    tellTranscript: (change: Partial<RemixState['transcript']>) =>
      state.set({ transcript: { ...state.read().transcript, ...change } }),
    draft: () => state.read().draft,
    /** Ends with the screen: whatever has waited asks it. */
    scope: () => scope,
    /** Nobody, once the screen is gone: what is sent then stays stored for the next visit. */
    snapshot: () => (scope.aborted ? null : needs.snapshot()),

    /** Changes the draft, which is stored with its project. */
    update(patch: Partial<RemixDraft>) {
      if (scope.aborted) return
      const draft = { ...state.read().draft, ...patch }
      state.set({ draft })
      needs.workspace.patchDraft({ intelligentRemix: draft }, project?.id)
    },
    show(job: RemixJob) {
      state.set({ job, recovering: false })
      say('')
      hold()
    },

    /** Runs one piece of work at a time. Its failure is said in the line below the video, or by `failed`. */
    async run(
      name: RemixWork,
      work: (signal: AbortSignal) => Promise<void>,
      failed = (error: unknown) => say(remixFailureText(error), true),
    ) {
      const signal = scope
      if (signal.aborted || state.read().working) return
      state.set({ working: name })
      hold()
      try {
        await work(signal)
      } catch (error) {
        // After a change of account, or on another screen, nobody is left to tell.
        if (!signal.aborted && codeOf(error) !== 'AUTH_SESSION_CHANGED') failed(error)
      } finally {
        if (!signal.aborted) {
          state.set({ working: null })
          hold()
        }
      }
    },

    /** The screen is there. Call the answered function when it goes. */
    open(): () => void {
      const ending = new AbortController()
      scope = ending.signal
      return () => {
        ending.abort()
        state.set({ working: null })
        needs.workspace.setFollowing(false)
      }
    },
  }
}
