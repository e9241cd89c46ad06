/*
 * Checks how covers are parsed, named, framed, turned into requests and compared. A small builder
 * makes one valid entry, and the tests change single fields of it to reach a limit or an error.
 * The selection and request tests share a cover that is parsed while the module loads, so a parser
 * that refuses it stops the whole file, not one test. Nothing goes over the network: fetching is
 * tested with functions that stand in for `get`.
 */
import { expect, test } from 'vitest'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { fetchStaticCoverCatalog, parseLegacyCoverTemplates, parseStaticCoverCatalog } from './cover-catalog.ts'
import { coverSlotLabel, coverTemplateDisplayName } from './cover-names.ts'
import {
  automaticCoverSource,
  buildCoverRequest,
  initialCoverSelection,
  sameCoverRequest,
  updateCoverSource,
} from './cover-requests.ts'

const id = 'purchased-cover-68-s03-v1'
const slot = { key: 'headline', label: 'headline', max_length: 20 }
/**
 * The changes are spread last, so they replace the fields above. Passing undefined counts as
 * leaving a field out, which is how text_slots gives way to text_lines.
 */
const entry = (more: object = {}) => ({
  id,
  name: id,
  kind: 'static',
  source_mode: 'original-pixels',
  definition_sha256: '5'.repeat(64),
  text_slots: [slot],
  preview_url: 'https://media.example/a.png?x=1',
  ...more,
})
const read = (...templates: unknown[]) => parseStaticCoverCatalog({ schema_version: 1, templates })
/**
 * Eight pictures are the most that a cover may have, so tests use 8 as the passing and 9 as the
 * failing count. For texts the pair is 24 and 25.
 */
const pictures = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ key: `p-${index}`, label: '商品图' }))
const texts = (count: number) => Array.from({ length: count }, (_, index) => ({ ...slot, key: `t${index}` }))

test('covers read their own output again, and an odd address only costs the picture', () => {
  const covers = read(entry({ image_slots: pictures(8), text_slots: texts(24), featured: true, categories: ['美食'] }))
  // Drafts depend on this: a stored cover is parsed output that goes through the parser again.
  expect(read(...covers)).toEqual(covers)
  expect(read(entry({ preview_url: 'http://media.example/a.png' }))[0]).not.toHaveProperty('preview_url')
  expect(read(entry({ text_slots: undefined, text_lines: 2 }))[0]?.text_slots).toHaveLength(2)
})

// The second origin matches the URL character by character up to ':800', so the row fails if the
// comparison forgets the slash after the port.
test.each([
  ['http://127.0.0.1:8000', true],
  ['http://127.0.0.1:800', false],
  [null, false],
])('a preview on this machine is kept only from the development cloud: %s', (origin, isKept) => {
  const preview_url = `http://127.0.0.1:8000/media/cover-templates/${'5'.repeat(64)}.webp`
  const [cover] = parseStaticCoverCatalog({ schema_version: 1, templates: [entry({ preview_url })] }, origin)
  expect(cover?.preview_url).toBe(isKept ? preview_url : undefined)
})

test.each<[sentence: string, more: object]>([
  ['原图封面目录响应异常', { id: 'purchased-cover-69-s03-v1' }],
  ['封面文字槽位响应异常', { text_slots: texts(25) }],
  ['封面文字槽位响应异常', { text_slots: undefined, text_lines: 3 }],
  ['封面图片槽位响应异常', { image_slots: pictures(9) }],
  ['封面构图响应异常', { source_defaults: { crop_focus: { x: 0, y: 0 }, crop_zoom: 4 } }],
  ['封面分类响应异常', { categories: ['x'.repeat(81)] }],
])('one bad cover refuses the catalogue: %s %#', (sentence, more) => {
  // The first cover is valid and has an id of its own, so the refusal comes from the second one
  // and not from a duplicate id.
  expect(() => read(entry({ id: 'purchased-cover-67-s02-v1' }), entry(more))).toThrow(sentence)
})

test('the older styles are there or not, but never half', () => {
  const legacy = (...legacy_templates: unknown[]) => parseLegacyCoverTemplates({ legacy_templates })
  expect(parseLegacyCoverTemplates({})).toBeUndefined()
  expect(legacy({ id: 100, name: '风格' })).toEqual([{ id: 100, name: '风格' }])
  for (const bad of [
    { id: 101, name: '风格' },
    { id: 1, name: ' ' },
  ])
    expect(() => legacy(bad)).toThrow('封面目录响应异常')
})

test('an older main process is asked again in the way that it knows', async () => {
  const asked: string[] = []
  const get = async (path: string) => {
    asked.push(path)
    // The refusal sits inside a longer message, so the retry happens only if the code looks for a
    // part of it rather than for the exact text.
    if (path.includes('?')) throw new Error("Error invoking remote method 'x': Error: 不允许的云端请求")
    return 'catalogue'
  }
  expect(await fetchStaticCoverCatalog(get)).toBe('catalogue')
  expect(asked).toHaveLength(2)
  const offline = async () => Promise.reject(new Error('云端连接中断'))
  await expect(fetchStaticCoverCatalog(offline)).rejects.toThrow('云端连接中断')
})

const suggested = { crop_focus: { x: 0.3, y: 0.4 }, crop_zoom: 1.5 }
/**
 * The cover has one required picture, 'p-0', which is why the request rows below need an image to
 * succeed.
 */
const [cover] = read(entry({ source_defaults: suggested, image_slots: pictures(1) })) as [StaticCoverTemplate]

test('each picked cover is framed as it suggests, unless the user has framed by hand', () => {
  const picked = initialCoverSelection(cover, { headline: '茶', gone: '旧' })
  expect(picked).toMatchObject({ source: { ...suggested, crop_intent: 'automatic' }, content: { headline: '茶' } })
  expect(picked.content).not.toHaveProperty('gone')
  expect(picked.schema).not.toHaveProperty('preview_url')
  // Changing the time leaves the crop automatic. The next cover suggests nothing, so its crop
  // returns to the centre at zoom 1 while second 3 stays.
  const later = updateCoverSource(picked.source, 'time', 3)
  const next = initialCoverSelection({ ...cover, source_defaults: undefined }, {}, later)
  expect(next.source).toEqual({ ...automaticCoverSource(), frame_time_s: 3 })
  // Back on the first cover, its focus of 0.3 and 0.4 and its zoom of 1.5 return, again with
  // second 3.
  expect(initialCoverSelection(cover, {}, next.source).source).toEqual(later)
  // The value 0.5 is already the default, yet setting it marks the crop as manual, and the cover's
  // suggestion is no longer applied.
  const byHand = updateCoverSource(automaticCoverSource(), 'x', 0.5)
  expect(initialCoverSelection(cover, {}, byHand).source).toEqual(byHand)
})

/**
 * Leaves out crop_zoom on purpose of the checks below: a request treats a missing zoom as 1, both
 * when built and when compared.
 */
const source = { frame_time_s: 1, crop_focus: { x: 0.5, y: 0.5 } }
const image = { 'p-0': 'a'.repeat(32) }

// Length counts code points: twenty emoji are 40 UTF-16 units but still fit into 20. Spaces count
// as well, so two of them before 19 characters make 21 and fail.
test.each<[outcome: string, content: object, framing: object, images: object, schema?: StaticCoverTemplate]>([
  ['', { headline: '😀'.repeat(20) }, source, image],
  ['请重新选择封面模板', { headline: '茶' }, source, image, { ...cover, id: 'other' }],
  ['封面信息已更新，请重新选择', { headline: '茶', gone: '旧' }, source, image],
  ['请填写主标题', { headline: ' ' }, source, image],
  ['主标题应为完整的单行文字，最多20字', { headline: `  ${'茶'.repeat(19)}` }, source, image],
  ['主标题应为完整的单行文字，最多20字', { headline: '热\n茶' }, source, image],
  ['请选择有效的画面时间和裁切焦点', { headline: '茶' }, { ...source, crop_zoom: 3.5 }, image],
  ['请选择有效的画面时间和裁切焦点', { headline: '茶' }, { ...source, frame_time_s: -1 }, image],
  ['请选择有效的画面时间和裁切焦点', { headline: '茶' }, { ...source, more: 1 }, image],
  ['请从素材库选择商品图', { headline: '茶' }, source, {}],
  ['封面信息已更新，请重新选择', { headline: '茶' }, source, { ...image, gone: 'x' }],
])('a cover request: %s %#', (outcome, content, framing, images, schema = cover) => {
  const build = () => buildCoverRequest(id, { ...content }, framing as typeof source, schema, { ...images })
  // An empty outcome marks the row that must succeed.
  if (outcome) expect(build).toThrow(outcome)
  else
    expect(build()).toMatchObject({
      cover_source: { crop_zoom: 1 },
      cover_image_assets: images,
      cover_content: content,
    })
})

test('two requests for the same cover are the same, however they say it', () => {
  const written = { reference_id: 'v', cover_recipe: id, cover_content: { headline: '茶' }, cover_source: source }
  const zoomed = { ...written, cover_source: { ...source, crop_zoom: 1 } }
  const automatic = { ...written, cover_automatic: true, text: '茶' }
  const styled = { reference_id: 'v', text: '茶', template: 3 }
  expect(sameCoverRequest(written, zoomed)).toBe(true)
  expect(sameCoverRequest(written, { ...zoomed, cover_content: { headline: '水' } })).toBe(false)
  // With automatic texts, `text` is compared and cover_content is ignored, so emptying the content
  // changes nothing.
  expect(sameCoverRequest(automatic, { ...automatic, cover_content: {} })).toBe(true)
  expect(sameCoverRequest(automatic, { ...automatic, text: '水' })).toBe(false)
  // A missing cover_source normalises to second 0 and equals an explicit 0; the next line uses
  // second 1 and differs.
  expect(sameCoverRequest(styled, { ...styled, cover_source: { frame_time_s: 0 } })).toBe(true)
  expect(sameCoverRequest(styled, { ...styled, cover_source: source })).toBe(false)
  expect(sameCoverRequest({ kind: 'cover', cover_result_request: written }, written)).toBe(true)
})

test('names are for people', () => {
  expect(coverTemplateDisplayName(id, id)).toBe('顶部大字')
  // A plain object would return its inherited constructor for this id; the map has no such entry.
  expect(coverTemplateDisplayName('constructor', 'purchased-cover-1')).toBe('封面模板')
  expect(coverTemplateDisplayName(id, '夏日')).toBe('夏日')
  expect(['big_text', '标题'].map(label => coverSlotLabel({ key: 'constructor', label }))).toEqual(['封面文字', '标题'])
})
