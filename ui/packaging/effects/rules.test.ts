/*
 * Checks the rules for generating a video with effects and for trying the automatic mode without
 * losing one's own settings. Most tests are tables in which each row changes a few fields of a
 * full workflow state. The later ones lay defaults over a state, let something happen since, and
 * then see what `replacedSettings` brings back.
 */
import { expect, test } from 'vitest'
import type { DefaultSettings } from '#common/creation/default-settings.ts'
import { commitWorkflow } from '#ui/creation/model/workflow/changes.ts'
import { artifact, fullState } from '#ui/creation/model/workflow/fixture.ts'
import { normalizeWorkflowState } from '#ui/creation/model/workflow/normalize.ts'
import { signedInWorkflowState, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import {
  activeTab,
  canChangeMusic,
  canGenerate,
  keepsCover,
  layDefaults,
  replacedSettings,
  type Surroundings,
} from './rules.ts'

const defaults = (issues: DefaultSettings['issues']) => ({ defaults: { issues } as DefaultSettings })
/**
 * Surroundings in which nothing stands in the way of generating, so a refusal comes from what its
 * row changes.
 */
const usual: Surroundings = {
  pendingOriginal: false,
  templates: [],
  customStyles: { items: [], status: 'ready' },
  ...defaults({}),
}
/**
 * Seconds, held against the clock of 100,000 milliseconds in the test: 100 is already over, 101
 * still counts.
 */
const expiring = (expiresAt: number) => ({ artifacts: { avatar: { ...artifact('avatar', 'a'), expiresAt } } })
/**
 * Both fields are needed, since automatic mode without applied defaults is refused by a row of its
 * own.
 */
const automatic = { effectsMode: 'auto', automaticDefaultsApplied: true } as const
const ownStyle = { customStyleId: 'gone' }

// A row beginning with "…" varies the one before it. A missing custom style blocks only while
// styles are on, the list has loaded and no order is in doubt; a failed list proves nothing about
// the style. Of the complaints, music blocks and the cover does not.
test.each<[string, Partial<WorkflowState>, Partial<Surroundings>, boolean]>([
  ['no source', { artifacts: {} }, {}, false],
  ['a source that ends this second', expiring(100), {}, false],
  ['a source with a second left', expiring(101), {}, true],
  ['a template that has left the catalogue', { packagingTemplate: 'gone' }, {}, false],
  ['a custom style that is gone', ownStyle, {}, false],
  ['… and switched off', { ...ownStyle, styleEnabled: false }, {}, true],
  ['… from a list that failed', ownStyle, { customStyles: { items: [], status: 'error' } }, true],
  ['… after an order whose end is unknown', ownStyle, { pendingOriginal: true }, true],
  ['defaults that are not applied yet', { effectsMode: 'auto' }, {}, false],
  ['defaults that are not loaded', automatic, { defaults: undefined }, false],
  ['… after an order whose end is unknown', automatic, { defaults: undefined, pendingOriginal: true }, true],
  ['a complaint about the default music', automatic, defaults({ music: '已删除' }), false],
  ['a complaint about the default cover', automatic, defaults({ cover: '已下架' }), true],
])('generating with %s', (_, state, around, can) => {
  expect(canGenerate(fullState(state), { ...usual, ...around }, 100_000)).toBe(can)
})

test('a template disables every tab but its own and the music', () => {
  const tabs = (['grade', 'bgm'] as const).map(effectsTab =>
    activeTab(fullState({ effectsTab, packagingTemplate: 't' })),
  )
  // Grade falls back to the template's own tab, while music stays open.
  expect(tabs).toEqual(['packaging', 'bgm'])
})

// The first state is from the moment of pressing, the second from when the defaults arrive. A
// cover job in either one counts, even if it is gone by the second.
test.each<[string, Partial<WorkflowState>, Partial<WorkflowState>, boolean]>([
  ['a title was typed', {}, { title: '第二只半价' }, true],
  ['a frame was chosen', {}, { coverSource: { frame_time_s: 3, crop_focus: { x: 0.5, y: 0.5 } } }, true],
  ['a cover was ordered', {}, { pendingJobs: { cover: 'new' } }, true],
  ['a cover that was being made has failed', { pendingJobs: { cover: 'old' } }, {}, true],
  ['a grade was chosen', {}, { colorGrade: '达芬奇模版3' }, false],
])('whether late defaults leave the cover as it is: %s', (_, pressed, now, keeps) => {
  // No jobs are pending unless a row adds one, so a cover job from the fixture can't decide the
  // result.
  const free = { pendingJobs: {} }
  expect(keepsCover(fullState({ ...free, ...pressed }), fullState({ ...free, ...now }))).toBe(keeps)
})

/**
 * Differs from the user's settings in `customStyleId` and `gradeEnabled`, which makes it visible
 * whether those came back.
 */
const laid = { effectsMode: 'auto', colorGrade: '', gradeEnabled: false, customStyleId: undefined } as const
const another = (kind: 'video' | 'cover') => ({
  artifacts: { ...fullState().artifacts, [kind]: artifact(kind, 'new') },
})

// The settings return only for a film that was up to date and is still the same one, and only if
// no default was changed since. A title, another tab or a new cover doesn't count against that.
test.each<[string, Partial<WorkflowState>, Partial<WorkflowState>, boolean]>([
  ['only looked at', {}, { title: '第二只半价', effectsTab: 'grade' }, true],
  ['with another default', {}, { gradeEnabled: true }, false],
  ['where a film was made', {}, another('video'), false],
  ['where a cover was made', {}, another('cover'), true],
  ['over a film that was outdated', { videoStale: true }, {}, false],
  ['without a film', { artifacts: {} }, { artifacts: {} }, false],
])('"全自动" %s: whether "自定义" brings the settings back', (_, own, since, isBack) => {
  const before = fullState({ customStyleId: 'own', pendingJobs: {}, ...own })
  // Commits the defaults as a change of state. It is applied twice below, so the second time must
  // not remember the defaults in place of the user's own settings.
  const lay = (state: WorkflowState) => commitWorkflow(state, { ...state, ...layDefaults(state, laid) }, true)
  // The program may be closed and "全自动" pressed again before the way back.
  const now = lay(normalizeWorkflowState(signedInWorkflowState, JSON.parse(JSON.stringify(lay(before)))))
  const changed = { ...now, ...since }
  const back = replacedSettings(changed)
  // When the settings come back, the film matches them again and so is not stale. Otherwise the
  // style stays undefined, as the defaults left it.
  expect(commitWorkflow(changed, { ...changed, effectsMode: 'custom', ...back })).toMatchObject(
    isBack ? { customStyleId: 'own', gradeEnabled: true, videoStale: false } : { customStyleId: undefined },
  )
})

const own = { coverRecipe: 'own', coverDefaultsApplied: true }
// The cover is decided apart from the other settings: the earlier recipe returns unless another
// was chosen or a cover was made in the meantime. With no earlier choice the default stays.
test.each<[string, Partial<WorkflowState>, Partial<WorkflowState>, coverRecipe: string]>([
  ['the default one where none was chosen, also with a title since', { title: '' }, { title: '第二只半价' }, 'default'],
  ['the one that was chosen before', own, {}, 'own'],
  ['… also for a video without effects', { ...own, artifacts: {} }, {}, 'own'],
  ['the one that was chosen there, and the film its settings', own, { coverRecipe: 'new' }, 'new'],
  ['… and the one made there', { ...own, artifacts: {} }, { artifacts: { cover: artifact('cover', 'c') } }, 'default'],
])('the cover after a look at "全自动" is %s', (_, chosen, since, coverRecipe) => {
  const before = fullState({
    customStyleId: 'own',
    artifacts: { video: artifact('video', 'v') },
    pendingJobs: {},
    ...chosen,
  })
  const defaults = { ...laid, coverRecipe: 'default', coverDefaultsApplied: true }
  // `since` is spread last, so it stands for what the user did after the defaults were laid.
  const now = { ...before, ...layDefaults(before, defaults), ...since }
  // Gives 'own' with a film and undefined without one: the style returns only for an existing
  // film, whereas the cover recipe can return without it.
  const customStyleId = before.artifacts.video && 'own'
  expect({ ...now, ...replacedSettings(now) }).toMatchObject({ coverRecipe, customStyleId })
})

// The template is given only in the settings of the video artifact, which shows that the rule
// looks at how the film was made and not at the present choice.
test('the music of a video made with a template stays, also when the template is cleared', () => {
  expect(canChangeMusic(fullState())).toBe(true)
  expect(canChangeMusic(fullState({ artifacts: { video: artifact('video', 'v', { packaging_template: 't' }) } }))).toBe(
    false,
  )
})
