/*
 * Checks what each change of a workflow takes with it: which results and jobs are left, and which
 * other fields change. A large table runs one change per row on a prepared state, and a single
 * body compares the outcome with what the row expects. Most of these states come from `fullState`,
 * where every result and job exists, so that a loss shows. The last two tests follow several
 * changes in a row: settings that leave a paid video and return to it, and commits that move marks
 * and swap template inputs.
 */
import { expect, test } from 'vitest'
import type { GenerationKind } from '#common/creation/jobs.ts'
import { mergeProjectIntoWorkflow } from '../projects/binding.ts'
import { attachPendingJob, settleJob } from '../requests/jobs.ts'
import { changeSpeechProfile, clearDownstream, commitWorkflow, editCopy, replaceCopy } from './changes.ts'
import { applyDefaultsPatch, invalidateEffects } from './effects.ts'
import { artifact, artifactId, fullState, idOf, jobId, photoId, projectOf } from './fixture.ts'
import { normalizeWorkflowState } from './normalize.ts'
import { applyOutfitResult, rebuildPhotoEditChain, undoPhotoEdit } from './photo-edits.ts'
import type { ArtifactKind, WorkflowState } from './state.ts'

/**
 * The cover document is put together from parts, so that a row can expect it without its highlight
 * or without its person while the scale and the blur stay.
 */
const look = { version: 1, style: 3, edits: { headline: { scale: 2 } }, photo: { blur: true } } as const
/**
 * Spreading replaces `edits` as a whole, so the scale has to be repeated here.
 */
const highlight = { edits: { headline: { scale: 2, highlight: '厨房' } } }
const person = { photo: { ...look.photo, source_asset_id: idOf('e1') } }
/**
 * These values differ from the ones in `noWords` and `noPerson`; otherwise a reset wouldn't show
 * as a change.
 */
const cover = {
  coverAutomatic: false,
  coverCandidateCount: 1,
  coverPhotoJobId: idOf('e2'),
  coverDocument: { ...look, ...highlight, ...person },
} as const

const full = fullState(cover)
/**
 * Without a voice design, an edit of the copy or another dialect costs the results made from the
 * speech. With one, the rows expect them to stay.
 */
const plain = fullState({ ...cover, voiceDesign: undefined })
/**
 * Starts with the mark set, to show that it goes when the video is dropped or replaced.
 */
const stale = fullState({ ...cover, videoStale: true })
/**
 * The music is on because `inEffect` sets the volume to 0 otherwise, and a change of volume would
 * not count.
 */
const packaged = fullState({ packagingTemplate: 'morvia-news-1', bgm: true })
const fresh = idOf('e0')

/**
 * Calls `invalidateEffects` directly, so a row shows its consequences without those of a whole
 * commit.
 */
const effects = (patch: Partial<WorkflowState>) => (state: WorkflowState) =>
  invalidateEffects(state, { ...state, ...patch })
const attach = (kind: GenerationKind) => (state: WorkflowState) => attachPendingJob(state, state, kind, fresh)
/**
 * The job id is the one that `fullState` has under way for this kind, so the result belongs to a
 * pending job.
 */
const settle = (kind: GenerationKind, result: ArtifactKind, snapshot: object) => (state: WorkflowState) =>
  settleJob(state, kind, jobId(kind), artifact(result, fresh, snapshot))
/**
 * An edit made from the fixture's outfit. Other rows use it as the earlier photo that an undo
 * returns to.
 */
const edited = artifact('outfit', fresh, { reference_id: artifactId('outfit') })
const photo = { name: '照片', created_at: 1, kind: 'photo' }
/**
 * The chosen photo refers to 'f1', which refers to no other. The chain ends there, and the row
 * expects 'f1' as the new `avatarId`.
 */
const library = [
  { ...photo, id: photoId, photo_edit: { reference_id: idOf('f1') } },
  { ...photo, id: idOf('f1') },
]

/**
 * A row that leaves out one of these lists expects all of it to be kept. `fullState` makes every
 * kind, so a new kind has to be added here, too.
 */
const all = { artifacts: 'audio avatar video cover outfit source', jobs: 'voice avatar effects cover outfit' }
const noTimeline = { pipConfig: undefined }
/** The cover's words are written anew, and its person comes from the video. */
const noWords = {
  coverBrief: undefined,
  coverContent: {},
  coverAutomatic: true,
  coverCandidateCount: undefined,
  coverDocument: { ...look, ...person },
}
const noPerson = { coverPhotoJobId: undefined, coverDocument: { ...look, ...highlight } }
/**
 * `copyIntent` isn't included: the rows that give the copy another origin list it themselves.
 */
const noOrigin = { copyTitle: undefined, copyLabel: undefined, copyGeneration: undefined }

/** `left`: the results that a change keeps. The last member: other fields that change as a consequence. */
type Row = [name: string, WorkflowState, (state: WorkflowState) => WorkflowState, left: Partial<typeof all>, object]

// The rows for music show the effect of a template: without one, nothing is lost, because the
// music can be replaced in the finished video; with one, the effects job goes and the video
// becomes stale. In the row for defaults, the patch has empty results, jobs and title, yet those
// of the state before must survive.
test.each<Row>([
  ['copy edited, with a design', full, state => editCopy(state, '新'), {}, noOrigin],
  [
    'copy edited, without',
    plain,
    state => editCopy(state, '新'),
    { artifacts: 'outfit', jobs: 'outfit' },
    { ...noOrigin, ...noWords, title: '' },
  ],
  ['the same copy typed', full, state => editCopy(state, state.copy), {}, {}],
  [
    'the same copy with another origin',
    full,
    state => replaceCopy(state, state.copy, { copyLabel: '改写' }),
    {},
    { ...noOrigin, copyIntent: undefined, copyLabel: '改写' },
  ],
  [
    'copy replaced',
    stale,
    state => replaceCopy(state, '新', { copyTitle: '新题' }),
    { artifacts: 'outfit source', jobs: 'outfit' },
    {
      ...noOrigin,
      ...noTimeline,
      ...noWords,
      coverDocument: undefined,
      copyIntent: undefined,
      copyTitle: '新题',
      title: '',
      voicePreview: undefined,
      videoStale: false,
    },
  ],
  ['dialect changed, with a design', full, state => changeSpeechProfile(state, 'yue-CN'), {}, {}],
  [
    'dialect changed, without',
    plain,
    state => changeSpeechProfile(state, 'yue-CN'),
    { artifacts: 'outfit', jobs: 'outfit' },
    { ...noTimeline, title: '' },
  ],

  ['no effects setting changed', full, effects({ speed: 2 }), {}, {}],
  ['music changed', full, effects({ bgm: true }), {}, { bgm: true, effectsError: undefined }],
  [
    'music changed under a template',
    packaged,
    effects({ bgmVolume: 50 }),
    { jobs: 'voice avatar cover outfit' },
    { effectsError: undefined, videoStale: true },
  ],
  [
    'style changed',
    full,
    effects({ effectStyle: '积木风格' }),
    { jobs: 'voice avatar cover outfit' },
    { effectsError: undefined, videoStale: true },
  ],
  [
    'source changed',
    stale,
    effects({ artifacts: { ...stale.artifacts, avatar: artifact('avatar', idOf('e')) } }),
    { artifacts: 'audio avatar outfit source', jobs: 'voice avatar outfit' },
    { ...noPerson, effectsError: undefined, videoStale: false, title: '' },
  ],
  [
    'defaults applied',
    full,
    state => applyDefaultsPatch(state, { ...state, gradeEnabled: false, artifacts: {}, pendingJobs: {}, title: '' }),
    {},
    { videoStale: true },
  ],

  ['begun again at the copy', full, state => clearDownstream(state, 'copy'), { artifacts: '' }, {}],
  ['begun again later', full, state => clearDownstream(state, 'voice'), { artifacts: 'audio outfit source' }, {}],

  [
    'photo edited',
    full,
    state => applyOutfitResult(state, edited),
    { artifacts: 'audio outfit source', jobs: 'voice outfit' },
    { photoEditPrevious: full.artifacts.outfit, title: '' },
  ],
  [
    'photo edits found again',
    full,
    state => rebuildPhotoEditChain(state, library),
    { artifacts: 'audio outfit source' },
    { avatarId: idOf('f1') },
  ],
  [
    'photo edit undone',
    fullState({ photoEditPrevious: edited }),
    undoPhotoEdit,
    { artifacts: 'audio outfit source', jobs: '' },
    { photoEditPrevious: undefined, title: '' },
  ],
  [
    'all photo edits undone',
    fullState({ photoEditPrevious: edited }),
    state => undoPhotoEdit(state, true),
    { artifacts: 'audio source', jobs: '' },
    { photoEditPrevious: undefined, title: '' },
  ],

  [
    'voice ordered',
    full,
    attach('voice'),
    { artifacts: 'audio outfit', jobs: 'voice' },
    { title: '', coverBrief: undefined },
  ],
  [
    'digital human ordered',
    stale,
    attach('avatar'),
    { artifacts: 'audio avatar outfit source', jobs: 'voice avatar outfit' },
    { videoStale: false, title: '', coverBrief: undefined },
  ],
  ['effects ordered', full, attach('effects'), {}, { effectsError: undefined }],
  ['photo edit ordered', full, attach('outfit'), {}, {}],

  [
    'designed voice finished',
    full,
    settle('voice', 'audio', { voice_design: {} }),
    { artifacts: 'audio outfit', jobs: 'outfit' },
    { ...noTimeline, title: '' },
  ],
  [
    'designed voice finished that says something else',
    full,
    settle('voice', 'audio', { voice_design: {}, text: '新' }),
    { artifacts: 'audio outfit', jobs: 'outfit' },
    { ...noTimeline, ...noWords, title: '' },
  ],
  [
    'effects finished',
    stale,
    settle('effects', 'video', {}),
    { artifacts: 'audio avatar video outfit source', jobs: 'voice avatar outfit' },
    { videoStale: false, effectsError: undefined, title: '' },
  ],
  [
    'remix finished',
    stale,
    settle('effects', 'video', { remix: true }),
    { jobs: 'voice avatar cover outfit' },
    { videoStale: false, effectsError: undefined },
  ],

  [
    'project source changed',
    stale,
    state => mergeProjectIntoWorkflow(state, projectOf({ source: null })),
    { artifacts: 'audio', jobs: '' },
    { ...noTimeline, ...noPerson, effectsError: undefined, videoStale: false, title: '' },
  ],
])('%s', (_, before, change, left, fields) => {
  const after = change(before)
  // A kind whose value is undefined counts as gone, whether or not its key is still there.
  const kinds = (record: object) => Object.entries(record).flatMap(([kind, value]) => (value ? kind : []))
  // Splitting an empty string gives one empty member. Filtering it out lets `''` in a row mean
  // that nothing is left.
  expect(kinds(after.artifacts).sort()).toEqual((left.artifacts ?? all.artifacts).split(' ').filter(Boolean).sort())
  expect(kinds(after.pendingJobs).sort()).toEqual((left.jobs ?? all.jobs).split(' ').filter(Boolean).sort())

  // Fields that rows set themselves or that are mere bookkeeping, such as `videoSettings`. A name
  // added here is no longer compared in any row. `bgm` isn't among them, so the row that switches
  // it on lists it.
  const own = 'copy speechProfile sourceRevision bgmVolume effectStyle speed gradeEnabled videoSettings'.split(' ')
  // Takes the names from both states, so that a field that was added or removed is seen as well.
  // Values are compared by identity: an equal copy of an object counts as a change.
  const changed = Object.keys({ ...before, ...after })
    .filter(name => !['artifacts', 'pendingJobs', ...own].includes(name))
    .filter(name => before[name as keyof WorkflowState] !== after[name as keyof WorkflowState])
  const changes = Object.fromEntries(changed.map(name => [name, after[name as keyof WorkflowState]]))
  expect(changes).toEqual(fields)
})

test('a paid video fits again once its settings are back, but not under others', () => {
  // The video was made in automatic mode. Leaving that mode stores its settings in
  // `videoSettings`.
  const tried = effects({ effectsMode: 'custom' })(fullState({ effectsMode: 'auto' }))
  // Music is off here, so the volume doesn't alter the fingerprint. The stored settings must
  // outlast such a change instead of being taken anew.
  const louder = effects({ bgmVolume: 50 })(tried)
  // Goes through JSON as a saved project would. If normalizing lost `videoSettings`, the way back
  // to the video would be lost with it.
  const stored = normalizeWorkflowState(fullState(), JSON.parse(JSON.stringify(louder)))
  expect(tried.videoStale).toBe(true)
  expect(effects({ effectStyle: '积木风格' })(stored).videoStale).toBe(true)
  expect(effects({ effectsMode: 'auto' })(stored).videoStale).toBe(false)
  // Picture-in-picture was tried, and its bindings are kept for the next time.
  const { pipConfig } = fullState()
  const bound = effects({ pip: true, pipConfig })(fullState({ pip: false, pipConfig: undefined }))
  expect(bound.videoStale).toBe(true)
  // `settingsOf` leaves out `pipConfig` while picture-in-picture is off, so the kept bindings
  // don't stand in the way of a match.
  expect(effects({ pip: false })(bound).videoStale).toBe(false)
})

test('a commit moves the marks of the copy, takes inputs of another template out again and counts for titles once', () => {
  // Positions count from 0: after the seven characters '今天聊聊厨房。', the marked '先收' begins at 7 and
  // ends before 9.
  const mark = { id: idOf('1'), type: 'emphasis', start: 7, end: 9, source: '先收' } as const
  const { voiceDesign: design } = fullState()
  const before = fullState({ voiceDesign: design && { ...design, annotations: [mark] }, packagingTemplate: 'red-1' })
  const drafts = { 'blue-1': { inputs: { name: '阿明' } } }
  // The new beginning '大家好。' has four characters, so the mark has to move from 7–9 to 11–13. Title
  // and emotion change in the same commit.
  const next = { ...before, copy: `大家好。${before.copy}`, title: '新题', emotion: '高兴.wav' } as const
  const after = commitWorkflow(before, { ...next, packagingDrafts: drafts })
  expect(after.voiceDesign).toMatchObject({
    annotations: [{ start: 11, end: 13 }],
    text_revision: 1,
    delivery: { emotion: '高兴.wav' },
  })
  expect(after.titleRevision).toBe(before.titleRevision + 1)

  // The draft of 'blue-1' becomes the current inputs, and the drafts have an entry for 'red-1' as
  // well, so that switching back can find it.
  const switched = commitWorkflow(after, { ...after, packagingTemplate: 'blue-1' })
  expect(switched.packagingInputs).toEqual({ name: '阿明' })
  expect(Object.keys(switched.packagingDrafts)).toEqual(['blue-1', 'red-1'])
  // The title is the same before and after the switch, so its revision must not rise.
  expect(switched.titleRevision).toBe(after.titleRevision)
})
