/*
 * Checks `updateView` against tables of states: when it shows nothing, which heading and body it
 * gives, and how it bounds the download percentage. Each row starts from the `state` helper and
 * names only what matters to its case.
 */
import { expect, it } from 'vitest'
import type { UpdateState } from '#common/bridge/index.ts'
import { updateView } from './update-view.ts'

/**
 * Idle and without `manual`, so a row counts as an automatic check unless it says otherwise.
 */
const state = (more: Partial<UpdateState>): UpdateState => ({ status: 'idle', currentVersion: '2.3.0', ...more })

// The last column is what the user dismissed before: a version for an offer, a status for a
// report.
it.each([
  ['nothing yet', null, ''],
  ['a running check', state({ status: 'checking', manual: true }), ''],
  ['an automatic check without news', state({ status: 'current' }), ''],
  ['an automatic check that failed', state({ status: 'error', error: '网络不可用', errorPhase: 'check' }), ''],
  ['an automatic check without a build', state({ status: 'unavailable' }), ''],
  ['a version that was put off', state({ status: 'available', version: '2.4.0' }), '2.4.0'],
  ['a failure that was closed', state({ status: 'error', manual: true, error: '网络不可用' }), 'error'],
])('shows nothing for %s', (_, shown, dismissed) => {
  expect(updateView(shown, dismissed)).toBeNull()
})

// The first row offers 2.5.0 although 2.4.0 was put off; the last shows an installation although
// an error was closed.
it.each([
  [state({ status: 'available', version: '2.5.0' }), '2.4.0', 'Morvia AI 有新版本', /自动下载/],
  [state({ status: 'current', manual: true }), '', '当前已是最新版本', /^当前版本 V2\.3\.0$/],
  [state({ status: 'unavailable', manual: true }), '', '当前设备暂无可用更新', /^当前版本 V2\.3\.0，/],
  [
    state({ status: 'error', manual: true, error: '网络不可用', errorPhase: 'check' }),
    '',
    '检查更新失败',
    /^网络不可用$/,
  ],
  [
    state({ status: 'error', manual: true, error: '空间不足', errorPhase: 'install' }),
    '',
    '更新暂未完成',
    /^空间不足$/,
  ],
  [state({ status: 'installing' }), 'error', '正在安装', /自动打开客户端/],
])('shows what the user should know', (shown, dismissed, heading, body) => {
  expect(updateView(shown, dismissed)).toMatchObject({ heading, body: expect.stringMatching(body) })
})

// Too large, negative, missing and non-numeric progress.
it.each([
  [140, 100],
  [42, 42],
  [-1, 0],
  [undefined, 0],
  [Number.NaN, 0],
])('keeps a download at %s per cent within the bar', (progress, percent) => {
  expect(updateView(state({ status: 'downloading', progress }), '')).toMatchObject({ percent })
})
