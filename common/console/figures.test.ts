/*
 * Checks the date range, the two number formats and the workbook sheets with exact expected
 * values. The sheet tests share one sparse set of figures, so they also pin down what a missing
 * figure turns into: 0, 0秒 or 0%.
 */
import { expect, test } from 'vitest'
import { buildReportRange, duration, percentage, type ReportData, reportSheets } from './figures.ts'

test('a range is whole days of UTC+8, with as many before it', () => {
  // Builds the date from local parts, which are what buildReportRange reads back, so the expected
  // seconds hold in whatever time zone the test runs.
  const day = (date: number) => new Date(2025, 0, date)
  expect(buildReportRange(day(10), day(16), [])).toEqual({
    current_start_time: 1_736_438_400,
    current_end_time: 1_737_043_199,
    previous_start_time: 1_735_833_600,
    previous_end_time: 1_736_438_399,
    sub_sources: [],
  })
})

test('numbers are written as people read them', () => {
  // 59.5 is rounded to 60 before it is split, hence a full minute instead of 60 seconds.
  expect([0, 59.5, 3600, 3725, -3, undefined].map(duration)).toEqual([
    '0秒',
    '1分0秒',
    '1时0分0秒',
    '1时2分5秒',
    '0秒',
    '0秒',
  ])
  expect([12.5, 0, undefined].map(percentage)).toEqual(['12.5%', '0%', '0%'])
})

const data: ReportData = {
  current: {
    conv_data: {
      total_count: { total: 9, manual: 4 },
      resource_count: { total: 1 },
      active_count: { total: 5 },
      opened_rate: { manual: 50 },
    },
    customer_data: { new_lead_count: 2, lead_rate: 12.5 },
    efficiency: { total: { first_resp: 59.5, rate_3m: 80 }, manual: { rate_15s: 40 } },
  },
  trend: [{ date: '2025-01-10', conv_data: { total_count: { total: 9 }, opened_rate: { total: 30, manual: 50 } } }],
}

test('the overview follows the days, the detailed report the ways of answering', () => {
  const overview = reportSheets(data, false)
  expect(overview.map(({ name }) => name)).toEqual(['对话数据', '开口率', '留资率', '顾客数据', '对话效率'])
  expect(overview.map(({ rows }) => rows[0])).toEqual([
    ['2025-01-10', 9, 0, 0, 0],
    ['2025-01-10', '30%'],
    ['2025-01-10', '0%'],
    [0, 0, 2, '0%', '12.5%'],
    ['1分0秒', '0秒', '0%', '0%', '0%', '80%'],
  ])
  const detailed = reportSheets(data, true)
  expect(detailed.map(({ name, rows }) => [name, rows.length])).toEqual([
    ['对话数据', 5],
    ['开口率', 1],
    ['留资率', 1],
    ['对话效率', 5],
  ])
  expect(detailed[0]?.rows.slice(0, 2)).toEqual([
    ['总计', 9, 0, 5, 1, '0%', '0%'],
    ['人工接待', 4, 0, 0, 0, '50%', '0%'],
  ])
  // One day's opened rate in the order of the modes: total 30, manual 50, then three modes without
  // a figure.
  expect(detailed[1]?.rows[0]).toEqual(['2025-01-10', '30%', '50%', '0%', '0%', '0%'])
})
