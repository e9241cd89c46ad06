/*
 * Tests the transfer to the phone against a fake port, and the parsing and naming of files against
 * tables. The fake port records each message and replies as the test decides, so a test can check
 * the order of messages as well as the outcome. Timers are faked, so timeouts pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PhoneExport } from '../../chat/files/phone-export.ts'
import { fileFromAddress, filenameOf, mimeOf } from './files.ts'
import { CHUNK_BYTES, exportBytes, MAX_BYTES, wasCancelled } from './transfer.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Sent = { id: string; type: string; offset?: number; data?: string; size?: number }

/** A phone's app that answers each message as the test says. */
function phoneThat(answer: (message: Sent) => object | undefined) {
  const sent: Sent[] = []
  const before = () => {}
  const phone: PhoneExport = {
    onmessage: before,
    postMessage(text) {
      const message: Sent = JSON.parse(text)
      sent.push(message)
      const answered = answer(message)
      // Taken while the message is posted, so the reply reaches the handler of that moment even if
      // it is replaced before the microtask runs.
      const hear = phone.onmessage
      // The answer is spread last, so a test can override the id and speak of another file.
      if (answered) queueMicrotask(() => hear?.({ data: JSON.stringify({ id: message.id, ...answered }) }))
    },
  }
  return { phone, sent, before }
}

/**
 * Acknowledges the end of a chunk, not its start. A cancel message finds no entry and gets no
 * reply.
 */
const willing = ({ type, offset = 0, data = '' }: Sent) =>
  ({
    begin: { type: 'ready' },
    chunk: { type: 'ack', offset: offset + Buffer.from(data, 'base64').length },
    finish: { type: 'done' },
  })[type]

/**
 * The pattern repeats every 251 bytes, which doesn't divide a chunk: the second one starts with
 * 138, so swapped chunks would be noticed.
 */
const fileOf = (size: number) => ({
  bytes: Uint8Array.from({ length: size }, (_, at) => at % 251),
  filename: '端午.xlsx',
  mime: 'text/csv',
})

test('a file arrives byte by byte, one at a time, and the phone has its own ear back', async () => {
  const { phone, sent, before } = phoneThat(willing)
  const file = fileOf(2 * CHUNK_BYTES + 5)
  const seen: number[] = []
  const saving = exportBytes(phone, file, saved => seen.push(Math.round(saved * 100)))
  await expect(exportBytes(phone, fileOf(1))).rejects.toThrow('文件过大或已有保存任务')
  await saving
  const arrived = Buffer.concat(sent.map(({ data = '' }) => Buffer.from(data, 'base64')))
  expect(arrived.equals(file.bytes)).toBe(true)
  // Of 65541 bytes, 32768 are 50% and 65536 already round to 100%, hence 100 twice.
  expect([sent.map(({ type }) => type), seen]).toEqual([
    ['begin', 'chunk', 'chunk', 'chunk', 'finish'],
    [50, 100, 100],
  ])
  expect(phone.onmessage).toBe(before)
  await exportBytes(phone, fileOf(0))
  expect(sent.slice(5).map(({ type, size }) => [type, size])).toEqual([
    ['begin', 0],
    ['finish', undefined],
  ])
  // Refused before anything is posted, so the count stays at the seven messages of the two earlier
  // files.
  await expect(exportBytes(phone, { ...file, bytes: new Uint8Array(MAX_BYTES + 1) })).rejects.toThrow('文件过大')
  expect(sent).toHaveLength(7)
})

test.each<[string, object, string, boolean]>([
  ['is cancelled', { type: 'cancelled' }, '已取消保存', true],
  ['is called off in words', { type: 'error', message: '用户取消了' }, '已取消保存', true],
  ['fails', { type: 'error', message: '空间不足' }, '文件未能保存', false],
  ['acknowledges another place', { type: 'ack', offset: 1 }, '保存等待超时', false],
  ['speaks of another file', { type: 'ack', id: 'other' }, '保存等待超时', false],
])('a phone that %s hears of the end', async (_, answer, sentence, cancelled) => {
  // Only chunks get the answer under test, so each failure comes after the phone has accepted the
  // file.
  const { phone, sent } = phoneThat(message => (message.type === 'chunk' ? answer : willing(message)))
  const outcome = exportBytes(phone, fileOf(3)).catch((error: unknown) => error)
  // As long as the timeout of a step. Answers with a wrong offset or id are ignored, so those rows
  // end only here.
  await vi.advanceTimersByTimeAsync(30_000)
  const failure = await outcome
  expect([String(failure), wasCancelled(failure)]).toEqual([`Error: ${sentence}`, cancelled])
  expect(sent.at(-1)?.type).toBe('cancel')
  // A new transfer must work, which shows that the failed one released the lock.
  await exportBytes(phoneThat(willing).phone, fileOf(1))
})

test.each([
  ['session-1/%E7%AB%AF%E5%8D%88/a%20b.csv?x#y', { sessionId: 'session-1', path: '端午/a b.csv' }],
  ['session-1/%2Fhome/a.csv', { sessionId: 'session-1', path: '/home/a.csv' }],
  ['session.1/a', null],
  ['session-1/', null],
  ['session-1/%E7', null],
  ['session-1/a%00', null],
])('the address %s names its file', (rest, file) =>
  expect(fileFromAddress(`vav-resource://file/session/${rest}`)).toEqual(file),
)

// Long names are cut to 160 UTF-16 units: 156 and ".pdf", or one letter and 79 emoji of two units
// each, as an 80th would make 161.
test.each([
  ['报表/端午:礼盒\t.xlsx', '端午_礼盒_.xlsx'],
  ['报表/', '帮手成果.bin'],
  ['报表/\u202efdp.exe', 'fdp.exe'],
  [`${'端'.repeat(200)}.pdf`, `${'端'.repeat(156)}.pdf`],
  [`a${'😀'.repeat(100)}`, `a${'😀'.repeat(79)}`],
  [`.${'a'.repeat(200)}`, `.${'a'.repeat(159)}`],
])('the phone calls %s by a name that it can store', (path, name) => expect(filenameOf(path)).toBe(name))

test('types follow the ending', () => {
  expect(['a.PDF', 'a.md', 'pdf', 'a.constructor'].map(mimeOf)).toEqual([
    'application/pdf',
    'text/plain',
    'application/octet-stream',
    'application/octet-stream',
  ])
})
