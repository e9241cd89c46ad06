/*
 * Checks the form's error messages and the request made from the same state. Each test starts from
 * a fresh state, fills in the draft and the materials, then calls `validate` or `briefBody`. For
 * faults, the field stored in the plan scope is compared along with the message.
 */
import { beforeEach, expect, test } from 'vitest'
import { draft, planState, replacementAssets, startState, state } from '../state/state.ts'
import { briefBody, validate } from './brief.ts'

const picture = (id: string) => ({ id, name: id, url: '' })

beforeEach(() => Object.assign(state, startState()))

/**
 * Each change is made to a remake with reference `a` and replacement `b`, so only the numbers 1
 * and 2 exist. Without the @ sign, 图片3 is ordinary text and passes.
 */
const faults: [string, () => void, string, string | undefined][] = [
  [
    'a token of a picture that is not there',
    () => (draft().brief = '把@图片3换掉'),
    '图片3不存在，请更新复刻要求。',
    'brief',
  ],
  ['a removed picture', () => (draft().brief = '[已移除素材]'), '复刻要求中有已移除的图片，请更新后再生成。', 'brief'],
  ['the same picture twice', () => replacementAssets().push(picture('a')), '同一张图片不能重复添加。', undefined],
  [
    'a picture that is still being read',
    () => state.uploads.add('remake:reference'),
    '图片正在读取，请稍候。',
    undefined,
  ],
  ['a number without the sign', () => (draft().brief = '像图片3那样'), '', undefined],
]
test.each(faults)('a remake with %s', (_, change, message, field) => {
  state.route = 'remake'
  state.assets.reference = picture('a')
  replacementAssets().push(picture('b'))
  change()
  expect([validate(), planState().errorField]).toEqual([message, field])
})

test('the angles mode asks for a picture of every side that is to be shown', () => {
  state.mode = 'angles'
  state.assets.product = picture('a')
  draft().name = '茶壶'
  expect(validate()).toBe('')
  // The angles chosen at the start need no picture of their own, but a side view does.
  draft().angles?.push('side')
  expect([validate(), planState().errorField]).toEqual(['请上传商品侧面图。', 'asset-side'])
})

test('the planner learns what the user gave, and nothing that is empty', () => {
  state.assets.product = picture('a')
  // The closing marks of brief and notes are there to be stripped, or they would double up where
  // the parts are joined.
  Object.assign(draft(), { name: '茶壶', brief: '清新一点。；', notes: '不要人物。', platform: 'taobao' })
  expect(briefBody().brief).toEqual({
    scene: 'product',
    mode: 'main',
    ratio: '1:1',
    count: 1,
    angles: ['front', 'quarter', 'detail'],
    modules: ['商品首屏', '核心卖点', '使用场景', '细节展示'],
    materials: [{ asset_id: 'a', role: 'product' }],
    facts: {
      name: '茶壶',
      scene: '卖点展示',
      brief: '清新一点。商品图可见角度：未标注，不能视为已提供其它角度。图片用途：taobao。不要人物',
    },
  })
})

test('a remake names every replacement with its purpose', () => {
  state.route = 'remake'
  state.assets.reference = picture('a')
  // The purpose 人物 appears in the text only; as a material the picture is still sent as `product`.
  replacementAssets().push({ ...picture('b'), role: 'person' })
  Object.assign(draft(), { brief: '照做', fullCopy: '新品' })
  const { facts, materials, mode } = briefBody().brief
  expect(facts).toEqual({
    brief:
      '照做。第一张图片是唯一的复刻参考，沿用其版式、构图、配色与光影；其它图片均为需要使用的替换素材，并非都限定为商品。@图片2对应第2张图片，用途为人物。仅使用我提供的替换文案，保留其原文',
    full_copy: '新品',
  })
  expect(materials.map(({ role }) => role)).toEqual(['reference', 'product'])
  expect(mode).toBe('main')
})
