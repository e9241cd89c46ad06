import type { GenerationJob, GenerationRequest } from '#common/creation/jobs.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import { follow } from '#common/waiting.ts'
import { canRecoverCoverOutput, canRecoverVideoOutput, orderOf } from '../../model/projects/recovery.ts'
import { artifactFromMedia, sourceVideoArtifact, type WorkflowState } from '../../model/workflow/state.ts'
import { type NewestNeeds, newestOutput } from './newest-outputs.ts'

type Search = { question: string; run(): Promise<void> }

const roles = {
  video: { step: 'effects', fits: canRecoverVideoOutput },
  cover: { step: 'cover', fits: canRecoverCoverOutput },
} as const
type Role = keyof typeof roles

/** The pause between two attempts to read the project or its newest results. */
const REFRESH_MS = 5000

export type RecoveryNeeds = {
  cloud: NewestNeeds['cloud'] & {
    job(id: string): Promise<GenerationJob>
    /** Replaces the cloud's ids of uploaded media by their local ones. */
    localizeMedia<Value>(value: Value): Promise<Value>
  }
  read(): { state: WorkflowState; project: CreationProject | null }
  /** Reads the project again, with the results that it has by now. */
  refreshProject(): Promise<unknown>
  update(change: (state: WorkflowState) => WorkflowState): void
}

/**
 * Recovers a paid video or cover that the project has and the workflow lacks, if it matches what the workflow would
 * order now. Where none was made here, it takes the newest one from another computer. `look` is called after every change;
 * a search is cancelled when what it looks for has changed.
 */
export function createOutputRecovery({ cloud, read, refreshProject, update }: RecoveryNeeds) {
  const questions: Partial<Record<Role, string>> = {}
  const searches: Partial<Record<Role, Promise<void>>> = {}
  /** Cache of finished jobs, which every change of a setting would read again. */
  const ended = new Map<string, GenerationJob>()
  const idOf = (role: Role) => read().state.artifacts[role]?.id
  /** The results at the last look. */
  const shown = { video: idOf('video'), cover: idOf('cover') }
  let refreshing = new AbortController()
  /** The digital human whose dubbing is known, or was asked for. */
  let described: string | undefined

  /** Has the project read again once it has a new result, which a later search would otherwise miss. */
  function notice(role: Role): void {
    const id = idOf(role)
    if (id === shown[role]) return
    shown[role] = id
    if (!id || read().project?.outputs.some(({ asset }) => asset.id === id)) return
    refreshing.abort()
    refreshing = new AbortController()
    const { signal } = refreshing
    const patience = Number.POSITIVE_INFINITY
    follow({ read: refreshProject, ended: () => true, everyMs: REFRESH_MS, patience, signal }).catch(() => {})
  }

  async function jobOf({ job_id: id }: ProjectOutput): Promise<GenerationJob> {
    const known = ended.get(id ?? '')
    if (known) return known
    const job = await cloud.job(id ?? '')
    if (job.status === 'succeeded') ended.set(job.id, job)
    return job
  }

  /**
   * Asks which dubbing a digital human speaks that has come into the project without its job: its cover and title are
   * written from that.
   */
  function askForDubbing(): void {
    const { state, project } = read()
    const { avatar } = state.artifacts
    if (!avatar || avatar.id === described || state.pendingJobs.avatar) return
    described = avatar.id
    const made = project?.outputs.find(({ role, asset }) => role === 'source' && asset.id === avatar.id)
    if (!made?.job_id || avatar.snapshot.audio_id) return
    const take = async () => {
      const { audio_id } = (await jobOf(made)).snapshot
      update(current => {
        const { avatar: now } = current.artifacts
        if (now?.id !== avatar.id) return current
        return {
          ...current,
          artifacts: { ...current.artifacts, avatar: { ...now, snapshot: { ...now.snapshot, audio_id } } },
        }
      })
    }
    follow({ read: take, ended: () => true, everyMs: REFRESH_MS, patience: 3 }).catch(() => {})
  }

  async function search(role: Role, outputs: readonly ProjectOutput[], request: GenerationRequest, question: string) {
    const isAsked = () => questions[role] === question
    for (const output of outputs) {
      try {
        const job = await jobOf(output)
        if (!isAsked()) return
        const [ordered, made] = await cloud.localizeMedia([request.pip, job.snapshot?.pip])
        const { state, project } = read()
        if (!isAsked() || !project) return
        const named = { ...job, snapshot: { ...job.snapshot, pip: made } }
        if (!roles[role].fits({ project, state, output, job: named, request: { ...request, pip: ordered } })) continue
        const media = await cloud.media(output.asset.id)
        const artifact = artifactFromMedia(role, media, job.snapshot)
        if (isAsked() && media.asset.id === output.asset.id)
          update(current => ({ ...current, artifacts: { ...current.artifacts, [role]: artifact } }))
        return
      } catch {
        // Ignored: the next output may match.
      }
    }
  }

  /** The search for what the workflow would order now. */
  function matching(role: Role, { state, project }: ReturnType<typeof read>): Search | undefined {
    const outputs = (project?.outputs ?? []).filter(output => output.role === role && output.job_id)
    const request = outputs.length > 0 ? orderOf(roles[role].step, state) : undefined
    if (!request) return undefined
    const question = JSON.stringify([request, outputs.map(({ job_id, asset }) => [job_id, asset.id])])
    return { question, run: () => search(role, outputs, request, question) }
  }

  const withoutUnsought = (state: WorkflowState, role: Role): WorkflowState => ({
    ...state,
    unsought: state.unsought?.filter(each => each !== role),
  })

  /** The search for the newest result from another computer. It goes on until the cloud can be reached. */
  function newest(role: Role, { state, project }: ReturnType<typeof read>): Search | undefined {
    const sourceId = sourceVideoArtifact(state)?.id
    const outputs = (project?.outputs ?? []).filter(output => output.role === role)
    if (!sourceId || outputs.length === 0) return undefined
    const question = JSON.stringify(['newest', sourceId, state.sourceMuted, outputs.map(({ asset }) => asset.id)])
    const isAsked = () => questions[role] === question
    const take = async () => {
      const change = isAsked() && (await newestOutput({ cloud, jobOf, read }, role, sourceId, state))
      if (change && isAsked()) update(current => withoutUnsought(change(current), role))
    }
    const patience = Number.POSITIVE_INFINITY
    return { question, run: () => follow({ read: take, ended: () => true, everyMs: REFRESH_MS, patience }) }
  }

  function lookFor(role: Role): void {
    const now = read()
    const { state } = now
    const isMissing = !state.artifacts[role] && !state.pendingJobs[roles[role].step]
    const isUnsought = state.unsought?.includes(role)
    const wanted = isMissing ? (isUnsought ? newest : matching)(role, now) : undefined
    if (wanted?.question !== questions[role]) {
      questions[role] = wanted?.question
      searches[role] = wanted?.run()
    }
    // The user has made or ordered one here.
    if (isUnsought && !isMissing) update(current => withoutUnsought(current, role))
  }

  return {
    look() {
      notice('video')
      notice('cover')
      askForDubbing()
      lookFor('video')
      lookFor('cover')
    },
    /** Resolves when the running search has ended and its result is in the workflow. */
    searched: async (role: Role) => searches[role],
    stop() {
      questions.video = questions.cover = undefined
      refreshing.abort()
    },
  }
}
