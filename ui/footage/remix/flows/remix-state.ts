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
import { remixFailureText } from '../model/job.ts'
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
  /** Resolves after that time; rejects when the signal aborts. */
  wait(ms: number, signal: AbortSignal): Promise<void>
  now(): number
  newKey(): string
}

/** The operations of the editor, of which one runs at a time. */
type RemixWork = 'start' | 'script' | 'version' | 'confirm' | 'import' | 'transcript'

export type RemixState = {
  draft: RemixDraft
  /** The remix that is shown. */
  job: RemixJob | null
  /** The status line below the video: progress, or an error. */
  status: string
  troubled: boolean
  working: RemixWork | null
  /** The remix of an earlier visit is still being loaded. */
  recovering: boolean
  capability: { available: boolean; reason?: string } | null
  capabilityError: string
  importErrors: readonly { name: string; error: string }[]
  /** The request for a transcript. `finished`: it has ended, so another video can be chosen. */
  transcript: { status: string; finished: boolean }
}

export const noTranscript: RemixState['transcript'] = { status: '', finished: false }

export type RemixStore = ReturnType<typeof createRemixStore>

/**
 * The state of one remix, shared by all flows of its editor: the draft, the account, and the lock for one operation at
 * a time.
 */
export function createRemixStore(needs: RemixNeeds) {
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
    transcript: { status: '', finished: Boolean(opened.transcriptText) },
  })
  let scope = AbortSignal.abort()

  /**
   * Keeps other projects closed during an operation of this one. Not while its remix is made: that goes on in the cloud,
   * and the next visit reads it again.
   */
  function setWorking(working: RemixWork | null) {
    state.set({ working })
    needs.workspace.setFollowing('remix', working !== null)
  }
  const say = (status: string, troubled = false) => state.set({ status, troubled })

  return {
    needs,
    state,
    say,
    tellTranscript: (change: Partial<RemixState['transcript']>) =>
      state.set({ transcript: { ...state.read().transcript, ...change } }),
    draft: () => state.read().draft,
    /** Aborted on unmount: code checks it after every wait. */
    scope: () => scope,
    /** Null after unmount, so that a request that is sent then stays stored for the next visit. */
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
    },

    /** Runs one operation at a time. Its error goes to the status line, or to `failed`. */
    async run(
      name: RemixWork,
      work: (signal: AbortSignal) => Promise<void>,
      failed = (error: unknown) => say(remixFailureText(error), true),
    ) {
      const signal = scope
      if (signal.aborted || state.read().working) return
      setWorking(name)
      try {
        await work(signal)
      } catch (error) {
        // After unmount or a change of account the error isn't shown.
        if (!signal.aborted && codeOf(error) !== 'AUTH_SESSION_CHANGED') failed(error)
      } finally {
        if (!signal.aborted) setWorking(null)
      }
    },

    /** Called when the editor is mounted. Call the returned function on unmount. */
    open(): () => void {
      const ending = new AbortController()
      scope = ending.signal
      return () => {
        ending.abort()
        setWorking(null)
      }
    },
  }
}
