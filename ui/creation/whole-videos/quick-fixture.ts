/*
 * Simulates the program and its cloud in memory, so that a one-click video can be interrupted at a
 * chosen call and started again. `createWorld` holds what outlives a crash: the disk as JSON text,
 * the jobs by order key and the title keys. `boot` reads the workflow from that disk and connects
 * a new runner to it, counting the calls that pass through `outside`. Booting the same world again
 * resumes from what the previous boot had written. `paid` then shows whether an order was made
 * twice.
 */
import type { DefaultSettings, SettingValues } from '#common/creation/default-settings.ts'
import type { GenerationJob, GenerationRequest } from '#common/creation/jobs.ts'
import type { MediaAsset } from '#common/creation/media.ts'
import { layOver, type QuickVideoRun, quickVideoStore } from '../model/requests/quick-video-run.ts'
import { commitWorkflow } from '../model/workflow/changes.ts'
import { idOf } from '../model/workflow/fixture.ts'
import { normalizeWorkflowState } from '../model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '../model/workflow/state.ts'
import { createQuickVideoRunner, type QuickVideoNeeds } from './quick-video.ts'

const asset = (kind: string, start: string, more: Partial<MediaAsset> = {}): MediaAsset => ({
  id: idOf(start),
  kind,
  name: kind,
  created_at: 1_791_000_000,
  ...more,
})
export const [voice, avatar, music] = [asset('voice', 'c1'), asset('avatar', 'c2'), asset('music', 'c3')]

/** A project with copy, voice, person and cover: ready for a one-click video. */
export const readyState = (more: Partial<WorkflowState> = {}): WorkflowState => ({
  ...signedInWorkflowState,
  copy: '今天聊聊厨房。',
  voiceId: voice.id,
  avatarId: avatar.id,
  coverDefaultsApplied: true,
  projectId: idOf('d0'),
  sourceRevision: 0,
  ...more,
})

const values: SettingValues = {
  packaging: '',
  cover: 'style-12',
  grade: 21,
  captions: false,
  style: '',
  pip: false,
  sound: true,
  music: { id: music.id, volume: 40 },
}
export const defaults: DefaultSettings = {
  revision: 1,
  global_revision: 1,
  settings: values,
  global_settings: values,
  overrides: {},
  issues: {},
  options: {
    packaging: [],
    music: [music],
    custom_styles: [],
    covers: [12, 14].map(style => ({ id: `style-${style}`, name: `风格 ${style}`, legacy_template: style })),
  },
}

/** When the cloud deletes all results; in Unix seconds. */
export const endOfResults = 4_000_000_000

/**
 * The media kind for each job kind. It has to agree with the kinds the stages expect, because they
 * reject a result of another kind.
 */
const results = { voice: 'audio', avatar: 'video', effects: 'video', cover: 'cover' } as const

/** What survives a crash of the program: the disk, and an idempotent cloud. */
export function createWorld(state = readyState()) {
  const disk = new Map([['workflow', JSON.stringify(state)]])
  // Keyed by the order's key, not by the job's id: a resent order finds its first job here.
  const jobs = new Map<string, GenerationJob & { body: string; looks: number }>()
  const titles = new Set<string>()
  return {
    disk,
    jobs,
    titles,
    /** What was paid for, in order. */
    paid: () => [...[...jobs.values()].map(({ kind }) => kind), ...[...titles].map(() => 'title')].sort(),
    // Takes the first entry besides the workflow as the run, and returns null while there is none.
    run: (): QuickVideoRun => JSON.parse(disk.get([...disk.keys()].find(key => key !== 'workflow') ?? '') ?? 'null'),
    create(body: GenerationRequest, key: string): GenerationJob {
      const text = JSON.stringify(body)
      const known = jobs.get(key)
      // A key stands for one exact body: the same text again returns the known job, a different
      // one fails with 409.
      if (known && known.body !== text) throw Object.assign(new Error('另一份内容'), { status: 409 })
      // New ids follow the number of jobs: the first order gets `idOf('e0')`, the second
      // `idOf('e1')`.
      const id = known?.id ?? idOf(`e${jobs.size}`)
      const job = { id, kind: body.kind, status: 'queued', snapshot: body } as const
      if (!known) jobs.set(key, { ...job, body: text, looks: 0 })
      return job
    },
    look(id: string): GenerationJob {
      const job = [...jobs.values()].find(job => job.id === id)
      if (!job) throw Object.assign(new Error('任务不存在'), { status: 404 })
      const { body: _, looks, ...told } = job
      job.looks++
      // `looks` was read before it was incremented, so the first look answers `running` and the
      // second `succeeded`.
      if (looks === 0) return { ...told, status: 'running' }
      // The avatar stage copies this revision into the run's input, where it replaces the 0 of
      // `readyState`.
      const snapshot = job.kind === 'avatar' ? { ...job.snapshot, confirmed_source_revision: 1 } : job.snapshot
      // The artifact's id is the job's id with its first "e" turned into "f"; `media` in `boot`
      // reverses this to find the job.
      return { ...told, status: 'succeeded', artifact_id: id.replace('e', 'f'), snapshot }
    },
  }
}
export type World = ReturnType<typeof createWorld>

/**
 * Starts the program and crashes it at the external call number `dieAt`. At a half number the call takes effect, but its
 * answer is lost.
 */
export function boot(
  world: World,
  { dieAt = Number.POSITIVE_INFINITY, ...others }: Partial<QuickVideoNeeds> & { dieAt?: number } = {},
) {
  // Counts calls through `outside`. Functions passed in `others` replace the ones below without
  // that wrapper, so they aren't counted unless they are wrapped themselves.
  let steps = 0
  let state = normalizeWorkflowState(signedInWorkflowState, JSON.parse(world.disk.get('workflow') ?? ''))
  const told: string[] = []
  const seen: string[] = []

  const outside =
    <Input extends unknown[], Answer>(work: (...input: Input) => Answer | Promise<Answer>) =>
    async (...input: Input): Promise<Answer> => {
      steps++
      // With `dieAt` 3 the third call never does its work. With 2.5 the second call does it, and
      // its answer is dropped below because 2 + 0.5 equals 2.5.
      if (steps === dieAt) return die()
      const answer = await work(...input)
      return steps + 0.5 === dieAt ? die() : answer
    }
  // The promise never settles, so the code awaiting the call goes no further, neither with a
  // result nor with an error. `runner` is declared below, so a call must not die while the runner
  // is still being created.
  function die(): Promise<never> {
    runner.dispose()
    return new Promise(() => {})
  }

  const update = (change: (state: WorkflowState) => WorkflowState) => {
    state = commitWorkflow(state, change(state))
  }
  const store = quickVideoStore(
    {
      ready: Promise.resolve(),
      get: key => world.disk.get(key) ?? null,
      set: async (key, text) => void world.disk.set(key, text),
    },
    'u1',
  )
  // The user id in `snapshot` is the one the store was created with; both have to stay the same
  // for the run to be found.
  const runner = createQuickVideoRunner({
    snapshot: () => ({ generation: 1, user: { id: 'u1', phone_masked: '' }, reason: 'login' }),
    speech: () => ({ ownerId: 'u1', phase: 'unavailable' }),
    draft: () => state,
    load: outside(store.load),
    save: outside(store.save),
    apply: outside(run => {
      layOver(update, run)
      world.disk.set('workflow', JSON.stringify(state))
    }),
    assets: outside(() => [voice, avatar, music]),
    // Not wrapped, so these calls don't shift the numbers that `dieAt` refers to.
    brandAssets: async () => ({ items: [] }),
    localizeMedia: async value => value,
    defaultSettings: outside(() => defaults),
    packagingTemplates: outside(() => []),
    create: outside(world.create),
    job: outside(world.look),
    media: outside(id => {
      const job = [...world.jobs.values()].find(job => job.id === id.replace('f', 'e'))
      const kind = results[job?.kind as keyof typeof results]
      return { asset: { ...asset(kind, ''), id }, url: `https://media.example/${id}`, expires_at: endOfResults }
    }),
    findPaid: async () => undefined,
    dropOrder: async () => {},
    keepOrder: async () => {},
    keepTitle: async () => {},
    offerToLeave: () => () => {},
    recoverPicture: async () => {},
    title: outside((_, __, key) => {
      world.titles.add(key)
      return { text: '厨房 #清洁' }
    }),
    titleRequest: outside(key => ({
      status: world.titles.has(key) ? 'succeeded' : 'unknown',
      result: { text: '厨房' },
    })),
    navigate: path => void seen.push(path),
    // Records `end` when the runner reports that it is no longer busy, and nothing when it becomes
    // busy.
    change: busy => void (busy || seen.push('end')),
    complete: () => void seen.push('complete'),
    failure: message => void told.push(message),
    uuid: () => crypto.randomUUID(),
    ...others,
  })
  return {
    runner,
    told,
    seen,
    state: () => state,
    /** A change by the user. */
    change(patch: Partial<WorkflowState>) {
      // Goes to the disk at once and isn't counted as a call, so the change is still there after
      // the next boot.
      update(now => ({ ...now, ...patch }))
      world.disk.set('workflow', JSON.stringify(state))
    },
    // For `dieAt` 2.5 this holds from the start of the second call, for 3 from the start of the
    // third.
    isDead: () => steps >= dieAt - 0.5 && dieAt !== Number.POSITIVE_INFINITY,
  }
}
