/*
 * Runs the prepare action, and the library search query, against a fake cloud and checks what
 * comes back without ordering anything. Steps go in through the execute function of the fixture,
 * which answers cloud requests from a table and records them in sent. Incomplete steps must give
 * questions, wrong ones an error with an exact sentence, and the first test ties the step table to
 * the field list offered to the agent. The sentences and the order of the questions are part of
 * the contract, so a change of either shows up here.
 */
import { expect, test } from 'vitest'
import { stepFields } from '#common/workflow-steps/fields.ts'
import { stepTable } from '#common/workflow-steps/table.ts'
import { libraryQuery } from './copy-requests.ts'
import { id, setUp } from './fixture.ts'

test('the fields that the agent is offered are those that steps take', () => {
  const taken = new Set(Object.values(stepTable).flatMap<string>(({ fields }) => fields))
  // The count pins the list on its own: adding or removing a field in both places would still pass
  // the comparison below, but not this line.
  expect(Object.keys(stepFields)).toHaveLength(69)
  expect([...taken].sort()).toEqual(Object.keys(stepFields).sort())
})

test('everything that is missing is asked at once, and nothing is saved', async () => {
  const template = {
    id: 'frame',
    available: true,
    input_schema: { fields: [{ key: 'speaker_name', label: '讲述人姓名', required: true }] },
  }
  const { execute, sent } = await setUp({ '/v1/packaging-templates': { templates: [template] } })
  const step = (name: string, type: string, input: object) => ({ id: name, type, input })
  const steps = [
    step('a', 'voice', { text: '你好' }),
    step('b', 'image_edit', { reference_id: id('b') }),
    step('c', 'effects', { reference_id: id('b'), packaging_template: 'frame' }),
    step('d', 'effects', { packaging_template: 'frame', packaging_inputs: { speaker_name: '小满' } }),
    step('e', 'video', { mode: 'product_oral' }),
    step('f', 'source_copy', { action: 'structured', source_kind: 'library', source_id: id('b'), source_version: 1 }),
    step('g', 'remix', { mode: 'text', text: '你好' }),
    step('h', 'remix', {}),
  ]
  const answer = await execute({ action: 'prepare', steps })
  expect(answer).toMatchObject({ state: 'awaiting_materials', submitted: false })
  // Questions follow the order of the steps, and within a step the order in which prepare gathers
  // them. Step c has its video but no speaker name, step d the reverse, so each is asked for just
  // the other half. Step e isn't asked for a prompt, because its mode brings a fixed one.
  expect(answer.questions.map(({ step_id, field }: Record<string, string>) => `${step_id} ${field}`)).toEqual([
    ...['a reference_id', 'b text', 'c packaging_inputs.speaker_name', 'd reference_id', 'e materials'],
    ...['f structure_type', 'g voice_id', 'g material_ids', 'h source_id'],
  ])
  expect(answer.questions[2].requirement).toBe('讲述人姓名')
  // Steps c and d name the same template, yet the catalogue was requested once.
  expect(sent).toHaveLength(1)
})

/**
 * A cover input with an accepted template, so that a case can break one thing at a time: with
 * template 1 it fails on the catalogue, with a bad project_id it gets past the catalogue and fails
 * on the id.
 */
const cover = { reference_id: id('b'), text: '可颂', template: 3 }
const copy = { source_kind: 'library', source_id: id('b'), source_version: 1 }
test.for<[says: string, ...steps: object[]]>([
  ['一个视频流程须有1至20个步骤'],
  ['视频流程参数无效', { id: 'a', type: 'text', more: 1 }],
  ['视频流程参数无效', { id: 'a', type: 'text', input: { prompt: '你好' } }],
  ['视频流程参数无效', { id: 'a', type: 'text', input: [] }],
  ['步骤编号重复或类型不支持', { id: 'a', type: 'toString' }],
  ['步骤编号重复或类型不支持', { id: 'a', type: 'text', input: { text: '你好' } }, { id: 'a', type: 'text' }],
  ['步骤只能引用已声明的前置步骤', { id: 'a', type: 'text', input: { text: '@b.text' } }, { id: 'b', type: 'text' }],
  ['步骤只能引用已声明的前置步骤', { id: 'a', type: 'remix', input: { material_ids: ['@a.artifact'] } }],
  ['请从grade目录选择可用调色模板编号', { id: 'a', type: 'effects', input: { reference_id: id('b'), grade: 18 } }],
  ['请从cover目录选择可用封面模板编号', { id: 'a', type: 'cover', input: { ...cover, template: 1 } }],
  ['素材或任务编号无效', { id: 'a', type: 'cover', input: cover, project_id: '../../etc' }],
  ['请输入1至100字搜索关键词', { id: 'a', type: 'discovery_search', input: { keyword: '面\n包' } }],
  ['请提供要提取的作品分享链接', { id: 'a', type: 'extract', input: { url: 'https://user@example.com/a' } }],
  ['文案裂变角度须为1、2或3', { id: 'a', type: 'copy_fission', input: { record_id: id('b'), variant: '2' } }],
  ['仿写不接受结构类型', { id: 'a', type: 'source_copy', input: { ...copy, action: 'rewrite', structure_type: null } }],
  [
    '文案、人设或搜索编号无效',
    { id: 'v', type: 'voice', input: { reference_id: id('b'), text: '你好' } },
    { id: 'a', type: 'source_copy', input: { ...copy, source_id: '@v.artifact', action: 'rewrite' } },
  ],
])('refuses: %s', async ([message, ...steps]) => {
  const { execute } = await setUp()
  expect(await execute({ action: 'prepare', steps })).toEqual({ error: { code: 'INVALID_INPUT', message } })
})

// An expected text that starts with a slash is the resulting path, any other is the sentence of
// the error. False and 0 must stay in the query, since they are real choices and not gaps.
test.for<[query: unknown, path: string]>([
  [{}, '/v1/library/items'],
  [{ favorites: true, limit: 20 }, '/v1/library/favorites?limit=20'],
  [
    { keyword: '可颂&面包', opc: false, offset: 0 },
    '/v1/library/items?keyword=%E5%8F%AF%E9%A2%82%26%E9%9D%A2%E5%8C%85&opc=false&offset=0',
  ],
  [{ limit: 101 }, '每页须为1至100条'],
  [{ industry_id: '../me' }, '请从行业目录选择行业'],
  [[], '行业文案搜索参数无效'],
])('%j searches the library', ([query, expected]) => {
  const path = () => libraryQuery(query)
  if (expected.startsWith('/')) expect(path()).toBe(expected)
  else expect(path).toThrow(expected)
})

test('calls with anything else are answered as the tools expect', async () => {
  const { execute, prepared } = await setUp()
  const flow_id = await prepared(['text', { text: '你好' }])
  const codeOf = async (args: object) => (await execute(args)).error.code
  expect(await codeOf({ action: 'status', flow_id: '../secret' })).toBe('FLOW_NOT_FOUND')
  // Every plain object inherits a constructor, so a careless lookup by name would find something
  // here.
  expect(await codeOf({ action: 'constructor', flow_id })).toBe('INVALID_INPUT')
  expect(await codeOf({ action: 'status', flow_id, wait_seconds: 41 })).toBe('INVALID_INPUT')
  expect(await codeOf({ action: 'catalog', section: 'toString' })).toBe('INVALID_INPUT')
})
