/*
 * Checks how a project from the cloud is merged into the local workflow state, and which text its
 * titles are written from. Most cases build a state and a project from the fixture, call
 * `mergeProjectIntoWorkflow`, and often pass the result to a second merge, since putting work away
 * only proves itself when the work comes back. `projectNeedsMerge` has to agree with the merge:
 * once a project is merged, it must report nothing left to do. Several cases send the state
 * through JSON and `normalizeWorkflowState` in between, so what is put away must also survive
 * being stored.
 */
import { expect, test } from 'vitest'
import { hasExpired } from '#common/creation/media.ts'
import type { CreationMode } from '#common/creation/modes.ts'
import type { CreationProject, ProjectOutput } from '#common/creation/projects.ts'
import { settleJob } from '../requests/jobs.ts'
import { artifact, artifactId, fullState, idOf, jobId, projectOf } from '../workflow/fixture.ts'
import { normalizeWorkflowState } from '../workflow/normalize.ts'
import type { ArtifactKind, WorkflowState } from '../workflow/state.ts'
import { mergeProjectIntoWorkflow, projectNeedsMerge, titleSourceText } from './binding.ts'

test('binding to another source keeps the voice and nothing that was made from the old one, and is done once', () => {
  const project = projectOf({ source: { id: idOf('e'), kind: 'avatar', name: '新原片', created_at: 1 } })
  // The avatar's id differs from the source's id, so the merge invalidates what depended on it.
  // The pending jobs go too: `jobOfSource` keeps an avatar job only if an output of the project
  // links it to the new source.
  const merged = mergeProjectIntoWorkflow(fullState(), project)
  expect(Object.keys(merged.artifacts)).toEqual(['audio', 'avatar'])
  expect(merged.artifacts.avatar).toMatchObject({ id: idOf('e'), label: '新原片' })
  expect(merged).toMatchObject({ pendingJobs: {}, title: '' })
  expect(projectNeedsMerge(fullState(), project)).toBe(true)
  expect(projectNeedsMerge(merged, project)).toBe(false)
  // Merging must be idempotent, because the same project can arrive again without any change.
  expect(mergeProjectIntoWorkflow(merged, project)).toEqual(merged)
})

test.each([true, false])(
  'on the way to a new digital human the old one does not come back (available: %s)',
  available => {
    const { audio, outfit } = fullState().artifacts
    // No avatar, but the same project and source revision: `hasLeftSource` reads this combination
    // as a digital human that the user has dropped. The pending job is not part of that check, but
    // must survive the merge.
    const state = fullState({ artifacts: { audio, outfit }, pendingJobs: { avatar: jobId('avatar') } })
    const source = { id: artifactId('avatar'), kind: 'avatar', name: '旧原片', created_at: 1, available }
    expect(mergeProjectIntoWorkflow(state, projectOf({ source }))).toEqual(state)
    expect(projectNeedsMerge(state, projectOf({ source }))).toBe(false)

    // The grown revision ends the "dropped" state, so a source with another id is taken over. With
    // the old revision it would be ignored like the one above.
    const finished = projectOf({ source: { ...source, id: idOf('e'), available: true }, source_revision: 3 })
    expect(mergeProjectIntoWorkflow(state, finished).artifacts.avatar?.id).toBe(idOf('e'))
  },
)

test('a digital human that was left takes no film out of the project until the user fetches it', () => {
  const left = jobId('avatar')
  const ordered = fullState({ pendingJobs: { avatar: left } })
  // Settling the job without a result must leave a trace in `leftAvatars`, and that has to survive
  // the JSON round trip. `withFollowedSource` finds out from it that nobody waits for this job's
  // film any more.
  const state = JSON.parse(JSON.stringify(settleJob(ordered, 'avatar', left)))
  // Newest first: index 0 is film `e` of revision 3, made by the job that was left; index 1 is the
  // film the workflow already holds, of revision 2, made by job `9`.
  const made = [idOf('e'), artifactId('avatar')].map((id, at) => ({
    role: 'source',
    source_revision: 3 - at,
    job_id: [left, idOf('9')][at],
    asset: { id, kind: 'video', name: '视频原片', created_at: 2 - at },
  }))
  const project = projectOf({ outputs: made, source: made[0]?.asset, source_revision: 3 })
  const merged = mergeProjectIntoWorkflow(normalizeWorkflowState(fullState({ artifacts: {} }), state), project)
  // The revision is taken over although the film is not. Otherwise `projectNeedsMerge` would stay
  // true and the merge would be repeated for nothing.
  expect(merged).toMatchObject({ title: ordered.title, sourceRevision: 3 })
  expect(Object.values(merged.artifacts).map(({ id }) => id)).toEqual(
    Object.values(ordered.artifacts).map(({ id }) => id),
  )
  expect(projectNeedsMerge(merged, project)).toBe(false)

  // He does, and closes the program before it has come.
  const fetched = mergeProjectIntoWorkflow({ ...merged, pendingJobs: { avatar: left } }, project)
  // With the job pending again, its film no longer counts as left, so `e` replaces the held one.
  // The job stays pending because only its result tells what is said in the video.
  expect(fetched).toMatchObject({ artifacts: { avatar: { id: idOf('e') } }, pendingJobs: { avatar: left } })
  // A newer one from another computer is taken over, as ever.
  const [first] = made
  // Job `8` was never left here, so the exception for left jobs doesn't apply to its film.
  const newer = { ...first, job_id: idOf('8'), asset: { ...first?.asset, id: idOf('7') } } as ProjectOutput
  const elsewhere = { ...project, outputs: [newer, ...made], source: newer.asset, source_revision: 4 }
  expect(mergeProjectIntoWorkflow(merged, elsewhere).artifacts.avatar?.id).toBe(idOf('7'))
})

const clip = (start: string) => ({ id: idOf(start), kind: 'video', name: start, created_at: 1 })

// `sourceMuted` follows the project, whatever was stored: it is the opposite of `keepSound`. The
// stored value decides the rest: a film stored with sound is outdated in a silent project, while
// one stored as silent turns into `defaultsMuted` when the project keeps the sound.
test.each<[keepSound: boolean, stored: boolean, bound: Partial<WorkflowState>]>([
  [true, true, { sourceMuted: false, defaultsMuted: true, videoStale: false }],
  [true, false, { sourceMuted: false, defaultsMuted: false, videoStale: false }],
  [false, true, { sourceMuted: true, defaultsMuted: false, videoStale: false }],
  // The film has its sound, although that was switched off.
  [false, false, { sourceMuted: true, defaultsMuted: false, videoStale: true }],
])('an older draft keeps its films (sound kept: %s, stored as silent: %s)', (keepSound, stored, bound) => {
  const made: Partial<WorkflowState> = {
    effectsMode: 'auto',
    automaticDefaultsApplied: true,
    sourceMuted: stored,
    title: '新茶',
    artifacts: { source: artifact('source', idOf('a')), video: artifact('video', idOf('c')) },
  }
  // The same packaging is stored twice, as the current one of clip `a` and under the id of clip
  // `b`, so that both places are tested with older data.
  const before = fullState({ ...made, creationMode: 'live', otherVideos: { [idOf('b')]: made } })
  const draft = JSON.parse(JSON.stringify(before))
  const project = projectOf({ mode: 'live', draft: { keepSound }, source: clip('a') })
  const merged = mergeProjectIntoWorkflow(normalizeWorkflowState(fullState({ artifacts: {} }), draft), project)
  expect(merged).toMatchObject({ ...bound, title: '新茶', artifacts: { video: { id: idOf('c') } } })
  expect(projectNeedsMerge(merged, project)).toBe(false)
  // Clip `b` gets its packaging from `otherVideos`. The sounds have to be separated again after
  // that exchange, or the older entry would come back with its stored values.
  const other = mergeProjectIntoWorkflow(merged, { ...project, source: clip('b'), source_revision: 3 })
  expect(other).toMatchObject({ ...bound, title: '新茶', artifacts: { video: { id: idOf('c') } } })
})

test('the sound is switched for the films: the settings of the next one stay', () => {
  const silent = projectOf({ mode: 'live', draft: { keepSound: false }, source: clip('a') })
  // Without `keepSound` the sound is on: only an explicit `false` mutes a project.
  const sounding = { ...silent, draft: {} }
  const blank = mergeProjectIntoWorkflow(fullState({ creationMode: 'live', artifacts: {}, pendingJobs: {} }), silent)
  const made = { ...blank, title: '新茶', artifacts: { ...blank.artifacts, video: artifact('video', idOf('c')) } }
  const next = mergeProjectIntoWorkflow(made, sounding)
  // The source is the same, yet title and film are put away, because they belong to the silent
  // version.
  expect([next.title, Object.keys(next.artifacts)]).toEqual(['', ['source']])
  // The style is changed while the silent film is away. On return the newer style wins over the
  // one the film was made with, which is why the film comes back as stale.
  const back = mergeProjectIntoWorkflow({ ...next, effectStyle: '积木风格' }, silent)
  expect(back).toMatchObject({ title: '新茶', effectStyle: '积木风格', videoStale: true, artifacts: made.artifacts })

  // What the clip shows was described anew while a film of the other sound was being made.
  const making = { ...blank, copy: '旧茶', pendingJobs: { effects: jobId('effects') } }
  const described = { ...sounding, draft: { titleSourceCopy: { sourceId: idOf('a'), text: '新茶' } } }
  // The sound changes and the new description arrives in the same merge. The job must be put away
  // with the silent version, but its old copy must not return with it.
  const left = mergeProjectIntoWorkflow(making, described)
  const again = mergeProjectIntoWorkflow(left, { ...described, draft: { ...described.draft, keepSound: false } })
  expect(again).toMatchObject({ copy: '新茶', pendingJobs: making.pendingJobs })
})

test.each([false, true])(
  'a film made by the defaults is outdated only by silent ones (%s) once its sound is back',
  defaultsMuted => {
    const sounding = projectOf({ mode: 'live', source: clip('a') })
    const silent = { ...sounding, draft: { keepSound: false } }
    // The starting point is a film whose settings were laid by the automatic defaults, with the
    // sound on.
    const automatic = { effectsMode: 'auto', automaticDefaultsApplied: true, defaultsMuted: false } as const
    const blank = fullState({ ...automatic, creationMode: 'live', artifacts: {}, pendingJobs: {} })
    const begun = mergeProjectIntoWorkflow(blank, sounding)
    const made = { ...begun, artifacts: { ...begun.artifacts, video: artifact('video', idOf('c')) } }
    const muted = mergeProjectIntoWorkflow(made, silent)
    // The style changes here as well, but for a film made by the defaults that alone doesn't
    // count. It is stale only if the defaults were laid for silent footage in the meantime.
    const back = mergeProjectIntoWorkflow({ ...muted, effectStyle: '积木风格', defaultsMuted }, sounding)
    expect(back).toMatchObject({ effectStyle: '积木风格', videoStale: defaultsMuted, artifacts: made.artifacts })
  },
)

test('only filmed footage is silenced by its project, and not once a remix is confirmed', () => {
  const muted = (more: Partial<CreationProject>) => mergeProjectIntoWorkflow(fullState(), projectOf(more)).sourceMuted
  const source = projectOf().source
  expect(muted({ mode: 'live', draft: { keepSound: false } })).toBe(true)
  expect(muted({ mode: 'live' })).toBe(false)
  expect(muted({ mode: 'creative', draft: { keepSound: false } })).toBe(false)
  // The remix counts only because its `assetId` is the id of the project's source; then
  // `keepSound` is no longer looked at.
  expect(muted({ mode: 'live', draft: { keepSound: false, remixConfirmed: { assetId: source?.id } } })).toBe(false)
})

test('packaging comes back with its video, and a new one begins with nothing that was made of another', () => {
  // The revision modulo 2 picks the source: 2 gives `a`, 3 gives `b` and 4 gives `a` again. So the
  // first video returns under a higher revision, and must be recognized by its id.
  const sources = ['a', 'b'].map(id => ({ id: idOf(id), kind: 'video', name: id, created_at: 1 }))
  const versions = [2, 3, 4].map(source_revision =>
    projectOf({ mode: 'creative', source: sources[source_revision % 2], source_revision }),
  )
  const [first, second, again] = versions as [CreationProject, CreationProject, CreationProject]
  const blank = mergeProjectIntoWorkflow(fullState({ creationMode: 'creative', artifacts: {}, pendingJobs: {} }), first)
  // What was typed before there was any video is for this one.
  expect(blank.coverBrief).toBe(fullState().coverBrief)
  const made = { video: artifact('video', idOf('c')), cover: artifact('cover', idOf('d')) }
  const written = { coverAutomatic: false, coverContent: { headline: '新茶上市' }, coverPhotoJobId: idOf('e') }
  const laidDefaults = { before: { bigText: false }, defaults: [['bigText', true]] } as const
  const packaged: WorkflowState = {
    ...blank,
    title: '新茶',
    copy: '口播',
    effectStyle: '积木风格',
    laidDefaults,
    coverStyle: 12,
    ...written,
    artifacts: { ...blank.artifacts, ...made },
    pendingJobs: { cover: jobId('cover') },
  }

  // Going to `b` puts the packaging of `a` away under its source, including the cover job that is
  // still pending.
  const other = mergeProjectIntoWorkflow(packaged, second)
  expect(other).toMatchObject({ title: '', pipConfig: undefined, pendingJobs: {}, sourceRevision: 3 })
  expect(other).toMatchObject({ coverAutomatic: true, coverContent: {}, coverBrief: undefined })
  expect(other.coverPhotoJobId).toBeUndefined()
  expect(Object.keys(other.artifacts)).toEqual(['source'])

  // `b` gets settings of its own, so that a mix-up between the two videos would show in either
  // direction.
  const own = { effectStyle: 'MG动画', laidDefaults: undefined, coverStyle: 3, title: '别的' }
  const stored = JSON.parse(JSON.stringify({ ...other, ...own }))
  // Also when the cloud has deleted the video since.
  const expired = { ...again, source: again.source && { ...again.source, available: false } }
  const back = mergeProjectIntoWorkflow(normalizeWorkflowState(fullState({ artifacts: {} }), stored), expired)
  expect(back).toMatchObject({
    title: '新茶',
    copy: '口播',
    effectStyle: '积木风格',
    laidDefaults,
    coverStyle: 12,
    sourceRevision: 4,
    ...written,
  })
  expect(back).toMatchObject({ artifacts: made, pendingJobs: { cover: jobId('cover') } })
  // The exchange works both ways: returning to `a` has put the settings of `b` away in turn.
  expect(mergeProjectIntoWorkflow(back, second).title).toBe('别的')
})

test.each<[mode: CreationMode, held: ArtifactKind]>([
  ['digital', 'avatar'],
  ['creative', 'source'],
  ['heartfelt', 'source'],
])('a %s video stays packaged when the revision of its project has grown, and when it has expired', (mode, held) => {
  const source = { id: artifactId(held), kind: 'video', name: '原片', created_at: 1 }
  const grown = projectOf({ mode, source, source_revision: 5 })
  const expired = { ...grown, source: { ...source, available: false } }
  const state = fullState({ creationMode: mode })
  const { title, artifacts, pendingJobs } = state
  // Both projects are merged into the same initial state, so the second doesn't profit from the
  // first.
  for (const project of [grown, expired]) {
    expect(projectNeedsMerge(state, project)).toBe(true)
    const merged = mergeProjectIntoWorkflow(state, project)
    expect(merged).toMatchObject({ title, pendingJobs, sourceRevision: 5 })
    expect(Object.keys(merged.artifacts)).toEqual(Object.keys(artifacts))
    // A source that the cloud has deleted gets `expiresAt` 0 but keeps its id. It therefore counts
    // as expired, not as another source, and the packaging stays.
    expect([projectNeedsMerge(merged, project), hasExpired(merged.artifacts[held]?.expiresAt)]).toEqual([
      false,
      project === expired,
    ])
  }
})

/**
 * Speech is disabled, so the brief offers its description. That comes before the intent, which is
 * used only when `commerce` is missing.
 */
const form = { commerce: { speechEnabled: false, description: '新茶上市' }, intent: '拍一杯茶' }
const source = { sourceId: artifactId('avatar') }
const ordered = { videoIntent: { key: 'the-order-of-croissants', jobId: jobId('avatar'), body: { prompt: '拍可颂' } } }
const filmed = { id: artifactId('avatar'), kind: 'video', name: '可颂', created_at: 1 }
/**
 * Links the order's job to the project's source. With this output the ordered prompt "拍可颂" is the
 * title text; without it the order may belong to another film, and the intent "下一个想法" is used.
 */
const outputs = [{ role: 'source', job_id: jobId('avatar'), source_revision: 2, asset: filmed }]

// The rows follow the precedence: heartfelt text alone in its mode, then a copy written for this
// very source, the confirmed remix, the brief, and last the filmed idea. A copy with another
// `sourceId` is passed over, and values that are not records count as empty instead of failing.
test.each<[text: string, more: Partial<CreationProject>]>([
  ['走心', { mode: 'heartfelt', draft: { heartfelt: { text: '走心' }, form } }],
  ['', { mode: 'heartfelt', draft: { form } }],
  ['写好的', { draft: { titleSourceCopy: { ...source, text: '写好的' }, form } }],
  [
    '混剪',
    { draft: { titleSourceCopy: { sourceId: 'x' }, remixConfirmed: { assetId: source.sourceId, text: '混剪' } } },
  ],
  ['新茶上市', { draft: { form } }],
  ['拍一杯茶', { draft: { form: { ...form, commerce: null } } }],
  ['拍可颂', { draft: { form: { intent: '下一个想法', prompt: '拍可颂' }, ...ordered }, outputs }],
  ['下一个想法', { draft: { form: { intent: '下一个想法', prompt: '拍可颂' }, ...ordered } }],
  ['', { draft: { form: 7, heartfelt: null } }],
  ['', { mode: 'motion', draft: { form: { prompt: '保持人物的面部特征' } } }],
])('a title is written from "%s" %#', (text, more) => {
  expect(titleSourceText(projectOf({ mode: 'creative', ...more }))).toBe(text)
})
