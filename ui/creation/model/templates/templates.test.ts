/*
 * Checks how the template catalogue is read and reduced to one choice per design, and how a
 * template with a standard package is ordered and matched to its job. `entry` makes a usable
 * catalogue entry and `read` parses a catalogue around it, so each case states just what differs.
 * The order and job cases start from a request that is accepted and change one thing at a time.
 */
import { expect, test } from 'vitest'
import type { PackagingTemplate } from '#common/creation/templates.ts'
import {
  collapsePackagingFamilies,
  isSameTemplateChoice,
  isUsablePackagingTemplate,
  parsePackagingTemplateCatalog,
  templatePreviewSources,
} from './catalog.ts'
import { BUILTIN_PACKAGING_TEMPLATE_ID as builtin } from './input-schema.ts'
import { buildStandardPackagingApply, checkPackagingSelection, jobMatchesRequest } from './standard-requests.ts'
import { PACKAGING_TEMPLATE_FAMILIES } from './template-families.ts'

const hash = '5'.repeat(64)
const text = { key: 'name', type: 'text', required: false, max_length: 9 }
/**
 * `more` is spread last, so a key given as undefined replaces the default and stands for a missing
 * field.
 */
const entry = (more: object = {}) => ({
  id: 'morvia-news-1',
  version: 1,
  name: '新闻',
  available: true,
  supported_aspects: ['9:16'],
  requires_speech: true,
  summary: '',
  supported_inputs: [],
  input_schema: { schema_version: 1, fields: [] },
  ...more,
})
const read = (...templates: unknown[]) => parsePackagingTemplateCatalog({ schema_version: 1, templates })
/**
 * The built-in template comes without an input schema or a list of supported inputs, and is
 * expected to be usable all the same.
 */
const red = { id: builtin, name: '利落红', input_schema: undefined, supported_inputs: undefined }

test('the table of families names every template once', () => {
  const ids = PACKAGING_TEMPLATE_FAMILIES.flat()
  // Equal second and third numbers prove that no id occurs twice. A new design or revision in the
  // table changes these counts.
  expect([PACKAGING_TEMPLATE_FAMILIES.length, ids.length, new Set(ids).size]).toEqual([104, 248, 248])
  expect(ids).toContain('morvia-zhuanyeshenzong-20261027-r4')
})

/**
 * The path contains the id of the default entry; a path with another id is refused below.
 */
const standard = { schema_version: 1, content_sha256: hash, download_path: '/v1/templates/morvia-news-1/download' }

test('the catalogue reads its own output again', () => {
  const preview = { poster_url: 'https://media.example/a.png', video_url: './template-previews/rodovavav-r1.mp4' }
  const templates = read(entry({ standard, preview, ribbon: 1 }), entry(red))
  expect(templates.map(isUsablePackagingTemplate)).toEqual([true, true])
  // Parsing its own output must change nothing, although the unknown `ribbon` was dropped the
  // first time.
  expect(read(...templates)).toEqual(templates)
  expect(templates[0]).not.toHaveProperty('ribbon')
})

test.each<[sentence: string, ...entries: unknown[]]>([
  ['网感包装模板目录响应异常', entry({ summary: undefined })],
  ['网感包装模板目录响应异常', entry(), entry()],
  ['网感包装模板目录响应异常', entry({ ...red, name: '利落红 ' })],
  ['网感包装模板目录响应异常', entry({ supported_inputs: ['name'] })],
  ['网感包装模板目录响应异常', entry({ supported_inputs: ['constructor'] })],
  ['网感包装模板预览异常', entry({ preview: { poster_url: 'https://me:x@media.example/a.png' } })],
  ['网感包装模板预览异常', entry({ preview: { poster_url: 'http://media.example/a.png' } })],
  ['网感包装模板预览异常', entry({ preview: { poster_url: '../template-previews/a.png' } })],
  ['标准包装模板身份无效', entry({ standard: { ...standard, download_path: '/v1/templates/other/download' } })],
  ['网感包装输入结构异常', entry({ input_schema: { schema_version: 1, fields: [], more: 1 } })],
])('one bad entry refuses the catalogue: %s %#', (sentence, ...entries) => {
  // The sound entry in front shows that one bad entry fails the whole catalogue instead of being
  // skipped.
  expect(() => read(entry({ id: 'morvia-good-1' }), ...entries)).toThrow(sentence)
})

test("a template that asks for something unknown is shown but can't be used", () => {
  const unknown = entry({ input_schema: { schema_version: 1, fields: [{ ...text, type: 'image' }] } })
  const unlisted = entry({ id: 'morvia-b', supported_inputs: undefined })
  expect(
    read(unknown, unlisted).map(template => [template.client_supported, isUsablePackagingTemplate(template)]),
  ).toEqual([
    [false, false],
    [false, false],
  ])
})

test('each design is one choice: its newest usable revision, where the first one stood', () => {
  const revision = (id: string, more = {}) => entry({ id: `morvia-${id}`, name: id, ...more })
  const required = {
    input_schema: { schema_version: 1, fields: [{ ...text, required: true }] },
    supported_inputs: ['name'],
  }
  // The newer `jijian-lv` comes first but isn't available, so r1 is chosen and takes the first
  // place. Neither `rodovavav` revision is available, and that design still has to appear.
  const templates = read(
    revision('jijian-lv-20261006-r2', { available: false }),
    revision('other-1', required),
    revision('jijian-lv-20261006-r1'),
    revision('rodovavav-20261006-r3', { available: false }),
    revision('rodovavav-20261006-r2', { available: false }),
  )
  const choices = collapsePackagingFamilies(templates)
  expect(choices.map(({ name, client_supported }) => [name, client_supported])).toEqual([
    ['jijian-lv-20261006-r1', true],
    ['other-1', false],
    ['利落红', true],
  ])
  expect(choices[2]?.id).toBe('morvia-rodovavav-20261006-r3')
  const [first] = choices as [PackagingTemplate]
  const chosen = ['morvia-jijian-lv-20261006-r2', 'morvia-other-1', '']
  // Another revision of the same design counts as the same choice; another design or an empty id
  // doesn't.
  expect(chosen.map(id => isSameTemplateChoice(first, id))).toEqual([true, false, false])
  expect(templatePreviewSources({ id: 'morvia-rodovavav-20261006-r2' })).toEqual({
    poster_url: './template-previews/rodovavav-r2.webp',
    video_url: './template-previews/rodovavav-r2.mp4',
  })
  // This id has no alias, so its preview carries the id itself, unlike the shortened
  // `rodovavav-r2` above.
  expect(templatePreviewSources(first)).toMatchObject({ poster_url: `./template-previews/${first.id}.webp` })
  expect(templatePreviewSources({ id: 'constructor' })).toBeUndefined()
})

const body = { kind: 'effects', reference_id: 'a'.repeat(32), big_text: false, packaging_template: 'morvia-news-1' }

// Each row spoils one property of an accepted request. `style` stands for any field that isn't on
// the accepted list.
test.each<[sentence: string, more: object]>([
  ['标准包装需要口播原片', { reference_id: 'local-1' }],
  ['所选模板已更新，请重新选择后生成', { expected_sha256: '6'.repeat(64) }],
  ['所选模板已更新，请重新选择后生成', { expected_sha256: undefined }],
  ['人像美化参数无效', { portrait_config: {} }],
  ['标准模板的花字由模板规则生成', { big_text: true }],
  ['标准模板已有完整包装，请取消叠加的旧特效设置', { style: 'mg' }],
])('a package refuses what it decides itself: %s', (sentence, more) => {
  const [template] = read(entry({ standard })) as [PackagingTemplate]
  const chosen = { ...body, expected_sha256: hash }
  expect(() => buildStandardPackagingApply(template, { ...chosen, ...more })).toThrow(sentence)
  // An explicit false wins over the presence of `bgm_id`, which is still copied. The undefined
  // `style` is ignored, and `packaging_inputs` is accepted but not passed on.
  const music = { bgm_id: 'b'.repeat(32), music_enabled: false, style: undefined, packaging_inputs: {} }
  expect(buildStandardPackagingApply(template, { ...chosen, ...music })).toEqual({
    path: '/v1/templates/morvia-news-1/apply',
    body: { reference_id: body.reference_id, expected_sha256: hash, music_enabled: false, bgm_id: music.bgm_id },
  })
  const gone = [{ ...template, available: false }]
  expect(() => checkPackagingSelection(gone, template.id)).toThrow('草稿已保留')
})

test('a job of a package answers the request that named its content', () => {
  const request = { ...body, expected_sha256: hash, project_id: 'p', source_revision: 1 }
  const manifest = { schema: 'morvia.template-package', schema_version: 1, template_id: body.packaging_template }
  const pack = { manifest: { ...manifest, content_sha256: hash } }
  // The snapshot repeats the request, because the hash, project, reference and revision are
  // compared with it.
  const job = { kind: 'standard_packaging', snapshot: { ...request, standard_package: pack } }
  // `more` alters the stored job and `asked` the request. A request without a hash takes that of
  // the snapshot, which must still equal the one in the manifest.
  const matches = (more: object, asked: object = request) =>
    jobMatchesRequest({ ...job, snapshot: { ...job.snapshot, ...more } }, asked, 'effects')
  expect(matches({})).toBe(true)
  // Earlier versions stored some orders without the hash that they were sent with.
  for (const other of [{ source_revision: 2 }, { expected_sha256: '6'.repeat(64) }, { standard_package: null }])
    for (const asked of [request, { ...request, expected_sha256: undefined }])
      expect([matches({}, asked), matches(other, asked)]).toEqual([true, false])
  // Equal kinds match before the body is looked at, so even null will do.
  expect(jobMatchesRequest({ kind: 'effects' }, null, 'effects')).toBe(true)
  // A packaging job can stand in for an effects request, but not for another kind.
  expect(jobMatchesRequest(job, request, 'cover')).toBe(false)
})
