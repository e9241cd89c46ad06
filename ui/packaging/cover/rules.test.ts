/*
 * Checks the rules that decide which covers can be chosen, what choosing one changes, and whether
 * the shown cover still fits the settings. Most rules return a patch of the workflow state, so the
 * tests spread it over the state and ask `coverStanding` for the result. Covers are made up as
 * artifacts whose snapshot is the order body of some state, which makes them match that state
 * until something is changed. Many cases go away from a setting and back again, to prove that the
 * match returns.
 */
import { expect, test } from 'vitest'
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import type { ProjectOutput } from '#common/creation/projects.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { coverJobBody } from '#ui/creation/model/requests/bodies.ts'
import { automaticCoverSource, updateCoverSource } from '#ui/creation/model/templates/cover-requests.ts'
import { coverResultFields } from '#ui/creation/model/workflow/cover-document.ts'
import { artifact, artifactId, fullState, idOf } from '#ui/creation/model/workflow/fixture.ts'
import { signedInWorkflowState, type WorkflowArtifact, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { buildCoverChoices, type CoverChoice, currentChoiceKey, filterChoices, gridWindow } from './choices.ts'
import { type CoverJob, candidatesOf } from './editor/candidates.ts'
import { chooseCandidate, entryFields, ownTemplateFields } from './editor/document.ts'
import { editedCover, plain, template } from './fixture.ts'
import { chooseCover, coverStanding, defaultCover, describeVideo, plainDocument } from './rules.ts'
import {
  canKeepPerson,
  changePhoto,
  choosePerson,
  customisePerson,
  fillImageSlot,
  KEEP_PERSON,
  personSource,
  takeOriginalFrame,
  takePerson,
  usesGonePicture,
} from './settings/rules.ts'

const logo = { key: 'logo', label: '标志', optional: false }
/**
 * Needs a picture in its logo slot, unlike `person`. The tests about customising depend on that
 * difference.
 */
const personWithLogo = template('durazu-cover-kc20261014-001-local-v1', { image_slots: [logo] })
const person = template('durazu-cover-kc20261014-002-local-v1', { name: 'Tea 茶室', categories: ['人物'] })
/**
 * Puts a cover into the state, with `snapshot` as the record of what it was ordered with. Other
 * artifacts stay.
 */
const withCover = (state: WorkflowState, snapshot: object) => ({
  ...state,
  artifacts: { ...state.artifacts, cover: artifact('cover', idOf('e0'), snapshot) },
})

test('choices: the numbered styles first, shipped pictures where the cloud has none, and the filters', () => {
  const choices = buildCoverChoices([{ ...plain, featured: true }, person])
  expect(choices[0]).toMatchObject({ key: 'style-17', name: '风格 17', src: expect.stringContaining('cover-17-v1') })
  // The thirteen numbered styles take the places 0 to 12, so the cut leaves the two templates. One
  // has a picture shipped under its id, the other has none.
  expect(choices.slice(13).map(({ src }) => src)).toEqual([expect.stringContaining(plain.id), undefined])
  // The second argument replaces the numbered styles; an empty list leaves just the templates.
  expect(buildCoverChoices([plain], [])).toHaveLength(1)

  // Lays one condition over a filter that lets everything through.
  const found = (filter: object) =>
    filterChoices(choices, { query: '', category: '', featuredOnly: false, ...filter }).map(({ key }) => key)
  // The query is trimmed, but upper and lower case count: 'tea' does not find 'Tea'.
  expect([{ query: ' Tea ' }, { query: 'tea' }, { category: '人物' }, { featuredOnly: true }].map(found)).toEqual([
    [person.id],
    [],
    [person.id],
    [plain.id],
  ])
})

// `end` is exclusive, and one spare row is built on each side. Scrolled by 19400 with rows of
// 193.33, the view begins in row 100 and ends in row 102, so rows 99 to 103 are built. Fourteen
// covers in six columns need three rows, in three columns five.
test.each([
  [14, 662, 0, { columns: 6, rows: 3, first: 0, end: 3 }],
  [2000, 662, 19_400, { rowHeight: 193 + 1 / 3, first: 99, end: 104 }],
  [14, 419, 0, { columns: 3, rows: 5 }],
])('of %i covers in %i pixels, scrolled by %i, these rows are built', (count, width, offset, built) => {
  // The height is the same in all cases. The comparison is approximate because a row height can be
  // a fraction.
  const grid = gridWindow(count, { width, height: 386, offset })
  for (const [name, value] of Object.entries(built)) expect(grid).toHaveProperty(name, expect.closeTo(value))
})

test('the default cover goes to every video without a cover of its own, also to one with a title', () => {
  const settings = { issues: {}, settings: { cover: plain.id }, options: { covers: [{ id: plain.id, static: plain }] } }
  // Runs the rule on an untouched signed-in state with a few fields replaced. Undefined means that
  // the default is not applied.
  const applied = (more: Partial<WorkflowState>, issues = {}) =>
    defaultCover({ ...signedInWorkflowState, ...more }, { ...settings, issues } as unknown as DefaultSettings)
  expect(applied({ title: '标题' })).toMatchObject({ coverRecipe: plain.id, coverDefaultsApplied: true })
  // The last video's cover is only shown as a start.
  const ofLast = {
    cover: artifact('cover', idOf('e0'), { reference_id: idOf('f0') }),
    video: artifact('video', idOf('f1')),
  }
  // The cover refers to f0 while the present video is f1, so it does not count as this video's
  // own.
  expect(applied({ creationMode: 'heartfelt', artifacts: ofLast })).toBeDefined()
  // Picks the very style that the state already shows. Choosing it explicitly must still count as
  // a choice.
  const chosen = buildCoverChoices([])
    .filter(choice => choice.key === currentChoiceKey(signedInWorkflowState))
    .map(choice => chooseCover(signedInWorkflowState, choice))
  // Makes sure that the loop below has a choice to test and does not pass on an empty list.
  expect(chosen).toHaveLength(1)
  // Neither a choice of the user nor a cover in the making may be overwritten.
  for (const more of [...chosen, { pendingJobs: { cover: 'job' } }]) expect(applied(more)).toBeUndefined()
  // A default with a reported issue is left out.
  expect(applied({}, { cover: '已下架' })).toBeUndefined()
})

test('edited texts survive choosing the same template, but not another one or another revision', () => {
  // Returns the patch for choosing `next`, by default the template that the state already uses.
  const chosen = (next = plain, state = editedCover()) =>
    buildCoverChoices([next], []).map(choice => chooseCover(state, choice))[0]
  // What beginning anew looks like: empty texts, automatic wording and four candidates.
  const fresh = { coverContent: { headline: '' }, coverAutomatic: true, coverCandidateCount: 4 }
  // An empty patch, so the edited text stays.
  expect(chosen()).toEqual({})
  expect(chosen(person)).toMatchObject({ ...fresh, coverRecipe: person.id })
  // The id is the same, but the changed hash makes it another revision.
  expect(chosen({ ...plain, definition_sha256: 'b'.repeat(64) })).toMatchObject(fresh)
  // The stored definition follows the catalogue by itself, and the order then asks to choose again.
  const renamed = { ...plain, text_slots: plain.text_slots.map(slot => ({ ...slot, key: 'title' })) }
  // Here the hash is unchanged and only the key of the slot differs, which is enough for the texts
  // to begin anew under the new key.
  expect(chosen(renamed)).toMatchObject({ coverContent: { title: '' } })
  const withPicture = editedCover(plain, { coverImageAssets: { logo: idOf('1') } })
  // The state holds a picture for a slot that the template does not have. The order is refused
  // with this message, and choosing the template again drops the picture.
  expect(coverStanding(withPicture).missing).toBe('封面信息已更新，请重新选择')
  expect(chosen(plain, withPicture)).toMatchObject({ coverImageAssets: {} })
})

test('a customised person keeps the work on its own template, and else takes one that needs no picture', () => {
  // The order matters: `plain` is no person template and the next one needs a logo, so `person` is
  // the first that fits.
  const all = [plain, personWithLogo, person]
  const kept = { coverImageAssets: { logo: idOf('1') }, coverContent: { headline: '厨房' }, coverAutomatic: false }
  const coverDocument = { ...plainDocument, style: 3, photo: { blur: true } }
  // Gives the whole state after customising, with the patch laid over a state that has work in it.
  const customised = (of: StaticCoverTemplate, more = {}) => {
    const state = editedCover(of, { ...kept, coverDocument, ...more })
    return { ...state, ...customisePerson(state, all) }
  }
  // Already on a person template, the state keeps its logo, texts and style, and the generated
  // background is switched on beside the blur.
  expect(customised(personWithLogo)).toMatchObject({
    ...kept,
    coverRecipe: personWithLogo.id,
    coverDocument: { style: 3, photo: { blur: true, background: true } },
  })
  // A person that was already made keeps its job as well.
  const made = { coverPhotoJobId: idOf('2') }
  expect(customised(personWithLogo, made)).toMatchObject({ ...kept, ...made, coverDocument })
  const moved = customised(plain, made)
  // Moving to another template drops the finished person and the logo, since both belonged to the
  // old one.
  expect([moved.coverRecipe, moved.coverPhotoJobId, moved.coverImageAssets]).toEqual([person.id, undefined, {}])
  // Compared in full: neither the style nor the blur comes along.
  expect(moved.coverDocument).toEqual({ ...plainDocument, photo: { background: true } })
})

test('a cover matches until its texts or the description change; a settled look comes as one cover', () => {
  const coverDocument = { ...plainDocument, style: 2 }
  const asked = editedCover(plain, { coverDocument })
  const editor = { version: 1, canvas: { width: 9 }, layers: [], content: {}, document: coverDocument }
  // The order body of the same state serves as the snapshot, so the cover matches by construction.
  const state = withCover(asked, { ...coverJobBody(asked), cover_editor: editor })
  expect(coverStanding(state)).toEqual({ matches: true })
  // An empty required text breaks the match and is also reported as missing.
  expect(coverStanding({ ...state, coverContent: { headline: '' } })).toEqual({
    matches: false,
    missing: '请填写主标题',
  })
  expect(coverStanding({ ...state, coverRecipe: '' }).matches).toBe(false)

  // A new description keeps the settled style and asks for one cover instead of four.
  const described = { ...state, ...describeVideo(state, '别的') }
  expect(described).toMatchObject({ coverCandidateCount: 1, coverDocument: { style: 2 } })
  expect(coverStanding(described).matches).toBe(false)
  const back = { ...described, ...describeVideo(described, '厨房') }
  // With the old description back, the cover fits again without a new order.
  expect(coverStanding(back)).toEqual({ matches: true })
  // "使用当前文案" has the texts written anew, also from the same copy.
  expect(describeVideo(back, '厨房').coverAutomatic).toBe(true)
  // This cover has no editor document in its snapshot, so no look is settled and four candidates
  // are ordered.
  expect(describeVideo(withCover(asked, {}), '别的').coverCandidateCount).toBe(4)
  // Another template begins with its own look.
  const [other] = buildCoverChoices([person], []) as [CoverChoice]
  const elsewhere = describeVideo({ ...state, ...chooseCover(state, other) }, '别的')
  expect(elsewhere).toMatchObject({ coverDocument: undefined, coverCandidateCount: 4 })
})

test.each([
  ['of the video', undefined],
  ['with a person of its own', { background: true, prompt: '茶室' }],
])('a paid cover still counts after a look at its settings: %s', (_, photo) => {
  const framed = { coverAutomatic: true, coverSource: automaticCoverSource() }
  // In the first case `photo` is undefined, and so is the document.
  const ordered = editedCover(person, { ...framed, coverDocument: photo && { ...plainDocument, photo } })
  const order = coverJobBody(ordered)
  // Takes out the fields about automatic wording and the number of candidates; the rest describes
  // the one cover that came of the order.
  const { text, cover_automatic: _automatic, cover_candidate_count: _count, ...request } = order
  const job = photo && idOf('2')
  // Has both sides of a paid cover: the order as it was sent, and the request of the result with
  // its final headline and, where there is one, the job of the person.
  const snapshot = {
    ...order,
    cover_smart: true,
    cover_photo_binding: job && { job_id: job },
    cover_editor: { version: 1, canvas: { width: 9 }, layers: [], content: {}, document: { version: 1 } },
    cover_result_request: { ...request, cover_photo_job_id: job, cover_content: { headline: '收纳' } },
  }
  // Begins with the settings read back from the result. The variable is reassigned because each
  // change below builds on the one before.
  let state: WorkflowState = { ...withCover(ordered, snapshot), ...coverResultFields(snapshot) }
  // Applies a patch for good and tells whether the cover still matches.
  const change = (next: Partial<WorkflowState>) => {
    state = { ...state, ...next }
    return coverStanding(state).matches
  }
  const cropAt = (x: number) => ({ coverSource: updateCoverSource(automaticCoverSource(), 'x', x) })
  // Elements are evaluated from left to right, so the second change takes back the first. The
  // pairs below rely on this too.
  expect([change(cropAt(0.6)), change(cropAt(0.5))]).toEqual([false, true])
  expect([change(changePhoto(state, { blur: true })), change(changePhoto(state, { blur: false }))]).toEqual([
    false,
    true,
  ])
  expect([change(describeVideo(state, '别的')), change(describeVideo(state, String(text)))]).toEqual([false, true])
  // With the video's own frame, a generated background is a departure, and returning to the
  // original frame undoes it. For a cover with its own person that frame would be a change
  // instead.
  if (!photo)
    expect([change(changePhoto(state, { background: true })), change(takeOriginalFrame(state))]).toEqual([false, true])
})

test.each<[string, object, coverBrief?: string]>([
  ['one of four', { text: '厨房', cover_automatic: true, cover_smart: true }],
  ['one that was edited', {}],
  ['one that was edited, of another text than the video', {}, '收纳'],
])(
  'after a look at another template the shown cover counts again, unless the video was described anew: %s',
  (_, more, coverBrief) => {
    const made = { coverImageAssets: { logo: idOf('1') }, coverDocument: { ...plainDocument, style: 4 } }
    const ordered = editedCover(personWithLogo, { ...made, copy: '厨房', coverBrief })
    // `more` is laid over the order below, while the request of the result keeps the edited texts.
    const request = coverJobBody(ordered)
    const state = withCover(ordered, { ...request, ...more, cover_result_request: request })
    const [own, other] = buildCoverChoices([personWithLogo, plain], []) as [CoverChoice, CoverChoice]
    // Chooses another template, makes a change there, and returns to the first one. Each step is
    // computed from the state that the step before left.
    const afterLook = (change: (looked: WorkflowState) => Partial<WorkflowState>) => {
      const looked = { ...state, ...chooseCover(state, other) }
      const changed = { ...looked, ...change(looked) }
      return { ...changed, ...chooseCover(changed, own) }
    }
    const back = afterLook(() => ({}))
    // The logo and the style come back from the shown cover, although choosing the other template
    // had replaced them.
    expect(back).toMatchObject(made)
    expect(coverStanding(back)).toEqual({ matches: true })
    // After a new description the cover is no longer the answer to what is asked, so its template
    // begins anew.
    expect(afterLook(looked => describeVideo(looked, '别的'))).toMatchObject({
      coverAutomatic: true,
      coverImageAssets: {},
    })
    const coverSource = updateCoverSource(automaticCoverSource(), 'time', 3)
    // A frame time set during the look is kept, along with the settings that come back.
    expect(afterLook(() => ({ coverSource }))).toMatchObject({ ...made, coverSource: { frame_time_s: 3 } })
  },
)

test('a cover that is edited after a look at another template keeps its crop', () => {
  // A zoom other than the automatic one, so that a lost crop would show in the order.
  const ordered = editedCover(plain, { coverSource: { ...automaticCoverSource(), crop_zoom: 1.2 } })
  const order = coverJobBody(ordered)
  const shown = withCover(ordered, order)
  const [other] = buildCoverChoices([person], []) as [CoverChoice]
  const looked = { ...shown, ...chooseCover(shown, other) }
  const edits = entryFields({ document: plainDocument, content: { headline: '收纳' } }, undefined)
  // The order of the spreads counts: the fields of the shown cover's template replace those of the
  // one looked at, and the edits go on top.
  const edited = coverJobBody({ ...looked, ...ownTemplateFields(looked, [plain]), ...edits })
  expect(edited).toMatchObject({ cover_recipe: plain.id, cover_source: order.cover_source })
})

test('a cover of a numbered style matches whatever is typed, but only the video that it was made from', () => {
  // Such a cover records a style number and the film it refers to, but no texts to compare.
  const of = (film: string) => withCover(fullState({ creationMode: 'heartfelt' }), { reference_id: film, template: 17 })
  expect(coverStanding(of(artifactId('video'))).matches).toBe(true)
  expect(coverStanding(of(idOf('f1'))).matches).toBe(false)
})

test('the person of a cover is kept until another picture or the original frame is chosen', () => {
  const photo = { background: true, prompt: '茶室', blur: true }
  const state = editedCover(person, { coverPhotoJobId: idOf('2'), coverDocument: { ...plainDocument, photo } })
  // Choosing what is already in use gives an empty patch, so the finished person is not given up.
  expect(choosePerson(state, personSource(state))).toEqual({})
  expect(personSource(state)).toBe(KEEP_PERSON)
  // Another picture drops the job of the finished person and becomes the source itself.
  const other = { ...state, ...choosePerson(state, idOf('3')) }
  expect([other.coverPhotoJobId, personSource(other)]).toEqual([undefined, idOf('3')])
  // The prompt goes with the person, while the blur stays because it applies to the original frame
  // as well.
  expect(takeOriginalFrame(other).coverDocument?.photo).toEqual({ background: false, blur: true })
  // The strict comparison proves that the key is removed, not left behind as undefined.
  expect(fillImageSlot({ ...state, coverImageAssets: { logo: 'a' } }, 'logo', '').coverImageAssets).toStrictEqual({})
})

test.each([
  ['of the video', { background: true, prompt: '茶室' }],
  ['of a photo', { background: true, prompt: '茶室', source_asset_id: idOf('3') }],
])("the shown cover's person comes back with what it was made of, on its own template and film: %s", (_, photo) => {
  const job = { coverPhotoJobId: idOf('2') }
  const ordered = editedCover(person, { ...job, coverDocument: { ...plainDocument, photo } })
  const shown = withCover(ordered, coverJobBody(ordered))
  const original = { ...shown, ...takeOriginalFrame(shown) }
  const another = { ...shown, ...choosePerson(shown, idOf('4')) }
  // Both ways of leaving the person break the match, which gives the ways back below something to
  // repair.
  expect([original, another].map(state => coverStanding(state).matches)).toEqual([false, false])
  // Four ways back to the same person: taking it directly, customising, choosing to keep it, and
  // choosing the source that it was made from.
  for (const [state, change] of [
    [original, takePerson(original)],
    [original, customisePerson(original, [person])],
    [another, choosePerson(another, KEEP_PERSON)],
    [another, choosePerson(another, personSource(shown))],
  ] as const)
    expect(coverStanding({ ...state, ...change })).toEqual({ matches: true })

  // "视频当前画面" asks for another person than the shown one.
  expect(choosePerson(shown, '')).toMatchObject({ coverPhotoJobId: undefined })
  // The first has another template and the second another film. The person was made for neither,
  // so it cannot be kept there.
  const elsewhere = [
    { ...original, coverRecipe: personWithLogo.id },
    { ...original, artifacts: { ...shown.artifacts, avatar: artifact('avatar', idOf('f1')) } },
  ]
  expect([shown, original, ...elsewhere].map(canKeepPerson)).toEqual([true, true, false, false])
})

test.each<[string, Partial<WorkflowState>, boolean]>([
  ['a logo that is there', { coverImageAssets: { logo: idOf('1') } }, false],
  ['a logo that was replaced', { coverImageAssets: { logo: idOf('2') } }, true],
  ['… in a numbered style, which has none', { coverImageAssets: { logo: idOf('2') }, coverRecipe: '' }, false],
  ['a deleted photo', { coverDocument: { ...plainDocument, photo: { source_asset_id: idOf('2') } } }, true],
  ['the person of the present cover', { coverPhotoJobId: idOf('2') }, false],
])('whether a cover uses a picture that is gone: %s', (_, change, isGone) => {
  // Picture 1 is the one that still exists; anything that refers to picture 2 points at something
  // gone.
  const options = [{ id: idOf('1'), name: '标志' }]
  const state = editedCover(person, change)
  expect(usesGonePicture(state, { options, complete: true })).toBe(isGone)
  // While the list is incomplete, a missing picture may just not have been loaded, so nothing is
  // reported.
  expect(usesGonePicture(state, { options, complete: false })).toBe(false)
})

/**
 * A cover made from the film of the fixture, unless `more` names another.
 */
const made = (id: string, more = {}) => artifact('cover', idOf(id), { reference_id: artifactId('avatar'), ...more })
/**
 * The entry of a cover among the outputs of the project, under a job named after its id. `asset`
 * can mark it as no longer available.
 */
const listed = ({ id }: WorkflowArtifact, asset = {}): ProjectOutput => ({
  role: 'cover',
  source_revision: 1,
  job_id: `job-${id}`,
  asset: { id, kind: 'cover', name: '封面图', created_at: 1, ...asset },
})

test('every cover of the video that is still there can be chosen, by orders, and none of another video', () => {
  const [e3, e4] = ['job-e3', 'job-e4']
  // This cover carries the jobs of its whole order: the second cover, and two that have no result
  // yet.
  const first = made('e1', { cover_candidate_jobs: [`job-${idOf('e2')}`, e3, e4].map(job_id => ({ job_id })) })
  const [second, edited, kept] = [made('e2'), made('e5'), made('e6')]
  // None of these three is in the map of read covers. They differ in where they are known from.
  const [unread, arrived, expired] = [made('e7'), made('e8'), made('e9')]
  // Refers to another film, so it must not be offered for the avatar video.
  const other = made('ea', { reference_id: idOf('f1') })
  const read = [edited, other, second, first, kept].map(cover => [`job-${cover.id}`, { cover }] as const)
  const outputs = [
    ...[unread, edited, other, second, first].map(cover => listed(cover)),
    // Of one there is a copy on this computer, so it was read.
    ...[kept, expired].map(cover => listed(cover, { available: false })),
  ]
  // Later entries of a map win, so `more` can give the open jobs a result.
  const shown = (state: Partial<WorkflowState>, more: [string, CoverJob][] = []) =>
    candidatesOf(editedCover(plain, state), outputs, [arrived], new Map([...read, ...more]))
  const ids = (covers: { id: string }[]) => covers.map(({ id }) => id)

  // The newly arrived cover leads. The second one follows the first, although it is listed before
  // it, because they share an order; the open jobs come next under their job ids. The one from
  // another video is left out, and so is the unavailable one that was not read.
  expect(ids(shown({}))).toEqual([...ids([arrived, unread, edited, first, second]), e3, e4, kept.id])
  // Why a cover has failed is told beside the newest only.
  const ended = shown({}, [
    [e3, { failure: '生成失败' }],
    [e4, { cover: made('eb') }],
  ])
  // The failed job is gone from the list and the finished one has taken its place as eb, still
  // tied to the first cover of its order.
  expect(ended.slice(5)).toMatchObject([{ id: idOf('eb'), first }, { id: kept.id }])
  // A heartfelt video's covers are made of the finished one.
  const artifacts = { video: artifact('video', idOf('f1')) }
  // Against f1 the other cover is the fitting one. The unread one stays, since nothing read so far
  // says which film it was made from.
  expect(ids(shown({ creationMode: 'heartfelt', artifacts }))).toEqual(ids([unread, other]))
})

test('a chosen candidate brings its own settings, and leaves the title for publishing alone', () => {
  const state = editedCover(person)
  const request = coverJobBody(editedCover(plain, { coverDocument: { ...plainDocument, style: 4 } }))
  const snapshot = { ...request, text: '全文', cover_automatic: true, cover_smart: true, cover_result_request: request }
  // `root` is the first cover of the order and carries the description; `chosen` has the full text
  // in the same field.
  const [root, chosen] = [artifact('cover', idOf('e1'), { text: '描述' }), artifact('cover', idOf('e2'), snapshot)]
  const next = { ...state, ...chooseCandidate(state, chosen, root, [plain]) }
  // The description comes from `root`, and the wording counts as edited because the request of the
  // result holds edited texts.
  expect(next).toMatchObject({ title: state.title, coverBrief: '描述', coverRecipe: plain.id, coverAutomatic: false })
  // The chosen cover becomes the shown one and matches at once, as its own settings came with it.
  expect([next.artifacts.cover, coverStanding(next).matches]).toEqual([chosen, true])

  const numbered = artifact('cover', idOf('e3'), { text: '标题', template: 17 })
  // A numbered style has no template id, so the recipe is emptied and the number kept.
  const taken = { title: state.title, coverRecipe: '', coverStyle: 17 }
  expect(chooseCandidate(state, numbered, numbered, [])).toMatchObject(taken)
  // An empty title is filled with the text of the cover; one that is already there is kept, as the
  // line above shows.
  expect(chooseCandidate({ ...state, title: '' }, numbered, numbered, [])).toMatchObject({ ...taken, title: '标题' })
  // An edited cover was ordered without a description.
  expect(chooseCandidate(state, made('e4'), made('e4'), []).coverBrief).toBe(state.coverBrief)
})
