/*
 * Checks that the brief of the remake scene follows its list of replacement pictures, whose tokens
 * come from their place in the list, counted from 2.
 */
import { expect, test } from 'vitest'
import { defaultRemakePrompt as prompt } from '../../state/scenes.ts'
import { briefAfterChange, type Replacement, remakeReferencePrompt } from './guidance.ts'

const cup: Replacement = { id: 'cup', role: 'product' }
const owner: Replacement = { id: 'owner', role: 'person' }
const box: Replacement = { id: 'box', role: 'product' }

const cupLine = (tokens: string) => `将产品替换为${tokens}中的产品，保持产品外观与细节一致。`
const ownerLine = (tokens: string) => `将人物替换为${tokens}中的人物，保持人物外观一致。`

test('an untouched brief names every picture, those of one purpose together', () => {
  // Without replacements the generated brief is just `prompt`, so it counts as untouched here and
  // is generated anew for the owner.
  const one = briefAfterChange(prompt, [], [owner])
  expect(briefAfterChange(one, [owner], [owner, cup])).toBe(`${prompt}\n${ownerLine('@图片2')}\n${cupLine('@图片3')}`)
  expect(remakeReferencePrompt([cup, box])).toBe(`${prompt}\n${cupLine('@图片2、@图片3')}`)
  expect(remakeReferencePrompt([])).toBe(prompt)
})

test.each([
  {
    what: 'the user’s sentence stays, its tokens follow, the guidance moves behind it',
    brief: `${remakeReferencePrompt([owner, cup])}店员拿着@图片3，看向 图2，构图像图 1。`,
    becomes: `${prompt}\n店员拿着@图片2，看向 [已移除素材]，构图像图 1。\n${cupLine('@图片2')}`,
  },
  {
    what: 'guidance that the user has rewritten isn’t added again',
    brief: `${prompt}把图像 3放到桌上，图片2站在旁边。`,
    becomes: `${prompt}把图像 2放到桌上，[已移除素材]站在旁边。`,
  },
])('after the first of two pictures is removed, $what', ({ brief, becomes }) => {
  // The cup moves from 3 to 2, and the owner's number becomes the marker. Number 1 has no entry in
  // the list and stays.
  expect(briefAfterChange(brief, [owner, cup], [cup])).toBe(becomes)
})
