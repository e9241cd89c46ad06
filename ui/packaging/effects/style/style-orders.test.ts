/*
 * Checks when pressing the button again resumes an order and when it starts a new one, by counting
 * the different keys that reach a fake cloud. Each case lets the first press go wrong in one way
 * and expects the second to return the style. Further tests cover a change of account and the
 * limits of the form's texts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { Failure } from '#common/failure.ts'
import { createStyleOrders, styleFailureMessage, styleTextTrouble } from './style-orders.ts'

// Waiting for a job polls every few seconds; fake timers let minutes of it pass at once.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const job = (more: Partial<GenerationJob>): GenerationJob => ({
  id: 'job',
  kind: 'custom_style',
  status: 'running',
  snapshot: {},
  ...more,
})
const refused = (status: number) => new Failure('不行', { status })

/**
 * The defaults describe an order that goes well: the job starts as running, is read as succeeded,
 * and its picture is the cover of the one listed style. A case overrides just the call it is
 * about.
 */
function setUp() {
  const cloud = {
    createCustomStyle: vi.fn(async (_name: string, _description: string, _key: string) => job({})),
    jobByKey: async () => ({ status: 'unknown' }) as const,
    job: vi.fn(async () => job({ status: 'succeeded', artifact_id: 'picture' })),
    customStyles: vi.fn(async () => ({ items: [{ id: 'style', display_name: '蓝', cover_asset_id: 'picture' }] })),
  }
  const make = createStyleOrders(cloud)
  const press = async (id = 'me') => {
    const snapshot = () => ({ user: { id }, generation: 1 }) as AccountSnapshot
    const made = make({ name: '蓝', description: '明快' }, snapshot, new AbortController().signal)
    // Turns both results into a string, the style's id or the message that a user would read, so a
    // table row can compare either. The handler is attached before the timers run, so a rejection
    // does not go unhandled.
    const said = made.then(style => style.id, styleFailureMessage)
    await vi.runAllTimersAsync()
    return said
  }
  // Counts different keys, not calls: an order sent twice with one key counts once.
  return { cloud, press, keys: () => new Set(cloud.createCustomStyle.mock.calls.map(call => call[2])).size }
}

type Cloud = ReturnType<typeof setUp>['cloud']
const ends = (more: Partial<GenerationJob>) => (cloud: Cloud) => cloud.job.mockResolvedValueOnce(job(more))

/**
 * The job ends after 10.5 minutes, just past the ten after which the first press gives up. The
 * second press polls the same job until the picture is there.
 */
function takesLong(cloud: Cloud) {
  const end = Date.now() + 10.5 * 60_000
  const picture = { status: 'succeeded', artifact_id: 'picture' } as const
  cloud.job.mockImplementation(async () => job(Date.now() < end ? {} : picture))
}

// The last column is the number of keys after two presses: 1 when the order stayed open, 2 when it
// was closed and the same texts were ordered afresh.
test.each<[string, (cloud: Cloud) => unknown, string, number]>([
  ['ten minutes without an end', takesLong, '风格还在生成，完成后会出现在风格列表；也可再次点击“生成风格”查看', 1],
  ['an unclear answer', cloud => cloud.createCustomStyle.mockRejectedValueOnce(refused(502)), '不行', 1],
  ['a job that could not be read', cloud => cloud.job.mockRejectedValueOnce(refused(0)), '不行', 1],
  [
    'a style that is not listed yet',
    cloud => cloud.customStyles.mockResolvedValueOnce({ items: [] }),
    '风格已生成，但目录尚未刷新，请重新打开风格选择页',
    1,
  ],
  [
    'a refusal',
    cloud => cloud.createCustomStyle.mockRejectedValueOnce(refused(404)),
    '风格生成服务尚未发布，请稍后重试',
    2,
  ],
  ['a failed job', ends({ status: 'failed', error: 'BUSY' }), '风格生成失败：BUSY', 2],
  ['a cancelled job', ends({ status: 'cancelled' }), '风格生成失败，请重试', 2],
  ['a finished style', () => {}, 'style', 2],
])('pressing again after %s', async (_, trouble, first, orders) => {
  const { cloud, press, keys } = setUp()
  trouble(cloud)
  // The elements are awaited in order, so the second press begins after the first has ended.
  expect([await press(), await press()]).toEqual([first, 'style'])
  expect(keys()).toBe(orders)
})

test('another account does not take over an open order', async () => {
  const { cloud, press, keys } = setUp()
  cloud.job.mockRejectedValueOnce(refused(0))
  await press()
  await press('other')
  expect(keys()).toBe(2)
})

// Lengths count after trimming: 30 characters between two spaces pass, 31 do not, and a wide space
// counts as empty.
test.each([
  ['name', ` ${'字'.repeat(30)} `, undefined],
  ['name', '字'.repeat(31), '风格名称不能超过 30 个字符'],
  ['description', '　 ', '请填写风格包装描述'],
] as const)('the %s "%s"', (field, value, trouble) => {
  expect(styleTextTrouble(field, value)).toBe(trouble)
})
