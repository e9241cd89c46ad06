/*
 * Checks the pure functions that decide what the sidebar shows for a path and a mode: whose steps
 * are open, which steps an entry has, which link is current and when the sidebar is a rail. Most
 * expectations compare visible labels in order, so renaming a label or moving a step fails here.
 * Nothing is rendered.
 */
import { describe, expect, it } from 'vitest'
import type { CreationMode } from '#common/creation/modes.ts'
import {
  type EntryMode,
  entryHasMode,
  isCurrentGrowthView,
  isCurrentStep,
  openStepMode,
  prefersRail,
  stepsOf,
  videoModeEntries,
} from './navigation.ts'

const entryOf = (mode: EntryMode) => {
  const entry = videoModeEntries.find(each => each.mode === mode)
  if (!entry) throw new Error(mode)
  return entry
}

describe('the open step list', () => {
  // Goes from path to mode to entries; a null mode gives an empty list.
  const openEntries = (path: string, workspaceMode: CreationMode, pendingNavMode: CreationMode | null = null) => {
    const mode = openStepMode(path, { workspaceMode, pendingNavMode })
    return videoModeEntries.filter(entry => mode && entryHasMode(entry.mode, mode)).map(({ label }) => label)
  }

  // `/voice` belongs to digital, whatever the workspace's mode; `/cover` is shared and follows the
  // workspace. The last five paths lie outside creation, so even mode digital opens nothing.
  it.each<[path: string, mode: CreationMode, open: string[]]>([
    ['/voice', 'creative', ['数字人视频']],
    ['/cover', 'creative', ['创意视频']],
    ['/creation-result', 'product_showcase', ['商品视频']],
    ['/effects', 'omni', ['爆款复刻']],
    ['/', 'digital', []],
    ['/my-videos', 'digital', []],
    ['/poster/remake/setup', 'digital', []],
    ['/ip-companion/calendar', 'digital', []],
    ['/wechat-growth/console', 'digital', []],
  ])('on %s in mode %s', (path, mode, open) => {
    expect(openEntries(path, mode)).toEqual(open)
  })

  it('stays with the old mode until a switch has reached its screen', () => {
    // `/cover` has no mode of its own, so the pending one outranks the workspace's.
    expect(openEntries('/cover', 'live', 'creative')).toEqual(['创意视频'])
    // `/live` names its mode itself, so the pending one no longer counts.
    expect(openEntries('/live', 'live', 'creative')).toEqual(['实拍剪辑'])
  })
})

it.each<[EntryMode, string[]]>([
  ['product_oral', ['素材与创作设置', 'AI导演脚本', '生成预览', '特效包装', '封面设计', '作品发布']],
  ['motion', ['复刻创作', '生成预览', '特效包装', '封面设计', '作品发布']],
  ['live', ['素材与混剪', '特效包装', '封面设计', '作品发布']],
])('lists the steps of %s', (mode, labels) => {
  expect(stepsOf(entryOf(mode)).map(({ label }) => label)).toEqual(labels)
})

it('shows publishing a heartfelt video as one step', () => {
  const current = (mode: EntryMode, path: string) =>
    stepsOf(entryOf(mode)).flatMap(step => (isCurrentStep(mode, step, path) ? [step.label] : []))
  // The heartfelt list has no `/publish` step, so its `/cover` step must answer for both paths.
  expect(current('heartfelt', '/cover')).toEqual(['发布'])
  expect(current('heartfelt', '/publish')).toEqual(['发布'])
  expect(current('creative', '/publish')).toEqual(['作品发布'])
})

it('finds one account under the accounts', () => {
  expect(isCurrentGrowthView('accounts', '/wechat-growth/account')).toBe(true)
  expect(isCurrentGrowthView('articles', '/wechat-growth/account')).toBe(false)
})

it.each([
  ['/business-helper', false, true],
  ['/wechat-growth/write', false, true],
  ['/wechat-growth/console', false, false],
  ['/', true, true],
])('on %s, narrow %s, the sidebar is a rail: %s', (path, narrow, rail) => {
  expect(prefersRail(path, narrow)).toBe(rail)
})
