import { expect, test } from 'vitest'
import type { CreationMode } from '#common/creation/modes.ts'
import { modelWith, referenceVideo } from '../form/fixture.ts'
import { basePrompt, initialCreationForm } from '../form/prompts.ts'
import { artifact, idOf, projectOf } from '../workflow/fixture.ts'
import { isUnfinished, labelOf, unfinishedProjects } from './unfinished.ts'

const project = (mode: CreationMode, draft: object, roles: readonly string[] = []) => {
  const output = { source_revision: 1, asset: { id: idOf('b'), kind: 'video', name: '', created_at: 1 } }
  return projectOf({ mode, draft: { ...draft }, outputs: roles.map(role => ({ ...output, role })) })
}
const form = (mode: CreationMode, more = {}) => ({ form: { ...initialCreationForm(undefined, mode, {}), ...more } })
const moving = { refs: [], video: referenceVideo(), videoPurpose: 'feature' } as const
const movingPrompt = basePrompt(moving, modelWith({ adapter: 'kling_omni' }).capabilities)
const store = { commerceContextPrefilled: true, form: { commerce: { description: '我的资料里的介绍' } } }

test.each<[string, CreationMode, draft: object, held: boolean]>([
  ['typed copy', 'digital', { workflow: { copy: '今天的文案' } }, true],
  ['an idea to write from', 'digital', { workflow: { copyCreation: { idea: '面团' } } }, true],
  ['a paid rewrite that was put off', 'digital', { workflow: { copy: '', copyHistory: [{ id: 'g' }] } }, true],
  ['a paid dubbing', 'digital', { workflow: { copy: '', artifacts: { audio: artifact('audio', idOf('a')) } } }, true],
  ['only a film borrowed from before', 'digital', { workflow: { artifacts: { avatar: {} } } }, false],
  ['blanks', 'digital', { workflow: { copy: ' \n' }, digitalProject: { lastStep: '/copy' } }, false],
  ['lines', 'heartfelt', { heartfelt: { text: '慢慢来' } }, true],
  ['an untouched form', 'creative', form('creative'), false],
  ['a wish', 'creative', form('creative', { intent: '热茶' }), true],
  ['the ready-made prompt', 'motion', form('motion'), false],
  ['the ready-made prompt', 'omni', form('omni'), false],
  ['the ready-made prompt for a motion', 'omni', form('omni', { ...moving, prompt: movingPrompt }), false],
  ['a prompt of its own', 'omni', form('omni', { prompt: '换成我家的面包' }), true],
  ['an order without an answer', 'motion', { ...form('motion'), videoIntent: { key: 'k', body: {} } }, true],
  ['a video on its way', 'creative', { ...form('creative', { intent: '热茶' }), videoIntent: { jobId: 'j' } }, false],
  ['what the program has filled in', 'store_visit', store, false],
  ['a description of its own', 'store_visit', { ...store, commerceContextTouched: ['description'] }, true],
  ['a paid plan', 'product_oral', { commerceDirector: { key: 'k' } }, true],
  ['an untouched remix', 'live', { liveEditor: 'remix', intelligentRemix: { script: '' } }, false],
  ['the words of a video', 'live', { intelligentRemix: { transcriptText: '今天的面包' } }, true],
  ['paid cuts to choose from', 'live', { intelligentRemix: { jobId: idOf('c') } }, true],
])('%s in %s', (_name, mode, draft, held) => {
  expect(isUnfinished(project(mode, draft))).toBe(held)
})

test('a project with a film is in "我的作品"; the clip of a heartfelt video is no film', () => {
  const film = { workflow: { copy: '文案', artifacts: { avatar: artifact('avatar', idOf('b')) } } }
  const lines = { heartfelt: { text: '慢慢来' } }
  expect([
    isUnfinished(project('digital', film, ['source'])),
    isUnfinished(project('heartfelt', lines, ['source'])),
    isUnfinished(project('heartfelt', lines, ['video', 'source'])),
  ]).toEqual([false, true, false])
})

test('a new text in a project whose film is finished is unfinished again', () => {
  const begun = project('digital', { workflow: { copy: '新的文案' } }, ['video', 'source'])
  const gone = { ...artifact('avatar', idOf('b')), created_at: 1, name: '', available: false }
  expect(isUnfinished(begun)).toBe(true)
  // A project counts as finished even if the cloud has deleted its video.
  expect(isUnfinished({ ...begun, source: gone })).toBe(false)
})

test('the list holds its mode only, the latest change first', () => {
  const changed = (id: string, changedAt?: number, mode: CreationMode = 'digital') =>
    projectOf({ id, mode, draft: { changedAt, workflow: { copy: id }, heartfelt: { text: id } } })
  const projects = [changed('old'), changed('monday', 1), changed('other', 3, 'heartfelt'), changed('friday', 2)]
  expect(unfinishedProjects(projects, 'digital').map(({ id }) => id)).toEqual(['friday', 'monday', 'old'])
})

test.each<[string, CreationMode, draft: object]>([
  ['今天的面包', 'digital', { workflow: { copy: '\n今天的面包' } }],
  ['慢慢来', 'heartfelt', { heartfelt: { text: '慢慢来' } }],
  ['热茶', 'creative', form('creative', { intent: '热茶' })],
  ['原名', 'digital', { workflow: { copyCreation: { idea: '面团' } } }],
  ['新名', 'live', { newName: '新名', intelligentRemix: { script: '今天的面包' }, form: { intent: '热茶' } }],
])('the list calls a project %s in %s', (label, mode, draft) => {
  expect(labelOf({ ...project(mode, draft), name: '原名' })).toBe(label)
})
