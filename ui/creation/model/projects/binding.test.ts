import { expect, test } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import { artifactId, fullState, idOf, jobId, projectOf } from '../workflow/fixture.ts'
import { beginFromSource, mergeProjectIntoWorkflow, projectNeedsMerge, titleSourceText } from './binding.ts'

test('binding to another source keeps the voice and nothing that was made from the old one, and is done once', () => {
  const project = projectOf({ source: { id: idOf('e'), kind: 'avatar', name: '新原片', created_at: 1 } })
  const merged = mergeProjectIntoWorkflow(fullState(), project)
  expect(Object.keys(merged.artifacts)).toEqual(['audio', 'avatar'])
  expect(merged.artifacts.avatar).toMatchObject({ id: idOf('e'), label: '新原片' })
  expect(merged).toMatchObject({ pendingJobs: {}, title: '' })
  expect(projectNeedsMerge(fullState(), project)).toBe(true)
  expect(projectNeedsMerge(merged, project)).toBe(false)
  expect(mergeProjectIntoWorkflow(merged, project)).toEqual(merged)
})

test.each([true, false])(
  'on the way to a new digital human the old one does not come back (available: %s)',
  available => {
    const { audio, outfit } = fullState().artifacts
    const state = fullState({ artifacts: { audio, outfit }, pendingJobs: { avatar: jobId('avatar') } })
    const source = { id: artifactId('avatar'), kind: 'avatar', name: '旧原片', created_at: 1, available }
    expect(mergeProjectIntoWorkflow(state, projectOf({ source }))).toEqual(state)
    expect(projectNeedsMerge(state, projectOf({ source }))).toBe(false)

    const finished = projectOf({ source: { ...source, id: idOf('e'), available: true }, source_revision: 3 })
    expect(mergeProjectIntoWorkflow(state, finished).artifacts.avatar?.id).toBe(idOf('e'))
  },
)

test('a finished video survives a restart when the default settings have switched the sound off', () => {
  const made = fullState({ automaticDefaultsApplied: true, sourceMuted: true })
  const merged = mergeProjectIntoWorkflow(made, projectOf())
  expect(merged.artifacts.video?.id).toBe(artifactId('video'))
  expect(merged.title).toBe(made.title)
  expect(projectNeedsMerge(made, projectOf())).toBe(false)
})

test('only filmed footage is silenced by its project, and not once a remix is confirmed', () => {
  const muted = (more: Partial<CreationProject>) => mergeProjectIntoWorkflow(fullState(), projectOf(more)).sourceMuted
  const source = projectOf().source
  expect(muted({ mode: 'live', draft: { keepSound: false } })).toBe(true)
  expect(muted({ mode: 'live' })).toBe(false)
  expect(muted({ mode: 'creative', draft: { keepSound: false } })).toBe(false)
  expect(muted({ mode: 'live', draft: { keepSound: false, remixConfirmed: { assetId: source?.id } } })).toBe(false)
})

test('a video that is taken to packaging begins alone, and binding the project again keeps its copy', () => {
  const written = { titleSourceCopy: { sourceId: artifactId('avatar'), text: '口播' }, form: { prompt: '别的' } }
  const project = projectOf({ mode: 'creative', source_revision: 3, draft: written })
  const state = beginFromSource(fullState(), project, { copy: '口播', muted: false, url: 'blob:1' })
  expect(state).toMatchObject({ sourceRevision: 3, copy: '口播', title: '', pipConfig: undefined })
  expect(Object.keys(state.artifacts)).toEqual(['source'])
  expect(state.artifacts.source).toMatchObject({ id: artifactId('avatar'), dataUrl: 'blob:1' })
  expect(projectNeedsMerge(state, project)).toBe(false)
  expect(mergeProjectIntoWorkflow(state, project).copy).toBe('口播')
})

const form = { commerce: { speechEnabled: false, description: '新茶上市' }, intent: '拍一杯茶' }
const source = { sourceId: artifactId('avatar') }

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
  ['', { draft: { form: 7, heartfelt: null } }],
  ['', { mode: 'motion', draft: { form: { prompt: '保持人物的面部特征' } } }],
])('a title is written from "%s" %#', (text, more) => {
  expect(titleSourceText(projectOf({ mode: 'creative', ...more }))).toBe(text)
})
