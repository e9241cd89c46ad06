import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { UploadKind } from '#common/bridge/records.ts'
import type { TextRequest } from '#common/cloud/answers/texts.ts'
import type { GenerationJob, GenerationRequest, JobLookup, JobProgress } from '#common/creation/jobs.ts'
import type { LibraryAsset, MediaLink } from '#common/creation/media.ts'
import type { CreationModel, ModelCatalog } from '#common/creation/models.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { Store } from '#ui/kit/store.ts'
import type { CreationForm } from '../model/form/form.ts'
import type { CreationJobBody } from '../model/form/intents.ts'
import type { WorkspaceOperations } from '../workspace/projects/projects.ts'

export type CreationGenerationNeeds = {
  snapshot: SnapshotSource
  /** The open project with its current draft. */
  project(): CreationProject | null
  mode(): CreationMode
  catalog(): ModelCatalog | null
  workspace: Pick<WorkspaceOperations, 'patchDraft' | 'flush' | 'refresh' | 'setBusy'>
  cloud: {
    create(body: GenerationRequest, key: string): Promise<GenerationJob>
    job(id: string): Promise<GenerationJob>
    jobByKey(key: string): Promise<JobLookup>
    media(id: string): Promise<MediaLink>
    textRequest(key: string): Promise<TextRequest>
  }
  api: {
    quote(body: CreationJobBody): Promise<{ catalog_version?: number }>
    generate(body: CreationJobBody, key: string): Promise<GenerationJob>
    prompt(body: { text: string }, key: string): Promise<{ text?: unknown }>
    upload(kind: UploadKind, file: File, expected: SessionScope): Promise<LibraryAsset>
  }
  notices: Record<'error' | 'info' | 'success', (text: string) => void>
  navigate(path: string): void
  /** Notifies "我的作品" of a new video. */
  saved(): void
  uuid(): string
  page?: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>
}

export type CreationState = {
  form: CreationForm
  /** The status line of the order. */
  status: string
  /** The progress of the polled job, while `running`. */
  progress?: JobProgress
  running: boolean
  optimizing: boolean
  /** A generated prompt that the user hasn't accepted yet. */
  candidate: string
}

/** What the controller shares with its orders (`createVideoOrder`) and its prompts (`createPromptWriting`). */
export type VideoFormContext = {
  needs: CreationGenerationNeeds
  state: Store<CreationState>
  /** The signal of the mounted screen, aborted when it unmounts: asynchronous work checks it after every wait. */
  scope(): AbortSignal
  /** Blocks the opening of other projects. Returns a function that unblocks it. */
  hold(): () => void
  /** The form's model if the form is valid; otherwise undefined, and the user is told the first problem. */
  readyModel(form: CreationForm, checkPrompt?: boolean): CreationModel | undefined
  update(patch: Partial<CreationForm>): CreationForm
}
