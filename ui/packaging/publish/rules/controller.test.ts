/*
 * Drives the publish dialog's controller from outside: a test calls its operations, then compares
 * the snapshot, the requests that reached a fake cloud and the keys they carried. `setUp` builds
 * that cloud, one registry and a first dialog. Dialogs opened later share the registry, which is
 * how a test sees what outlives a dialog, a film or a session. Answers are queued in `next` before
 * the operation that uses them, in the order of the requests. Time is faked, so polls and retries
 * run only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { socialPlatforms } from '#common/cloud/answers/social.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'
import { createSocialPublishingClient } from '../social-client.ts'
import { createPublishController } from './controller.ts'
import { createPublishRegistry } from './state.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const video = 'a'.repeat(32)
/**
 * The refs come from the position: ref0 and ref1 are both douyin, ref2 is tencent, ref3 kuaishou
 * and ref4 xiaohongshu. Five accounts are one more than can be selected at once.
 */
const accounts = ['douyin', 'douyin', 'tencent', 'kuaishou', 'xiaohongshu'].map((platform, place) => ({
  account_ref: `ref${place}`,
  platform,
  display_name: '小满',
  status: 'ready',
}))
/**
 * Also the default answer to every recorded request that is not about metadata, a publish
 * included.
 */
const code = { id: 'code', status: 'running' }
/**
 * The default title has 7 characters, just enough for the platform that wants 7–15. A shorter one
 * makes the whole answer unfit.
 */
const written = (title = '面包刚刚出炉了') => ({
  kind: 'social_metadata',
  items: socialPlatforms.map(platform => ({ platform, title, summary: 'AI 摘要', keywords: ['面包', '早餐'] })),
})
const failure = (status: number, code?: string) => new CloudCallError({ status, code, message: `失败 ${status}` })
/**
 * Advances by no time at all, but lets waiting promises and timers that are already due run.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

/** An open dialog with a fake cloud. Answers in `next` replace the default ones. */
async function setUp() {
  // Taken from the front, one for each recorded request. An `Error` is thrown, a promise is
  // awaited first, and anything else is returned as it is.
  const next: unknown[] = []
  const sent: { line: string; body: unknown; key?: string }[] = []
  // Read anew at each request, so a test can change the accounts or make the lists fail while a
  // dialog is open.
  const lists = { accounts, areAway: false }
  async function request(method: string, path: string, body?: unknown, key?: string) {
    const line = `${method} ${path.replace('/v1/social', '')}`
    // The list requests are answered before anything is recorded. They neither use up an answer
    // from `next` nor appear in `log`, however often the lists are reloaded.
    if (line === 'GET /accounts' && lists.areAway) throw failure(502)
    if (line === 'GET /accounts') return { items: lists.accounts }
    if (line === 'GET /publishes') return { items: [] }
    // Recorded before the answer is awaited, so requests that fail or are still under way count
    // too.
    sent.push({ line, body, key })
    const answer = await (next.shift() ?? (line.includes('metadata') ? written() : code))
    if (answer instanceof Error) throw answer
    return answer
  }
  const registry = createPublishRegistry()
  registry.enter('user:1')
  // Counted across all dialogs of one test: `key2` means that a second key was drawn, whichever
  // dialog drew it.
  let keys = 0
  async function openDialog(assetId = video) {
    const client = createSocialPublishingClient(request as CloudCall, 'desktop')
    const dialog = createPublishController(client, () => `key${++keys}`, undefined, registry)
    dialog.setAsset(assetId, '新品上市 #面包', '口播')
    dialog.setVisible(true)
    await settle()
    return dialog
  }
  // Empties `sent`, so a second call returns only what came after the first. A test that looks
  // into `sent` by index has to do so before it calls this.
  const log = () => sent.splice(0).map(({ line, key }) => (key ? `${line} ${key}` : line))
  return { dialog: await openDialog(), openDialog, next, sent, log, lists, registry }
}

type Dialog = Awaited<ReturnType<typeof setUp>>['dialog']

/**
 * Goes the whole way from the form to the request. The summary is needed because `review` refuses
 * an empty one, and it goes to the platform whose content is being edited. Refs are toggled, not
 * set: naming one that is already ticked removes it.
 */
async function publish(dialog: Dialog, ...toggled: string[]) {
  dialog.metadataDraft({ summary: '摘要' })
  for (const ref of toggled) dialog.toggle(ref)
  dialog.review()
  await dialog.publish()
}

test('an unclear publish outlives its dialog and its video, and is only ever sent as it was', async () => {
  const { dialog, openDialog, next, sent } = await setUp()
  next.push(failure(503))
  await publish(dialog, 'ref0')
  expect(dialog.snapshot()).toMatchObject({ error: '失败 503', confirmation: { title: '新品上市' } })
  dialog.dispose()

  const later = await openDialog('b'.repeat(32))
  expect(later.snapshot()).toMatchObject({ assetChanged: true, selected: ['ref0'], description: '摘要' })
  // The new tick on ref2 must not reach the request: the second one equals the first in body and
  // key, and still names the first video.
  await publish(later, 'ref2')
  expect(sent).toHaveLength(2)
  expect(sent[1]).toEqual(sent[0])
  expect(sent[0]?.body).toMatchObject({ asset_id: video, account_refs: ['ref0'], origin: 'desktop' })
  expect(later.snapshot()).toMatchObject({ pending: null, confirmation: null, assetChanged: false, description: '' })
})

test('a refusal ends a publish, and the same one keeps its key with the accounts in any order', async () => {
  const { dialog, next, log } = await setUp()
  next.push(failure(401))
  await publish(dialog, 'ref0', 'ref1')
  expect(dialog.snapshot()).toMatchObject({ pending: null, confirmation: null, error: '失败 401' })
  // The refusal has left both ticks in place. Toggling ref0 off and on again only moves it behind
  // ref1, so the accounts are the same in another order and key1 is used again. That publish
  // succeeds and clears the ticks, so the next one goes to ref0 alone and needs key2.
  await publish(dialog, 'ref0', 'ref0')
  await publish(dialog, 'ref0')
  expect(log()).toEqual(['POST /publishes key1', 'POST /publishes key1', 'POST /publishes key2'])
})

test('an unclear publish that is turned away at its repetition stays as it was, and goes out once', async () => {
  const { dialog, next, log } = await setUp()
  // 429, 402 and 401 would end a first attempt, but as answers to a repetition they say nothing
  // about the attempt that got the 503. The record and key1 therefore have to survive all three.
  next.push(failure(503), ...[429, 402, 401].map(status => failure(status)))
  await publish(dialog, 'ref0', 'ref1')
  for (const status of [429, 402, 401]) {
    await publish(dialog)
    expect(dialog.snapshot()).toMatchObject({ pending: { key: 'key1' }, error: `失败 ${status}` })
  }
  dialog.back()
  // The edit does not make a new request out of the recorded one: the fifth sending still carries
  // key1, and the default answer then settles it.
  dialog.metadataDraft({ title: '改了一个字' })
  await publish(dialog)
  expect(dialog.snapshot()).toMatchObject({ pending: null, selected: [] })
  expect(log()).toEqual(Array(5).fill('POST /publishes key1'))
})

test('accounts that were given a film lose their ticks, and a repeat says that nothing was sent', async () => {
  const { dialog, sent, log } = await setUp()
  const same = '同样的内容已提交给这些账号，没有再次发布。请只选择没有成功的账号；仍未发布时，再修改标题或摘要。'
  await publish(dialog, 'ref0', 'ref1')
  expect(dialog.snapshot()).toMatchObject({ selected: [], error: '' })
  await publish(dialog, 'ref0', 'ref1')
  expect(dialog.snapshot()).toMatchObject({ selected: [], error: same })
  // One account out of the two is a different request, so it gets key2 and no notice about a
  // repetition.
  await publish(dialog, 'ref1')
  expect(dialog.snapshot()).toMatchObject({ selected: [], error: '' })
  expect(sent[2]?.body).toMatchObject({ account_refs: ['ref1'] })
  expect(log()).toEqual(['POST /publishes key1', 'POST /publishes key1', 'POST /publishes key2'])
})

test('closing the window would lose what was edited and not published, and a publish with an unknown outcome', async () => {
  const { dialog, openDialog, next, registry } = await setUp()
  // Text that only the AI wrote does not count as unsaved; the first edit by the user does.
  await dialog.generateMetadata()
  expect(registry.isUnsaved()).toBe(false)
  dialog.metadataDraft({ summary: '今天六点以后' })
  expect(registry.isUnsaved()).toBe(true)
  // The user gives it up by emptying the field.
  dialog.metadataDraft({ summary: '' })
  expect(registry.isUnsaved()).toBe(false)
  next.push(failure(503))
  await publish(dialog, 'ref0')
  expect(registry.isUnsaved()).toBe(true)
  dialog.review()
  await dialog.publish()
  expect(registry.isUnsaved()).toBe(false)
  dialog.contentPlatform('kuaishou')
  dialog.metadataDraft({ title: '只在快手上的标题' })
  // Nor do they end with the screen, with a look at another film, or with the session.
  dialog.dispose()
  await openDialog('b'.repeat(32))
  registry.enter('')
  expect(registry.isUnsaved()).toBe(true)
  registry.enter('user:2')
  // The edited title belongs to kuaishou. The dialog has to show that platform before `publish`
  // writes the summary, and ref3 is the kuaishou account, so this publish uses up the edit.
  const again = await openDialog()
  again.contentPlatform('kuaishou')
  await publish(again, 'ref3')
  expect(registry.isUnsaved()).toBe(false)
})

test('a publish that was sent is not reported as failed when only the lists fail to load', async () => {
  const { dialog, lists } = await setUp()
  // Only the list requests fail from here on; the publish itself still gets its default answer.
  // `errorAbout` tells the two apart, so that the user does not send the film again.
  lists.areAway = true
  await publish(dialog, 'ref0')
  expect(dialog.snapshot()).toMatchObject({ pending: null, listed: false, error: '失败 502', errorAbout: 'published' })
  // A reload asked for by the user is no longer tied to the publish, so the same failure is now
  // reported as one of the lists.
  await dialog.reload()
  expect(dialog.snapshot()).toMatchObject({ error: '失败 502', errorAbout: 'lists' })
})

test('an account that was added is listed, though the first readings of the list fail', async () => {
  const { dialog, next, lists } = await setUp()
  lists.accounts = []
  await dialog.reload()
  dialog.draft({ label: '小满' })
  await dialog.add()
  next.push({ ...code, status: 'succeeded' })
  // The account exists from now on, but the lists cannot be read yet.
  Object.assign(lists, { accounts, areAway: true })
  // The poll after 1500 ms learns of the success, and the reading that follows it fails. The next
  // one comes 3000 ms later, at 4500 ms, and fails too. Its error must still be about the binding,
  // because a retry keeps the subject of the first reading.
  await vi.advanceTimersByTimeAsync(1500 + 3000)
  const unread = { authorization: null, accounts: [], listed: false, error: '失败 502', errorAbout: 'bound' }
  expect(dialog.snapshot()).toMatchObject(unread)
  lists.areAway = false
  await vi.advanceTimersByTimeAsync(3000)
  expect(dialog.snapshot()).toMatchObject({ accounts, listed: true, error: '' })

  lists.areAway = true
  await dialog.reload()
  dialog.setVisible(false)
  // Closing makes the waiting retry obsolete: it runs, reads nothing and sets no further timer. If
  // retries went on behind a closed dialog, the lists would keep failing and this call would never
  // run out of timers.
  await vi.runAllTimersAsync()
  expect(dialog.snapshot().listed).toBe(false)
})

test('an error disappears once its cause is gone', async () => {
  const { dialog, next } = await setUp()
  dialog.toggle('ref0')
  dialog.review()
  // Another title does not help, because the summary is still missing. The message has to stay
  // until that is filled in, which the AI does next.
  dialog.metadataDraft({ title: '别的标题' })
  expect(dialog.snapshot().error).toBe('抖音：摘要需为1–800字')
  await dialog.generateMetadata()
  expect(dialog.snapshot().error).toBe('')

  await dialog.reauthorize('ref0')
  // The poll at 1500 ms gets the 500; the next one follows after the longer pause of 3000 ms, at
  // 4500 ms, and its success takes the error away.
  next.push(failure(500), { ...code, status: 'succeeded' })
  await vi.advanceTimersByTimeAsync(4500)
  expect(dialog.snapshot()).toMatchObject({ error: '', authorization: null })
})

test('only up to four usable accounts with fit content come to the confirmation', async () => {
  const { dialog, lists } = await setUp()
  // The fifth tick is refused, which leaves ref0 to ref3 selected.
  for (const { account_ref } of accounts) dialog.toggle(account_ref)
  expect(dialog.snapshot().error).toBe('一次最多选择 4 个发布账号')
  dialog.metadataDraft({ summary: '摘要' })
  dialog.review()
  expect(dialog.snapshot().error).toBe('视频号：标题需为7–15字；摘要需为1–800字')

  // `place` is 0 only for the first account, so ref0 stays ready while ref1 and ref2 become
  // disabled, and ref3 is gone from the list. The reload drops all three from the selection
  // without being asked.
  lists.accounts = accounts.slice(0, 3).map((account, place) => (place ? { ...account, status: 'disabled' } : account))
  await dialog.reload()
  dialog.review()
  expect(dialog.snapshot().confirmation?.account_refs).toEqual(['ref0'])
})

test('an unclear AI request is looked up, and sent again only if it never arrived', async () => {
  const { dialog, next, log } = await setUp()
  const refusals = [401, 402, 403, 429].map(status => failure(status))
  // The first answer belongs to the POST, the others to the look-ups. Four refusals, one `pending`
  // and one 404 make the six GET requests expected below. A refused look-up tells nothing about
  // the request itself; only the 404 shows that it never arrived, and then it is sent again under
  // the same key1.
  next.push(failure(409, 'TEXT_REQUEST_PENDING'), ...refusals, { status: 'pending' }, failure(404))
  for (const _ of ['ordered', ...refusals]) {
    await dialog.generateMetadata()
    expect(dialog.snapshot().metadataStatus).toBe('unknown')
  }
  await dialog.generateMetadata()
  expect(dialog.snapshot().metadataError).toContain('AI 请求已受理')
  await dialog.generateMetadata()
  expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'ready', description: 'AI 摘要' })
  const lookUps = Array(6).fill('GET /v1/text/requests/key1')
  expect(log()).toEqual(['POST /metadata key1', ...lookUps, 'POST /metadata key1'])

  // Here the look-up finds that the request has failed. That is a definite end, so the press after
  // it draws key3 and does not repeat key2.
  next.push(failure(503), failure(409, 'TEXT_REQUEST_FAILED'))
  for (const status of ['unknown', 'failed', 'ready']) {
    await dialog.generateMetadata()
    expect(dialog.snapshot().metadataStatus).toBe(status)
  }
  expect(log()).toEqual(['POST /metadata key2', 'GET /v1/text/requests/key2', 'POST /metadata key3'])
})

// A title of two characters, a missing platform, an answer without items, and a refusal of the
// first attempt. All four are definite, so the second press must draw a new key.
test.each([written('太短'), { ...written(), items: written().items.slice(1) }, {}, failure(402)])(
  'an AI result that is unfit or not paid fills nothing, and the next press asks anew',
  async result => {
    const { dialog, next, log } = await setUp()
    next.push(result)
    await dialog.generateMetadata()
    expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'failed', title: '新品上市' })
    await dialog.generateMetadata()
    expect(log()).toEqual(['POST /metadata key1', 'POST /metadata key2'])
  },
)

test('what the user edits outlasts the AI and another narration; what the AI wrote does not', async () => {
  const { dialog, sent } = await setUp()
  const writing = dialog.generateMetadata()
  // Edited while the request is under way: the answer may fill the keywords but not this title.
  dialog.metadataDraft({ title: '我的标题' })
  await writing
  expect(dialog.snapshot().metadataDrafts[0]).toMatchObject({ title: '我的标题', keywordText: '面包，早餐' })

  dialog.narration('口播。')
  expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'idle', description: '' })
  // The drafts belong to the narration they were written for. Going back to it brings them back
  // without another request, as the two entries in `sent` show further down.
  dialog.narration('口播')
  expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'ready', description: 'AI 摘要' })

  dialog.narration('自己的口播')
  // The same film with the same suggested narration leaves the user's own narration alone. A
  // different suggestion, as in the last `setAsset` of this test, replaces it.
  dialog.setAsset(video, '别的标题', '口播')
  expect(dialog.snapshot()).toMatchObject({ narration: '自己的口播', title: '我的标题', description: '' })
  await dialog.generateMetadata()
  // The script is sent only when the narration differs from the one that came with the film.
  expect(sent.map(({ body }) => (body as { script?: string }).script)).toEqual([undefined, '自己的口播'])
  dialog.narration('自己的口播。')
  dialog.metadataDraft({ summary: '我的摘要' })
  dialog.narration('自己的口播')
  expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'ready', title: '我的标题', description: '我的摘要' })
  dialog.setAsset(video, '', '新的口播')
  expect(dialog.snapshot().narration).toBe('新的口播')
})

test('a field that the user has emptied is filled again by the next AI drafts, unless he empties it meanwhile', async () => {
  const { dialog } = await setUp()
  await dialog.generateMetadata()
  dialog.metadataDraft({ title: '', summary: '' })
  dialog.metadataDraft({ keywords: ['我的'] })
  expect(dialog.snapshot()).toMatchObject({ title: '', description: '' })
  await dialog.generateMetadata()
  // The empty title is filled from the cover page, not with the AI's title, while the edited
  // keywords stay.
  const filled = { title: '新品上市', summary: 'AI 摘要', keywordText: '我的' }
  expect(dialog.snapshot().metadataDrafts[0]).toMatchObject(filled)

  const writing = dialog.generateMetadata()
  dialog.metadataDraft({ summary: '' })
  await writing
  expect(dialog.snapshot().description).toBe('')
})

test('a title follows the cover page until it is edited here, and the AI writes one only where that one is refused', async () => {
  const { dialog } = await setUp()
  const titles = () => dialog.snapshot().metadataDrafts.map(({ title }) => title)
  await dialog.generateMetadata()
  // The cover title has 4 characters, too few for the second platform, so only that one shows the
  // AI's title.
  expect(titles()).toEqual(['新品上市', '面包刚刚出炉了', '新品上市', '新品上市'])
  dialog.metadataDraft({ title: '我的标题' })
  dialog.toggle('ref3')
  dialog.review()
  // The hashtag line is not part of the title. The 5 characters that remain are still too few for
  // the second platform. The open confirmation has to go, since it shows the former title.
  dialog.setAsset(video, '第二只半价\n#面包', '口播')
  expect(titles()).toEqual(['我的标题', '面包刚刚出炉了', '第二只半价', '第二只半价'])
  expect(dialog.snapshot().confirmation).toBeNull()
  dialog.review()
  expect(dialog.snapshot().confirmation).toMatchObject({ title: '第二只半价', description: 'AI 摘要' })

  // Each platform has its own limit, and only the request's own title is cut.
  const title = '冰皮月饼今天上新，到店自提打电话13800001234'
  dialog.setAsset(video, title, '口播')
  expect(titles()).toEqual(['我的标题', '面包刚刚出炉了', title, '面包刚刚出炉了'])
  dialog.review()
  // The title has 27 characters. Kuaishou accepts them all, so its own entry carries the full
  // title, while the request's title is cut to the first 20, which end in `1380`. The fourth
  // platform refuses the long title and falls back to the AI's.
  const body = { title: '冰皮月饼今天上新，到店自提打电话1380', platform_metadata: [{ platform: 'kuaishou', title }] }
  expect(dialog.snapshot().confirmation).toMatchObject(body)
})

test('an AI answer that comes after the dialog was closed is fetched, not paid for again', async () => {
  const { dialog, next, log } = await setUp()
  const writing = dialog.generateMetadata()
  dialog.setVisible(false)
  await writing
  expect(dialog.snapshot()).toMatchObject({ metadataStatus: 'unknown', description: '' })
  dialog.setVisible(true)
  // The answer to the look-up by key1. It carries the finished drafts, so no second POST is
  // needed.
  next.push({ status: 'succeeded', result: written() })
  await dialog.generateMetadata()
  expect(dialog.snapshot().metadataStatus).toBe('ready')
  expect(log()).toEqual(['POST /metadata key1', 'GET /v1/text/requests/key1'])
})

test('a code is asked about more slowly after a failure, and leaves the screen when it is gone', async () => {
  const { dialog, next, log } = await setUp()
  await dialog.add()
  // Without a label nothing is sent and no key is drawn, so the request below has key1.
  expect(dialog.snapshot().error).toBe('请填写账号备注')
  dialog.draft({ label: ' 小满 ' })
  await dialog.add()
  next.push(failure(500), failure(404))
  // One millisecond before the second poll: the first ran at 1500 ms and failed, and the pause
  // after a failure is 3000 ms. The 404 that follows means that the code is gone, and no timer may
  // be left.
  await vi.advanceTimersByTimeAsync(4499)
  expect(log()).toEqual(['POST /authorizations key1', 'GET /authorizations/code'])
  expect(dialog.snapshot()).toMatchObject({ error: '失败 500', authorization: code })
  await vi.advanceTimersByTimeAsync(1)
  expect([dialog.snapshot().authorization, vi.getTimerCount()]).toEqual([null, 0])
})

test('the dialog closes only when no authorisation can be running behind it', async () => {
  const { dialog, next, log } = await setUp()
  dialog.draft({ label: '小满' })
  // Neither a lost connection nor an answer without a code settles the request. Each `close`
  // therefore repeats it under key1, because a code has to be known before it can be cancelled.
  // The third sending brings one, and only then does the dialog close.
  next.push(failure(0), {})
  await dialog.add()
  await dialog.close()
  expect(dialog.snapshot()).toMatchObject({ open: true, adding: { key: 'key1' } })
  await dialog.close()
  const add = 'POST /authorizations key1'
  expect(log()).toEqual([add, add, add, 'POST /authorizations/code/cancel'])
  expect(dialog.snapshot()).toMatchObject({ open: false, adding: null, authorization: null })
})

test.each(['closeAuthorization', 'close'] as const)(
  'a code that a failed "%s" leaves on the screen can be scanned',
  async end => {
    const { dialog, next } = await setUp()
    dialog.draft({ label: '小满' })
    await dialog.add()
    // The first answer is for the cancelling, the second for the poll that has to go on after it
    // has failed.
    next.push(failure(0), { ...code, status: 'succeeded' })
    await dialog[end]()
    expect(dialog.snapshot()).toMatchObject({ open: true, error: '失败 0', authorization: code })
    await vi.advanceTimersByTimeAsync(1500)
    expect(dialog.snapshot()).toMatchObject({ open: true, authorization: null, error: '' })
  },
)

test('an unclear new code is asked for again under its key, and not polled meanwhile', async () => {
  const { dialog, next, log } = await setUp()
  await dialog.reauthorize('ref0')
  // The 504 leaves open whether there is a new code, so polling the old one stops. For a refresh
  // the 429 counts as definite even at the repetition: the record goes and one poll is waiting
  // again.
  next.push(failure(504), failure(429))
  await dialog.refresh()
  expect(vi.getTimerCount()).toBe(0)
  await dialog.refresh()
  expect([dialog.snapshot().refreshing, vi.getTimerCount()]).toEqual([null, 1])
  expect(log().slice(1)).toEqual(Array(2).fill('POST /authorizations/code/refresh key1'))
})

test('whoever signs in again finds all that was begun, and a publish that the session has cut off has its key', async () => {
  const { dialog, openDialog, next, registry, log } = await setUp()
  dialog.metadataDraft({ title: '我的标题' })
  dialog.draft({ platform: 'kuaishou', label: '小满' })
  dialog.toggle('ref0')
  registry.enter(':2')
  // Comes after `enter`, because it rebuilds the snapshot from what the registry holds for the
  // scope it has just moved to.
  dialog.reset()
  expect(dialog.snapshot()).toMatchObject({ open: false, selected: [], label: '' })
  registry.enter('user:3')
  const later = await openDialog()
  expect(later.snapshot()).toMatchObject({ title: '我的标题', selected: ['ref0'], platform: 'kuaishou', label: '小满' })

  // An expired session is a 401 too, but unlike other refusals it says nothing about what was sent
  // before, so key1 is still there after the next sign-in.
  next.push(failure(0), failure(401, 'AUTH_SESSION_EXPIRED'))
  await publish(later)
  await later.publish()
  registry.enter('user:4')
  const last = await openDialog()
  await publish(last)
  expect(log()).toEqual(Array(3).fill('POST /publishes key1'))
})

test('nothing of one account reaches the next, not even a late answer; the first one only keeps its publishes', async () => {
  const { dialog, openDialog, next, registry, log } = await setUp()
  await publish(dialog, 'ref0')
  dialog.narration('旧账号的口播')
  // Resolves with the error as a value; the fake cloud throws it once the second has passed, by
  // which time another account is signed in.
  next.push(new Promise(resolve => setTimeout(resolve, 1000, failure(503))))
  const publishing = publish(dialog, 'ref1')
  // Lets the publish be recorded and sent before the account changes; otherwise there would be no
  // late answer to test.
  await settle()
  expect(registry.pending).not.toBeNull()
  registry.enter('other:2')
  dialog.reset()
  await vi.advanceTimersByTimeAsync(1000)
  await publishing
  expect(dialog.snapshot()).toMatchObject({ open: false, busy: false, error: '', pending: null })
  const others = await openDialog()
  expect(others.snapshot()).toMatchObject({ pending: null, selected: [], narration: '口播', description: '' })

  registry.enter('user:3')
  const own = await openDialog()
  expect(own.snapshot()).toMatchObject({ pending: { key: 'key2' }, selected: ['ref1'], narration: '口播' })
  await publish(own)
  expect(own.snapshot()).toMatchObject({ pending: null, description: '' })
  // The same account and text as in the very first publish, so key1 returns: the account's record
  // of finished publishes has survived the other account's stay.
  await publish(own, 'ref0')
  expect(log()).toEqual(['key1', 'key2', 'key2', 'key1'].map(key => `POST /publishes ${key}`))
})
