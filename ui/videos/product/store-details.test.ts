/*
 * Checks how a store's details are found in the user's own notes, and which of them may go into
 * the form. The first test runs whole documents through the extraction; the second passes a
 * finished profile to the filter.
 */
import { expect, test } from 'vitest'
import type { MyContextDocument } from '#common/bridge/records.ts'
import { commerceBriefDefaults } from '#ui/creation/model/form/form.ts'
import { businessProfileFromContext, detailsToFill } from './store-details.ts'

/**
 * Builds a document from short tuples. Every id but `custom` counts as preset, which matters
 * because titles of preset categories aren't searched for business words.
 */
const context = (...categories: [id: string, title: string, values: Record<string, string>][]): MyContextDocument => ({
  updated_at: 0,
  writable: true,
  categories: categories.map(([id, title, values]) => ({ id, title, values, preset: id !== 'custom' })),
})

// In the free text the address keeps "，近地铁", as no colon follows it, but loses "，电话：123", which
// looks like the next label.
test.each([
  [
    'categories of its own',
    context(['custom', '门店名称', { content: ' 小满 ' }], ['custom', '地址', { content: '和睦路 8 号，二楼' }]),
    { businessName: '小满', address: '和睦路 8 号，二楼', description: '小满' },
  ],
  [
    'free text',
    context(['ip', 'IP', { name: '阿满', background: '店名：小满面包房，门店地址: 和睦路 8 号，近地铁，电话：123' }]),
    {
      businessName: '小满面包房',
      address: '和睦路 8 号，近地铁',
      description: '店名：小满面包房，门店地址: 和睦路 8 号，近地铁，电话：123',
    },
  ],
  [
    'an empty label before another one',
    context(['other-memory', '其它', { memory: '店名：\n地址：和睦路' }], ['audience', '客群', { audience: '街坊' }]),
    { businessName: '', address: '和睦路', description: '店名：\n地址：和睦路' },
  ],
  [
    'products before everything else',
    context(['industry', '行业', { industry: '烘焙' }], ['products', '产品', { a: '可颂', b: ' ' }]),
    { businessName: '', address: '', description: '可颂' },
  ],
])('finds a store in %s', (_, document, profile) => {
  expect(businessProfileFromContext(document)).toEqual(profile)
})

test('fills in only what the user has never typed into', () => {
  const profile = { businessName: '小满', address: '和睦路', description: '可颂' }
  const brief = { ...commerceBriefDefaults(), businessName: '', address: ' ', description: '自己写的' }
  // The name is empty but was touched, so it stays out; the blank address counts as empty and is
  // filled; the description has the user's own text and is kept.
  expect(detailsToFill(profile, brief, ['businessName'])).toEqual({ address: '和睦路' })
})
