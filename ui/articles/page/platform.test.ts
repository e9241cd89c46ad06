/*
 * Runs the real page and platform modules against a fake growth backend, with only the timers and
 * `window` replaced. Each test gets a mounted page from `open`, triggers a binding or a sync, and
 * then reads the page's store or the toasts. Leaving in the middle of an operation is done by
 * calling an async method without awaiting it and unmounting at once. Polls that span minutes are
 * run by advancing the fake clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { coverMissing } from '#common/articles/records.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { createFakeGrowth } from './fake-growth.ts'
import { createGrowthPage } from './page.ts'
import { createPlatform } from './platform.ts'

beforeEach(() => void vi.useFakeTimers())
// The toasts are in a store shared by all tests here, so one that stayed would appear in the next
// test's list.
afterEach(() => {
  dismissAllToasts()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Opens an article in the write view. `answers` are those of the platform, by operation. */
async function open(answers: Record<string, () => unknown> = {}) {
  const fake = createFakeGrowth()
  const wechatGrowth = async (input: { operation: string }) => {
    // The fake is asked even if the answer is replaced below. So it still records the request, and
    // a sentence in `refusals` still wins over an answer given here.
    const answer = await fake.answer(input)
    return answers[input.operation]?.() ?? answer
  }
  // A real `EventTarget`, because mounting the page adds listeners to `window` and unmounting
  // removes them.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { dovrelDesktop: { wechatGrowth } }))
  const { articleId } = (await fake.answer({ operation: 'create', accountId: 'own' })) as { articleId: string }
  const page = createGrowthPage({ view: 'write', article: articleId, account: '' })
  const leave = page.show()
  // `show` doesn't wait for its loading; this lets the article arrive before a test acts on it.
  await vi.advanceTimersByTimeAsync(1000)
  return { fake, page, leave, platform: createPlatform(page, async () => {}), articleId }
}

test.each([
  [coverMissing, '封面生成'],
  ['微信草稿最多 32 张图片（含封面），请删减后同步', undefined],
])('a sync that ends with “%s” offers %s', async (sentence, offer) => {
  const { fake, platform, leave } = await open()
  fake.refusals.syncTo = sentence
  await platform.syncToAccount('account')
  expect(toastStore.read().map(({ text, action }) => [text, action?.label])).toEqual([[sentence, offer]])
  leave()
})

test('what comes late leaves the dialog that was opened meanwhile, and follows it', async () => {
  const authorization = { id: 'code', status: 'pending', expiresAt: 0 }
  const { page, platform, leave } = await open({ bind: () => authorization })
  const dialog = () => page.store.read().dialog
  for (const [ask, status, next] of [
    [platform.bindAccount, 'pending', 'wechat-auth'],
    [platform.bindAccount, 'expired', 'wechat-auth'],
    [platform.bindAccount, 'succeeded', null],
    [() => platform.syncToAccount('account'), '', 'wechat-sync'],
  ] as const) {
    // Not awaited: the dialog at the press (none) is noted before the first request, so "manual"
    // counts as opened since then.
    const answered = ask()
    page.set({ dialog: 'manual' })
    await answered
    // The platform is free again although its own dialog still waits for "manual" to close.
    expect([dialog(), page.store.read().platformBusy]).toEqual(['manual', false])
    // Decides whether the waiting dialog is still wanted: a binding that has succeeded meanwhile
    // needs no QR code, whereas the sync's dialog opens regardless.
    page.set({ authorization: { ...authorization, status } })
    page.set({ dialog: null })
    await vi.advanceTimersByTimeAsync(0)
    expect(dialog()).toBe(next)
    page.set({ dialog: null })
  }
  // Here the user opens the very dialog that the sync would open. Nothing is left waiting, so
  // closing it doesn't bring it back.
  const synced = platform.syncToAccount('account')
  page.set({ dialog: 'wechat-sync' })
  await synced
  page.set({ dialog: null })
  await vi.advanceTimersByTimeAsync(0)
  expect(dialog()).toBeNull()
  // A dialog that was already open at the press is replaced at once.
  page.set({ dialog: 'account-settings' })
  await platform.bindAccount()
  expect(dialog()).toBe('wechat-auth')
  leave()
})

test('the record of a sync shows one that has ended since the page was opened', async () => {
  const sync = (id: string) => ({ id, state: 'succeeded', articleId: 'article-1' })
  // "other" is the later entry but has another article's id, so it must be passed over.
  const connections = { accounts: [], authorizations: [], syncs: [sync('first'), { ...sync('other'), articleId: '' }] }
  const { page, platform, leave } = await open({ connections: () => connections })
  await platform.resume()
  connections.syncs.push(sync('second'))
  const shown = platform.showRecord()
  expect(page.store.read()).toMatchObject({ dialog: 'wechat-sync', platformBusy: true, receipt: { id: 'first' } })
  await shown
  expect(page.store.read()).toMatchObject({ platformBusy: false, receipt: { id: 'second' } })
  leave()
})

const authorized = [{ accountId: 'own', officialState: 'authorized' }]
const lacksChanges = '《未命名文章》已同步，但不含最新修改'
const notSynced = '《未命名文章》没有同步到微信'
type Left = Awaited<ReturnType<typeof open>>

test.each<[string, string[], { accounts?: object[]; ends?: string; meanwhile?(left: Left): void }]>([
  ['is sent, and told', ['《未命名文章》已保存到公众号草稿箱'], {}],
  ['is refused', [notSynced], { ends: 'failed' }],
  ['never ends', ['《未命名文章》还没有同步完'], { ends: 'uploading' }],
  ['needs an account', [notSynced], { accounts: [] }],
  ['needs a cover', [notSynced], { meanwhile: ({ fake }) => (fake.refusals.syncTo = coverMissing) }],
  ['lacks what was changed', [lacksChanges], { meanwhile: ({ fake, articleId }) => fake.revise(articleId, {}) }],
  ['is of an account that has signed out', [], { meanwhile: ({ fake }) => fake.articles.clear() }],
])('a sync whose page was left while the accounts were read %s', async (_, told, { accounts, ends, meanwhile }) => {
  // Left syncs are followed by receipt id across all pages, so each case takes an id of its own.
  // The revision must equal the stored article's, or the success would be told as lacking changes.
  const sent = { id: crypto.randomUUID(), accountId: 'own', message: '', revisionId: 'revision-2' }
  const receipt = (state: string) => () => ({ ...sent, state, articleId: 'article-1' })
  const left = await open({
    connections: () => ({ accounts: accounts ?? authorized, authorizations: [], syncs: [] }),
    syncTo: receipt('uploading'),
    syncStatus: receipt(ends ?? 'succeeded'),
  })
  // Not awaited, so all that follows its first wait happens on a page that was left.
  const syncing = left.platform.syncArticle()
  left.leave()
  meanwhile?.(left)
  await syncing
  // Longer than the 600,000 ms after which following gives up; a sync still "uploading" is then
  // told as not finished.
  await vi.advanceTimersByTimeAsync(700_000)
  const orders = left.fake.asked.filter(({ operation }) => operation === 'syncTo')
  // Without an authorized account nothing may be sent, as a page that was left can't ask for one.
  expect(orders).toMatchObject(accounts ? [] : [{ articleId: 'article-1', revisionId: 'revision-2', accountId: 'own' }])
  expect(toastStore.read().map(({ text }) => text)).toEqual(told)
})

test('a left sync is told of once its user has signed in again, and a refused check says no more', async () => {
  let trouble = ''
  const answer = (state: string) => () => {
    if (trouble) throw new Error(trouble)
    return { ...stuck, state }
  }
  const connections = () => ({ accounts: authorized, authorizations: [], syncs: [stuck] })
  const { platform, leave } = await open({ connections, syncStatus: answer('failed'), retrySync: answer('unknown') })
  await platform.resume()
  trouble = '请先登录'
  const checked = platform.retrySync()
  leave()
  platform.leave()
  await checked
  // 300 seconds of failing polls stay within the limit, so following goes on silently.
  await vi.advanceTimersByTimeAsync(300_000)
  expect(toastStore.read()).toEqual([])
  trouble = ''
  // One poll interval is enough to get the answer "failed".
  await vi.advanceTimersByTimeAsync(2000)
  expect(toastStore.read().map(({ text }) => text)).toEqual([notSynced])
})

/**
 * The test above can use this too, since its body runs after the whole module was evaluated.
 */
const stuck = { id: 'stuck', state: 'unknown', articleId: 'article-1', accountId: 'own', message: '' }
test.each([
  [undefined, []],
  ['syncArticle', ['《未命名文章》还没有同步完']],
  ['retrySync', ['《未命名文章》还没有同步完']],
] as const)('an earlier sync that never ends is told of only after a press: %s', async (press, told) => {
  const connections = () => ({ accounts: authorized, authorizations: [], syncs: [stuck] })
  const { fake, platform, leave } = await open({ connections, retrySync: () => stuck, syncStatus: () => stuck })
  await platform.resume()
  const pressed = press && platform[press]()
  leave()
  platform.leave()
  await pressed
  // After "retrySync", both leaving and the late answer follow the same id; they share one run,
  // hence a single notice.
  await vi.advanceTimersByTimeAsync(700_000)
  expect(toastStore.read().map(({ text }) => text)).toEqual(told)
  expect(fake.asked.some(({ operation }) => operation === 'syncStatus')).toBe(told.length > 0)
})
