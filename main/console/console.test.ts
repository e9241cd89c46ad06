/*
 * Drives the console's downloads, exports and links with a fake cloud, save dialog and disk. The
 * fakes note what they were asked in seen, so a test can tell what was suggested, written or
 * opened. Files are requested once before the dialog and once after it, and many cases turn on
 * what changed in between: the answer, or the signed-in account. The rules for links are also
 * tested directly through homepageUrl and artifact.
 */
import { createHash } from 'node:crypto'
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import type { CloudRequest } from '#common/cloud/exchange.ts'
import { partnerPage } from '#common/product.ts'
import { artifact, createCustomerConsole, homepageUrl } from './index.ts'

const id = 'a'.repeat(32)
const other = 'b'.repeat(32)

/** A console whose fake cloud gives these answers in order and repeats the last one. */
function setUp(answers: unknown[], change: { canceled?: boolean; onChoose?(): void } = {}) {
  const seen = { requests: [] as CloudRequest[], suggested: '', written: null as Uint8Array | null, opened: '' }
  const account = { generation: 1 }
  const customerConsole = createCustomerConsole({
    async request(request) {
      seen.requests.push(request)
      // Request n gets answer n. With a single answer, the reads before and after the dialog
      // agree, and a second one makes them differ.
      return answers[Math.min(seen.requests.length, answers.length) - 1]
    },
    generation: () => account.generation,
    openExternal: async url => void Object.assign(seen, { opened: url }),
    async choose({ suggestedName }) {
      seen.suggested = suggestedName
      // Runs while the dialog counts as open, which is the moment for a change of account.
      change.onChoose?.()
      return { canceled: change.canceled === true, filePath: '/chosen' }
    },
    write: async (_, bytes) => void Object.assign(seen, { written: bytes }),
  })
  return { seen, account, customerConsole }
}

const bytes = Buffer.from('合同正文')
/**
 * Size and hash are derived from the real content, so the record is consistent until a test
 * changes one part. The four characters take 12 bytes in UTF-8.
 */
const data = { media_type: 'file', bytes: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
const attachment = { id: other, name: '合同.pdf', content_base64: bytes.toString('base64'), data }
const input = { workspaceId: id, conversationId: id, assetId: other }

test('an attachment is fetched again after the dialog, and written as it is then', async () => {
  const { seen, customerConsole } = setUp([attachment])
  expect(await customerConsole.download(input)).toEqual({ canceled: false, path: '/chosen' })
  expect([seen.suggested, Buffer.from(seen.written ?? []).toString()]).toEqual(['合同.pdf', '合同正文'])
  // One read gives the name for the dialog and the other the bytes to write. Cancelling below
  // saves the second.
  expect(seen.requests).toHaveLength(2)
  const cancelled = setUp([attachment], { canceled: true })
  expect(await cancelled.customerConsole.download(input)).toEqual({ canceled: true })
  expect(cancelled.seen.requests).toHaveLength(1)
})

// The rows follow the course of a download: its input, the record's type, encoding and name, the
// size, the comparison after the dialog, and a cloud error. The added line break matters because
// many base64 decoders skip it, and 3 is wrong for a content of 12 bytes.
test.each([
  ['附件下载参数无效', { ...input, path: '/etc' }, [attachment]],
  ['附件原文件无效', input, [{ ...attachment, data: { ...data, media_type: 'video' } }]],
  ['附件原文件无效', input, [{ ...attachment, content_base64: `${attachment.content_base64}\n` }]],
  ['文件名无效', input, [{ ...attachment, name: '../x' }]],
  ['附件原文件校验未通过', input, [{ ...attachment, data: { ...data, bytes: 3 } }]],
  ['附件已改变，请重新下载', input, [attachment, { ...attachment, name: '另一份.pdf' }]],
  ['附件暂时无法读取', input, [{ cloudError: { status: 500, message: '' } }]],
])('nothing is written: %s', async (sentence, given, answers) => {
  const { seen, customerConsole } = setUp(answers)
  await expect(customerConsole.download(given)).rejects.toThrow(sentence)
  // The rejection alone would not show this, since a file could be written before the error.
  expect(seen.written).toBe(null)
})

test('another account during the dialog ends the save', async () => {
  // The file itself stays the same, so the new generation is the only possible reason for the
  // refusal.
  const setting = setUp([attachment], { onChoose: () => setting.account.generation++ })
  await expect(setting.customerConsole.download(input)).rejects.toThrow('登录账号已变化，请在当前账号重新下载')
  expect(setting.seen.written).toBe(null)
})

test('an export is named after its task', async () => {
  const task = { workspaceId: id, taskId: other, kind: 'usage' }
  // The name contains the first eight characters of the task id. The content starts with a byte
  // order mark, by which spreadsheet programs recognise UTF-8.
  const file = { filename: '用量-bbbbbbbb.csv', content: '\uFEFF日期,用量\n' }
  const { seen, customerConsole } = setUp([file])
  await customerConsole.downloadExport(task)
  expect(seen.suggested).toBe(file.filename)
  // The same name with a content that lacks the mark and the line end is refused.
  const plain = setUp([{ ...file, content: '日期' }])
  await expect(plain.customerConsole.downloadExport(task)).rejects.toThrow('导出文件无效')
})

/**
 * The current range runs from midnight on 1 January 2025 to the last second of 7 January, both in
 * UTC+8. In UTC it would start on 31 December, so the file name below also checks the time zone.
 */
const parameters = {
  current_start_time: 1_735_660_800,
  current_end_time: 1_736_265_599,
  previous_start_time: 0,
  previous_end_time: 1,
  sub_sources: [id],
}
const current = { conv_data: { total_count: { total: 3 } }, customer_data: {}, efficiency: {} }
const report = { current, trend: [{ date: '2025-01-01', conv_data: {} }], online_count: 1 }

test('a report becomes a workbook; only what it shows has to stay the same', async () => {
  // The second answer differs in online_count, which the workbook does not show, so the export
  // still succeeds.
  const { seen, customerConsole } = setUp([report, { ...report, online_count: 2 }])
  await customerConsole.downloadReport({ workspaceId: id, parameters, detail: true })
  expect(seen.suggested).toBe('数据报表_详细报告_20250101-20250107.xlsx')
  const files = unzipSync(seen.written ?? new Uint8Array())
  expect(strFromU8(files['docProps/core.xml'] ?? new Uint8Array())).toContain('<dc:creator>MorviaAI智能体</dc:creator>')
  // The s flag lets the pattern cross line breaks, and its order is that of the sheets.
  expect(strFromU8(files['xl/workbook.xml'] ?? new Uint8Array())).toMatch(/对话数据.*开口率.*留资率.*对话效率/s)

  // The total goes from 3 to 4 between the two reads. The workbook shows this figure, so the
  // export must stop.
  const moved = { ...report, current: { ...current, conv_data: { total_count: { total: 4 } } } }
  // The other rows cover a date in the wrong form, a source named twice and a parameter that is
  // not known.
  for (const [sentence, answers, change] of [
    ['报表内容或范围已变化，请重新导出', [report, moved], {}],
    ['报表内容无效', [{ ...report, trend: [{ date: '1月1日', conv_data: {} }] }], {}],
    ['报表下载条件无效', [report], { sub_sources: [id, id] }],
    ['报表下载参数无效', [report], { more: 1 }],
  ] as const) {
    const failing = setUp([...answers])
    const request = { workspaceId: id, parameters: { ...parameters, ...change }, detail: true }
    await expect(failing.customerConsole.downloadReport(request)).rejects.toThrow(sentence)
  }
})

/**
 * The link lies deep in the customer's record, at the path that homepageUrl reads.
 */
const customer = (home_link: string) => ({ id, data: { visit_source_extra: { redbook_info: { home_link } } } })
const profile = 'https://www.xiaohongshu.com/user/profile/abcdef12'

test('only a customer’s profile on the platform is opened', async () => {
  const { seen, customerConsole } = setUp([customer(`${profile}/?xsec_token=a&xsec_source=b`)])
  await customerConsole.openHomepage({ workspaceId: id, customerId: id })
  expect(seen.opened).toBe(`${profile}/?xsec_token=a&xsec_source=b`)
  // Each link breaks a rule for the address: a fragment, an unknown parameter, a value of 301
  // characters where 300 are allowed, plain http, a foreign host, a port, and a profile id of five
  // characters where eight are needed.
  const refused = [
    `${profile}#top`,
    `${profile}?page=1`,
    `${profile}?xsec_token=${'a'.repeat(301)}`,
    profile.replace('https', 'http'),
    profile.replace('www.', 'www.evil.'),
    profile.replace('.com', '.com:8443'),
    'https://xiaohongshu.com/user/profile/short',
  ]
  for (const link of refused) expect(() => homepageUrl(customer(link), id)).toThrow('顾客主页地址无效')
  // A good link in the record of another customer is refused as well.
  expect(() => homepageUrl(customer(profile), other)).toThrow('顾客主页暂时不可用')
})

test('only an open authorisation leads to its platform', () => {
  const open = {
    status: 'pending',
    mode: 'oauth',
    platform: 'douyin',
    authorization_url: 'https://open.douyin.com:443/oauth',
    // In the past for a clock that is ahead.
    expires_at: 100,
  }
  // 443 is the default port of https, so URL drops it and the result has none. The expiry time in
  // the record plays no part.
  expect(artifact(open, {})).toBe('https://open.douyin.com/oauth')
  for (const status of ['succeeded', 'expired'])
    expect(() => artifact({ ...open, status }, {})).toThrow('授权页面已失效，请查询授权结果')
  // The first two keep a Douyin address but name a platform it does not belong to. 'constructor'
  // would find something on any object if the look-up included inherited names.
  for (const change of [
    { platform: 'wecom' },
    { platform: 'constructor' },
    { authorization_url: 'https://open.douyin.com:8443/' },
  ]) {
    expect(() => artifact({ ...open, ...change }, {})).toThrow('授权页面地址无效')
  }
  const row = { id: 'bilibili', entry_url: partnerPage }
  expect(artifact({ contracts: [row] }, { platform: 'bilibili' })).toBe(partnerPage)
  // Two rows for one platform are ambiguous, so neither is used.
  expect(() => artifact({ contracts: [row, row] }, { platform: 'bilibili' })).toThrow('平台接入页面暂不可用')
})
