/*
 * Checks that what is typed in a composer survives lost connections, discarded pages and other
 * devices without being lost, doubled or offered again after it was sent. The drafts run against a
 * small host in memory, whose state the tests change directly to play a broken connection or
 * another device. Time is simulated: a test changes something, lets seconds or a minute pass, then
 * compares the composer's text with the host's. Tests with two pages give both the same storages,
 * as a phone's browser would.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftRequestId, isDraftSent, readDraft, writeDraft } from '#common/agent/draft.ts'
import type { ContentPart } from '#common/agent/events.ts'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { createUnsent } from '../talk/unsent.ts'
import { createRemote } from '../wire/remote.ts'
import { createDrafts, type Drafts } from './drafts.ts'

// Listeners on the global object are swallowed, and timers are simulated so that a minute of
// retries takes no real time.
beforeEach(() => {
  vi.stubGlobal('addEventListener', () => {})
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

type Storages = Parameters<typeof createUnsent>[0]
/** The drafts of a page, and a host that keeps one of them while it can be reached. */
function draftsWith(first: { draft: string; reachable: boolean; busy?: Promise<void> }, open?: Storages) {
  // Tests change this object while the drafts are in use; `text` reads the draft it holds at the
  // moment of the call.
  const host = { ...first, calls: 0, requestIds: new Set<string>(), text: () => readDraft(host.draft).text }
  const unsent = createUnsent(open)
  const remote = createRemote(async (_, options) => {
    // Counted before the connection is checked, so that failed attempts are included.
    host.calls++
    // An unreachable server makes `fetch` reject with a TypeError instead of returning a response.
    if (!host.reachable) throw new TypeError('Failed to fetch')
    // A request waits for the promise it finds here. Replacing `busy` later lets new requests pass
    // but doesn't release those already waiting.
    await host.busy
    // A request without a draft is a read and gets what the host has once it is no longer busy;
    // one with a draft is a save.
    const { draft = host.draft } = JSON.parse(String(options?.body)).payload.args.request
    // A draft that was already sent under one of the known request ids is answered, and kept, as
    // empty.
    host.draft = isDraftSent(draft, host.requestIds) ? '' : draft
    return Response.json({ result: { ok: true, value: { draft: host.draft } } })
  })
  return { host, unsent, drafts: createDrafts(remote, unsent) }
}
/** What a phone's browser keeps from one page to the next. */
function phoneStorages() {
  // The same prefix gives the same storage again, so a second page opened with this `open` finds
  // what the first one left.
  const storages = new Map<string, ReturnType<typeof memoryStorage>>()
  const open = (prefix: string) => {
    const storage = storages.get(prefix) ?? memoryStorage()
    storages.set(prefix, storage)
    return storage
  }
  return { open, keys: () => [...storages.values()].flatMap(storage => storage.keys()) }
}
/**
 * The fixed id lets a test build the request id under which this very draft would have been sent.
 */
const draftOne = (text: string) => writeDraft({ text, skill: '', parts: [], id: 'one' })
const said = (text: string): ContentPart[] => [{ type: 'text', text }]
const soon = () => vi.advanceTimersByTimeAsync(5000)
const later = () => vi.advanceTimersByTimeAsync(60_000)

test('what the host keeps is there again, though it could not be reached for a while', async () => {
  const { host, drafts } = draftsWith({ draft: '端午礼盒', reachable: false })
  const draft = drafts.of('session-1')
  await later()
  host.reachable = true
  // After a minute of failures the next attempt to read must still come within five seconds.
  await soon()
  expect(draft.read()).toMatchObject({ phase: 'ready', text: '端午礼盒' })
})

test('what is typed before the host’s draft has come is put behind it, and replaces nothing', async () => {
  const { host, drafts } = draftsWith({ draft: '昨天写的一长段要求', reachable: true })
  let arrive = () => {}
  // The executor runs at once, so `arrive` already holds `resolve` when the read begins to wait.
  host.busy = new Promise(resolve => {
    arrive = resolve
  })
  const draft = drafts.of('session-1')
  drafts.change('session-1', { text: '你好' })
  await soon()
  arrive()
  await soon()
  // The composer and the host must agree: the older text first, what was typed meanwhile on the
  // next line.
  expect([draft.read().text, host.text()]).toEqual(Array(2).fill('昨天写的一长段要求\n你好'))
})

test('what was typed without a connection is tried now and then, and saved as soon as there is one', async () => {
  const { host, drafts } = draftsWith({ draft: '', reachable: true })
  drafts.of('session-1')
  await soon()
  host.reachable = false
  drafts.change('session-1', { text: '端午' })
  await soon()
  drafts.change('session-1', { text: '端午礼盒' })
  await later()
  // The count starts after a minute without a connection, when the attempts have slowed down to
  // two a minute.
  host.calls = 0
  await later()
  expect(host.calls).toBe(2)
  host.reachable = true
  drafts.connected()
  // No time passes here, only pending promises are settled, so `connected` itself must start the
  // save instead of leaving it to the next attempt.
  await vi.advanceTimersByTimeAsync(0)
  expect(host.text()).toBe('端午礼盒')
})

test('a draft that arrives late doesn’t take the place of a later one', async () => {
  const { host, drafts } = draftsWith({ draft: '', reachable: true })
  drafts.of('session-1')
  await soon()
  let arrive = () => {}
  host.busy = new Promise(resolve => {
    arrive = resolve
  })
  drafts.change('session-1', { text: '端午' })
  await soon()
  // The save of the shorter text still waits for its promise, while later requests pass at once.
  // Released last, it must not be what the host ends up with.
  host.busy = undefined
  drafts.change('session-1', { text: '端午礼盒' })
  await soon()
  arrive()
  await soon()
  expect(host.text()).toBe('端午礼盒')
})

test('before the page goes, a draft that is on its way to a busy host arrives', async () => {
  const { host, drafts } = draftsWith({ draft: '', reachable: true })
  drafts.of('session-1')
  await soon()
  host.busy = new Promise(resolve => setTimeout(resolve, 700))
  drafts.change('session-1', { text: '端午礼盒' })
  await vi.advanceTimersByTimeAsync(500)
  // After 500 of the host's 700 milliseconds the save is still under way. The host's text is read
  // as soon as `saveNow` resolves, so resolving too early would give an empty string.
  const saved = drafts.saveNow().then(host.text)
  await soon()
  expect(await saved).toBe('端午礼盒')
})

const typedThere = { id: 'one', text: '端午礼盒' }
const empty = ({ change }: Drafts) => change('session-1', { text: '' })
/**
 * Carries the request id made from draft `one`, which ties the message to that draft;
 * `answerThere` passes none.
 */
const sendThere = ({ sentElsewhere }: Drafts) =>
  sentElsewhere('session-1', said('端午礼盒'), draftRequestId('one', said('端午礼盒')))
const answerThere = ({ sentElsewhere }: Drafts) => sentElsewhere('session-1', said('端午礼盒'))
// The columns are the host's first draft, what happens on this page before or during the second
// read, and what the composer must hold after it. An empty composer or one with the beginning of
// the new text takes it over; other words, or a text emptied here, stay as they are.
test.each<[string, string, { before?: typeof empty; meanwhile?: typeof empty }, object]>([
  ['is empty', '', {}, typedThere],
  ['holds its beginning', '端午', {}, typedThere],
  ['holds something else', '中秋', {}, { text: '中秋' }],
  ['was just emptied', '端午', { before: empty }, { text: '' }],
  ['is emptied meanwhile', '端午', { meanwhile: empty }, { text: '' }],
  ['is empty, while it is sent there', '', { meanwhile: sendThere }, { text: '' }],
  ['is empty, when it has just answered a question there', '', { before: answerThere }, { text: '' }],
])('what another device has typed since is read again by a page whose composer %s', async (_, here, then, expected) => {
  const { host, drafts } = draftsWith({ draft: here, reachable: true })
  const draft = drafts.of('session-1')
  await soon()
  const uploading = { key: 'photo', name: '柜台.jpg' }
  // An attachment still being uploaded belongs to this page and must outlast whatever the read
  // does to the text.
  draft.set({ attachments: [uploading] })
  then.before?.(drafts)
  host.draft = draftOne('端午礼盒')
  // Not awaited yet, so that `meanwhile` acts between the request and its answer.
  const reading = drafts.readAgain('session-1')
  then.meanwhile?.(drafts)
  await reading
  expect(draft.read()).toMatchObject({ ...expected, attachments: [uploading] })
})

test('a message stays with the host as a draft until it has arrived', async () => {
  const { host, drafts, unsent } = draftsWith({ draft: '', reachable: true })
  drafts.of('session-1')
  await soon()
  const failed = { key: 'photo', name: '柜台.jpg', failure: '没有传上，请重新添加' }
  drafts.change('session-1', { text: '端午礼盒', attachments: [failed] })
  // Clearing takes the text away but leaves the attachment that failed, which wasn't part of the
  // message.
  drafts.clear('session-1')
  unsent.add('session-1', { requestId: 'one', content: [{ type: 'text', text: '端午礼盒' }], afterSeq: 0 })
  await soon()
  // The composer is already empty, yet the host holds the words of the unsent message, so they
  // aren't lost if the page goes.
  expect([host.text(), drafts.of('session-1').read()]).toMatchObject(['端午礼盒', { text: '', attachments: [failed] }])
  unsent.remove('session-1', 'one')
  await soon()
  expect(host.draft).toBe('')
})

test('an answer stays with the host as a draft until it has arrived, and is back in the field if it fails', async () => {
  const { host, drafts } = draftsWith({ draft: '', reachable: true })
  const draft = drafts.of('session-1')
  await soon()
  drafts.change('session-1', { text: '卖储值卡' })
  let fail = () => {}
  // The promise stays open until `fail` is called, which gives the user time to type something new
  // while the answer is on its way.
  const sending = drafts.handOver(
    'session-1',
    () =>
      new Promise((_, reject) => {
        fail = () => reject(new Error('连不上'))
      }),
  )
  await soon()
  expect([host.text(), draft.read().text]).toEqual(['卖储值卡', ''])
  drafts.change('session-1', { text: '满五百送五十' })
  fail()
  await expect(sending).rejects.toThrow('连不上')
  // The failed answer returns in front of what was typed since, in the order of writing.
  expect(draft.read().text).toBe('卖储值卡\n满五百送五十')
})

// The second column is the host's draft when the next page opens, the third what must be left in
// the end. The host's text is replaced if it is the one the first page started from, a beginning
// of the kept text, or empty. Other words, such as 端午打折, are kept with the phone's text behind
// them.
test.each([
  ['what it had before', '中秋礼盒', '端午礼盒'],
  ['its beginning, saved without an answer', '端午礼', '端午礼盒'],
  ['nothing, as another device has sent it', '', '端午礼盒'],
  ['what another device has made of it', '端午打折', '端午打折\n端午礼盒'],
])('what a phone’s discarded page held without a connection is there again; the host has %s', async (_, text, all) => {
  const { open, keys } = phoneStorages()
  const first = draftsWith({ draft: draftOne('中秋礼盒'), reachable: true }, open)
  first.drafts.of('session-1')
  await soon()
  first.host.reachable = false
  first.drafts.change('session-1', { text: '端午礼盒' })
  await soon()
  // A discarded page does nothing more.
  vi.clearAllTimers()

  const next = draftsWith({ draft: draftOne(text), reachable: false }, open)
  next.drafts.of('session-1')
  await soon()
  // The host can't be reached yet, so this text can only come from the phone's storages.
  expect(next.drafts.of('session-1').read().text).toBe('端午礼盒')
  next.host.reachable = true
  await soon()
  expect([next.drafts.of('session-1').read(), next.host.text()]).toMatchObject([{ id: 'one', text: all }, all])
  // Once the host has the text, the phone's copy must be gone, or a later page would offer it
  // again.
  expect(keys()).toEqual([])
})

// The host's draft has the id `one` and the text 再做一条. It counts as sent if the log has a message
// from the same draft that holds it whole, even with more words after it; a shorter message or
// another draft's id leaves it in place.
test.each([
  ['shows it as sent', 'one', '再做一条', ''],
  ['shows that it was typed further and sent', 'one', '再做一条，改成红色', ''],
  ['shows only a part of it as sent', 'one', '再做', '再做一条'],
  ['shows the same words from an earlier draft', 'earlier', '再做一条', '再做一条'],
])('a draft is offered unless the log %s', async (_, id, sent, left) => {
  const { host, drafts } = draftsWith({ draft: draftOne('再做一条'), reachable: false })
  // The log is there before the host's draft, which can't be read until the connection returns, so
  // it must be remembered until then.
  void drafts.logLoaded('session-1', () => [{ key: draftRequestId(id, said(sent)), content: said(sent) }])
  await soon()
  host.reachable = true
  await later()
  expect([drafts.of('session-1').read().text, host.text()]).toEqual([left, left])
})

test('what a phone’s page has left and the computer has sent isn’t put behind the text that was begun there since', async () => {
  const { open } = phoneStorages()
  const first = draftsWith({ draft: '', reachable: true }, open)
  first.drafts.of('session-1')
  await soon()
  first.host.reachable = false
  first.drafts.change('session-1', { text: '再做一条' })
  // The host had no draft, so the id was made by the page and has to be read from it for the log
  // below.
  const { id } = first.drafts.of('session-1').read()
  await soon()
  vi.clearAllTimers()

  const next = draftsWith(
    { draft: writeDraft({ text: '另外一件', skill: '', parts: [], id: 'two' }), reachable: true },
    open,
  )
  void next.drafts.logLoaded('session-1', () => [
    { key: draftRequestId(id, said('再做一条')), content: said('再做一条') },
  ])
  await soon()
  // The log proves the phone's text sent, so it is dropped, and the unrelated draft `two` stays
  // without anything put behind it.
  expect([next.drafts.of('session-1').read().text, next.host.text()]).toEqual(['另外一件', '另外一件'])
})

test('what a phone’s page has left isn’t offered if it was sent longer ago than the loaded log reaches', async () => {
  const { open, keys } = phoneStorages()
  const first = draftsWith({ draft: draftOne('再做'), reachable: true }, open)
  first.drafts.of('session-1')
  await soon()
  first.host.reachable = false
  first.drafts.change('session-1', { text: '再做一条' })
  await soon()
  vi.clearAllTimers()

  const next = draftsWith({ draft: '', reachable: true }, open)
  // No log is given here: that the text was sent is known only to the host, through the request
  // ids it remembers.
  next.host.requestIds.add(draftRequestId('one', said('再做一条')))
  next.drafts.of('session-1')
  await soon()
  // The phone's storages must be emptied as well, so that the text doesn't return with the next
  // page.
  expect([next.drafts.of('session-1').read().text, keys()]).toEqual(['', []])
})

test.each(['继续', '继续，写三条'])(
  'another device’s message (%s) clears the composer that holds its draft, not one with the same words, and what was typed there since takes its place',
  async sent => {
    const { host, drafts } = draftsWith({ draft: draftOne('继续'), reachable: true })
    const draft = drafts.of('session-1')
    await soon()
    const arrives = (id: string) => drafts.sentElsewhere('session-1', said(sent), draftRequestId(id, said(sent)))
    arrives('another')
    // The words are the same, but the request id belongs to another draft, so the composer keeps
    // its text.
    expect(draft.read().text).toBe('继续')
    host.draft = writeDraft({ text: '另外一件', skill: '', parts: [], id: 'two' })
    arrives('one')
    // Cleared at once, before any time passes; the draft begun on the other device follows after
    // the next read.
    expect(draft.read().text).toBe('')
    await soon()
    expect([draft.read().text, host.text()]).toEqual(['另外一件', '另外一件'])
  },
)
