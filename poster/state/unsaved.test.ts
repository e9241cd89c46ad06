import { beforeEach, expect, test } from 'vitest'
import { plainText, type Result } from './records.ts'
import { draft, startState, state } from './state.ts'
import { hasUnsavedWork, savingPosters } from './unsaved.ts'

beforeEach(() => void Object.assign(state, startState(), { route: 'moments' }))

const layer = { id: 1, type: 'text', text: '周年庆', x: 0, y: 0, w: 9, h: 9, font: 'sans', fontSize: 9, bold: false }
const poster = (...layers: object[]) => posterOf('key', ...layers)
const posterOf = (key: string, ...layers: object[]) =>
  ({
    items: [{ key, baseLayers: layers.map(each => ({ ...plainText, ...layer, ...each })), attachments: [] }],
  }) as object

test('typed texts, pictures and the texts on a poster are unsaved until they are downloaded', () => {
  const changes: (() => void)[] = [
    () => (draft().name = '禾田烘焙'),
    () => (state.assets.product = { id: 'a', name: '', url: '' }),
    () => (state.results.moments = poster({}) as Result),
    () => (state.results.moments = poster({ x: 40 }) as Result),
  ]
  for (const change of changes) {
    expect(hasUnsavedWork()).toBe(false)
    change()
    expect(hasUnsavedWork()).toBe(true)
    savingPosters()()
  }
  expect(hasUnsavedWork()).toBe(false)
})

test('a downloaded poster stays saved when a poll makes its layers anew, unlike one that was ordered again', () => {
  state.results.moments = poster({}) as Result
  savingPosters()()
  state.results.moments = poster({ id: 2 }) as Result
  expect(hasUnsavedWork()).toBe(false)
  state.results.moments = posterOf('next', {}) as Result
  expect(hasUnsavedWork()).toBe(true)
})

test('a download saves neither another scene nor what is written meanwhile', () => {
  draft().name = '小满'
  const markSaved = savingPosters()
  draft().notes = '不要人物'
  markSaved()
  expect(hasUnsavedWork()).toBe(true)
  savingPosters()()
  state.route = 'activity'
  draft().contact = '海边路1号'
  state.route = 'moments'
  savingPosters()()
  expect(hasUnsavedWork()).toBe(true)
})

test('choices, cleared fields and a poster whose picture has its texts need no download', () => {
  Object.assign(draft(), { ratio: '9:16', count: '5', name: '' })
  state.results.moments = poster() as Result
  expect(hasUnsavedWork()).toBe(false)
})
