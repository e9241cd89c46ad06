/*
 * Tests what counts as unsaved work in the page's state, and what a download or a copied caption
 * settles. `savingPosters` takes down the state when it is called and returns a function that
 * marks this as saved. So `saving()()` stands for a finished download, and work between the two
 * calls for changes made meanwhile. `hasUnsavedWork` answers for the whole page, while `ownWorkOn`
 * lists what still holds the user's own layers or corrections in the given results.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Item, type Layer, plainText, type Result } from './records.ts'
import { current, draft, startState, state } from './state.ts'
import { hasUnsavedWork, markCopied, ownWorkOn, savingPosters } from './unsaved.ts'

// `startState` has neither `assets` nor `downloadOriginal`, so the accessors on `state` survive
// the assignment and read the new values.
beforeEach(() => void Object.assign(state, startState(), { route: 'moments' }))

const layer = { id: 1, type: 'text', text: '周年庆', x: 0, y: 0, w: 9, h: 9, font: 'sans', fontSize: 9, bold: false }
/**
 * Each argument overrides properties of one text layer: `poster({ x: 40 })` has a single moved
 * text, `poster()` none.
 */
const poster = (...layers: object[]) => posterOf('key', ...layers)
const posterOf = (key: string, ...layers: object[]) =>
  ({
    items: [{ key, baseLayers: layers.map(each => ({ ...plainText, ...layer, ...each })), attachments: [] }],
  }) as object as Result

/**
 * The default is evaluated at each call, so it takes the posters shown at that moment.
 */
const saving = (posters = current()?.items ?? [], original = false) => savingPosters(posters, original)

test('typed texts, pictures and the texts on a poster are unsaved until they are downloaded', () => {
  const changes: (() => void)[] = [
    () => (draft().name = '禾田烘焙'),
    () => (state.assets.product = { id: 'a', name: '', url: '' }),
    () => (state.results.moments = poster({})),
    () => (state.results.moments = poster({ x: 40 })),
  ]
  // Nothing is reset between the rounds, so the first check also proves that the download before
  // covered the changes so far.
  for (const change of changes) {
    expect(hasUnsavedWork()).toBe(false)
    change()
    expect(hasUnsavedWork()).toBe(true)
    saving()()
  }
  expect(hasUnsavedWork()).toBe(false)
})

test('a downloaded poster stays saved when a poll makes its layers anew, unlike one that was ordered again', () => {
  state.results.moments = poster({})
  saving()()
  state.results.moments = poster({ id: 2 })
  expect(hasUnsavedWork()).toBe(false)
  state.results.moments = posterOf('next', {})
  expect(hasUnsavedWork()).toBe(true)
})

test('a download saves neither another scene nor what is written meanwhile', () => {
  draft().name = '小满'
  const markSaved = saving()
  draft().notes = '不要人物'
  markSaved()
  expect(hasUnsavedWork()).toBe(true)
  saving()()
  state.route = 'activity'
  draft().contact = '海边路1号'
  state.route = 'moments'
  saving()()
  expect(hasUnsavedWork()).toBe(true)
})

test('only a caption that the user has changed is his own, until he has copied it', () => {
  state.scenePlans.moments = { caption: '欢迎到店坐坐' }
  for (const [copy, isUnsaved] of [
    ['欢迎到店坐坐', false],
    ['明天休息', true],
    [' ', false],
  ] as const) {
    draft().copy = copy
    // The download comes first to show that it doesn't settle a caption of the user's own; below,
    // `markCopied` does.
    saving()()
    expect(hasUnsavedWork(), copy).toBe(isUnsaved)
  }
  draft().copy = '明天休息'
  markCopied('明天休息')
  expect(hasUnsavedWork()).toBe(false)
})

test('choices, cleared fields and a poster whose picture has its texts need no download', () => {
  Object.assign(draft(), { ratio: '9:16', count: '5', name: '' })
  state.results.moments = poster()
  expect(hasUnsavedWork()).toBe(false)
})

test('what the user has put on a poster or corrected there is his own until a file has it', () => {
  const result = { items: [...posterOf('own', {}).items, ...posterOf('other', {}).items] } as Result
  state.results.moments = result
  const [first, second] = result.items as [Item, Item]
  const own = () => ownWorkOn([result]).length
  expect(own()).toBe(0)
  first.attachmentDraft = [{ ...plainText, ...layer, type: 'text', color: '', text: '电话 13912345678' }]
  // Empty words suffice, since their presence alone marks a correction.
  second.copyEdited = { headline: '', benefits: '', price: '' }
  expect(own()).toBe(2)
  saving([second])()
  expect(own()).toBe(1)
  // `true` saves the poster without the user's layers, so his own work on it remains.
  saving([first], true)()
  expect(own()).toBe(1)

  // It is also on the version that was made anew since, which stands for the earlier one.
  first.versions = [{ ...first }]
  // The copy in `versions` keeps the key `own`, so 1 becomes 2; downloading the current picture
  // alone then settles both.
  first.key = 'anew'
  expect(own()).toBe(2)
  saving([first])()
  expect(own()).toBe(0)
  expect(hasUnsavedWork()).toBe(false)
})

test('a downloaded version stands for the earlier ones, and for what a later one has taken over from it', () => {
  const words = (text: string): Layer => ({ ...plainText, ...layer, type: 'text', color: '', text })
  // The revision also sets the key and the position, so versions of different revisions don't pass
  // for the same poster.
  const version = (revision: number, attachments: Layer[], more: Partial<Item> = {}) =>
    ({ ...posterOf(`${revision}`, { x: revision }).items[0], revision, attachments, ...more }) as Item
  const ownAfter = (file: Item, ...versions: Item[]) => {
    const result = { items: [{ ...file, versions }] } as Result
    state.results.moments = result
    saving()()
    return ownWorkOn([result]).length
  }
  const copyEdited = { headline: '周年', benefits: '', price: '' }
  const [phone, code] = [words('电话'), words('扫码预约')]
  expect(ownAfter(version(2, [phone]), version(1, [code]))).toBe(0)
  expect(ownAfter(version(3, [phone], { copyEdited }), version(4, [phone], { copyEdited }))).toBe(0)
  // Revision 6 is later than the file and adds `code`, which the file lacks, so one remains.
  expect(ownAfter(version(5, [phone]), version(6, [phone, code]))).toBe(1)

  // A refused order for a downloaded poster leaves nothing to download.
  const made = version(7, [phone])
  expect(ownAfter(made)).toBe(0)
  state.results.moments = { items: [version(8, [phone], { status: 'failed', versions: [made] })] } as Result
  expect(hasUnsavedWork()).toBe(false)
})
