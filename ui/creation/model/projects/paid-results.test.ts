/*
 * Sends a simulated user through three projects by random moves and checks after each move that
 * videos, covers, titles and pending jobs stay with the footage, text and sound setting they were
 * made for. `startWalk` drives the workflow state through the merge, commit, order and settle
 * functions, and keeps a simple model beside it: `wishes` for the silence that defaults ask for,
 * `ordered` for the requests behind the jobs. The test keeps its own record in `left` and `paid`
 * and compares the state with it, so both models must follow any change of the rules.
 */
import { expect, test } from 'vitest'
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import { randomFrom } from '../../../../tests/support/troubles.ts'
import { applyEffectDefaults } from '../default-settings.ts'
import { coverJobBody, effectsJobBody } from '../requests/bodies.ts'
import { attachPendingJob, settleJob } from '../requests/jobs.ts'
import { commitWorkflow, replaceCopy } from '../workflow/changes.ts'
import { artifact, idOf, projectOf } from '../workflow/fixture.ts'
import { normalizeWorkflowState } from '../workflow/normalize.ts'
import { signedInWorkflowState, sourceVideoArtifact, type WorkflowState } from '../workflow/state.ts'
import { mergeProjectIntoWorkflow, projectNeedsMerge, projectSourceMuted } from './binding.ts'

/**
 * Everything but `sound` is fixed, so two uses of the defaults can differ only in whether they ask
 * for silence.
 */
const defaults = (sound: boolean) =>
  applyEffectDefaults({
    settings: { packaging: '', style: '', grade: null, captions: true, music: { id: '', volume: 40 }, sound },
    options: { packaging: [], music: [], custom_styles: [] },
    issues: {},
  } as unknown as DefaultSettings)

type Work = {
  project: CreationProject
  state: WorkflowState
  /** Whether the defaults ask for silence, by the video that they were applied to. */
  wishes: Record<string, boolean>
}
/**
 * Without a source video this is an empty string, which also serves as a key: a wish made before
 * the first video is stored under it.
 */
const sourceOf = ({ state }: Work) => sourceVideoArtifact(state)?.id ?? ''
/** Only filmed footage gets its settings back. */
const placeOf = (work: Work) => (work.project.mode === 'digital' ? '' : sourceOf(work))

/**
 * The trip through JSON leaves only what a stored state could hold; normalizing and merging then
 * rebuild the rest, as after a reload.
 */
const restarted = (state: WorkflowState, project: CreationProject) =>
  mergeProjectIntoWorkflow(normalizeWorkflowState(signedInWorkflowState, JSON.parse(JSON.stringify(state))), project)

/** A user's random way through several projects. */
function startWalk(seed: number) {
  const random = randomFrom(seed)
  const among = (count: number) => Math.floor(random() * count)
  let made = 0
  // `made` also numbers the texts and titles, so no number is used twice in a walk and an old
  // result can't pass for a new one.
  const newId = () => idOf(`${++made}`.padStart(8, 'a'))

  const works = (['live', 'live', 'digital'] as const).map((mode, index): Work => {
    const project = projectOf({ id: idOf(`d${index}`), mode, source: null })
    const state = mergeProjectIntoWorkflow(signedInWorkflowState, project)
    return { project, state, wishes: {} }
  })
  /** The requests by their jobs, and whether the defaults asked for silence: a film's settings stay until it is made. */
  const ordered = new Map<string, { body: object; wish: boolean }>()
  let open = 0
  const work = () => works[open] as Work
  const change = (next: WorkflowState, byDefaults = false) => {
    work().state = commitWorkflow(work().state, next, byDefaults)
  }
  function follow(project: CreationProject) {
    work().project = project
    // The merge is skipped when `projectNeedsMerge` says no, so a wrong answer from it shows up as
    // a failed expectation later in the walk.
    if (projectNeedsMerge(work().state, project)) work().state = mergeProjectIntoWorkflow(work().state, project)
    const { effects } = work().state.pendingJobs
    // Returning to a video whose film is still being made restores the settings of that order, so
    // the wish noted with the job replaces the one noted for the place.
    if (effects) work().wishes[placeOf(work())] = ordered.get(effects)?.wish === true
  }
  // Two fixed videos for each project let a walk come back to earlier footage, which new ids would
  // never do.
  const clips = works.map(() => [newId(), newId()])

  const isFilming = () => work().state.pendingJobs.effects !== undefined
  /** Orders something, or finishes what was ordered. */
  function order(kind: 'effects' | 'cover') {
    const { state } = work()
    if (!sourceVideoArtifact(state) || (kind === 'cover' && !state.title)) return
    const job = state.pendingJobs[kind]
    // The same move orders and finishes: the first call leaves a pending job, the next one for
    // that kind settles it with the body it was ordered with, even if the settings have changed
    // since.
    if (job) {
      const result = artifact(kind === 'effects' ? 'video' : 'cover', job, ordered.get(job)?.body)
      return change(settleJob(state, kind, job, result))
    }
    const id = newId()
    const body = kind === 'effects' ? effectsJobBody(state) : coverJobBody(state)
    ordered.set(id, { body, wish: work().wishes[placeOf(work())] === true })
    change(attachPendingJob(state, state, kind, id))
  }

  const moves = {
    restart: () => {
      work().state = restarted(work().state, work().project)
    },
    'another project': () => {
      open = among(works.length)
      work().state = restarted(work().state, work().project)
    },
    'defaults on': () => {
      // While a film is pending its settings are held, so the move does nothing and the model's
      // wish must stay untouched too.
      if (isFilming()) return
      const sound = among(2) > 0
      change({ ...work().state, ...defaults(sound) }, true)
      work().wishes[placeOf(work())] = !sound
    },
    'defaults off': () => {
      if (isFilming()) return
      change({ ...work().state, effectsMode: 'custom' })
      work().wishes[placeOf(work())] = false
    },
    'sound switched': () => {
      const { project } = work()
      // Only an explicit `false` means muted. An unset `keepSound` counts as sound on, so the
      // first switch turns it to `false`.
      follow({ ...project, draft: { ...project.draft, keepSound: project.draft.keepSound === false } })
    },
    'new text': () => {
      if (work().project.mode === 'digital') change(replaceCopy(work().state, `第${++made}篇`))
    },
    'new source': () => {
      const { project } = work()
      const id = project.mode === 'digital' ? newId() : clips[open]?.[among(2)]
      const source = { id: id ?? '', kind: 'video', name: '原片', created_at: 1, duration: 9 }
      const { wishes } = work()
      // Must run before `follow`, while `placeOf` still points to the previous video: footage seen
      // for the first time inherits that video's wish, and footage seen before keeps its own.
      wishes[source.id] ??= wishes[placeOf(work())] ?? false
      follow({ ...project, source, source_revision: project.source_revision + 1 })
    },
    film: () => order('effects'),
    title: () => change({ ...work().state, title: `标题${++made}` }),
    cover: () => order('cover'),
  }
  return {
    work,
    move() {
      const name = Object.keys(moves)[among(Object.keys(moves).length)] as keyof typeof moves
      moves[name]()
      return name
    },
  }
}

const asksForSilence = (work: Work) => projectSourceMuted(work.project) || work.wishes[placeOf(work)] === true
/**
 * Absent entries are filtered out by the caller, so a project with nothing ordered gives an empty
 * list.
 */
const paidFor = ({ artifacts: { video, cover }, pendingJobs, title }: WorkflowState) => [
  ...[video?.id, cover?.id, title],
  ...[pendingJobs.effects, pendingJobs.cover],
]

test.each(Array.from({ length: 40 }, (_, seed) => seed))(
  'what is paid for stays with what it was made from, and has the sound that was asked for (walk %s)',
  seed => {
    const { work, move } = startWalk(seed)
    /** How each video was seen last, and what was paid for it with either position of its switch. */
    const left = new Map<string, { muted: boolean; silent: boolean }>()
    const paid = new Map<string, unknown[]>()
    const way: string[] = []
    // The last twelve moves go into the hint of each expectation, which is usually enough to see
    // how a walk got there.
    for (let step = 0; step < 150; step++) {
      const name = move()
      const { state, project } = work()
      way.push(name)
      const hint = `${way.slice(-12).join(', ')} in ${project.mode}`
      const { video } = state.artifacts
      const silent = asksForSilence(work())
      if (sourceOf(work())) expect(effectsJobBody(state).mute_source === true, hint).toBe(silent)
      if (video) expect(video.snapshot.reference_id, hint).toBe(sourceOf(work()))
      if (video && !state.videoStale) expect(video.snapshot.mute_source === true, hint).toBe(silent)

      const muted = projectSourceMuted(project)
      // The text is part of the key only for digital projects, where a new text means a new film;
      // elsewhere that place holds `false`.
      const origin = JSON.stringify([project.id, sourceOf(work()), project.mode === 'digital' && state.copy])
      const before = left.get(origin)
      // Results are recorded by footage and switch position, so flipping the switch back is
      // expected to bring back what was paid for in that position.
      const [own, other] = [origin + muted, origin + !muted]
      // Silent with either position, by the defaults: it is the same film.
      const isMoved = before?.muted === !muted && before.silent === silent && !paid.has(own)
      // Read before the entry is deleted below. Example: the defaults ask for silence and the
      // switch goes from sound to muted; `silent` is true both times, so the results move from
      // `other` to `own`.
      const expected = paid.get(isMoved ? other : own) ?? []
      if (isMoved) paid.delete(other)
      const results = paidFor(state).filter(Boolean)
      // The three excluded moves change the results themselves; what they leave becomes the new
      // record on the next line. After any other move the results must equal the record.
      if (!['film', 'title', 'cover'].includes(name)) expect(results, hint).toEqual(expected)
      if (results.length > 0) paid.set(own, results)
      left.set(origin, { muted, silent })
    }
  },
)
