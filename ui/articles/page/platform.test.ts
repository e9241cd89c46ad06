import { afterEach, expect, test, vi } from 'vitest'
import { coverMissing } from '#common/articles/records.ts'
import { dismissAllToasts, toastStore } from '#ui/kit/notices/toasts.ts'
import { createFakeGrowth } from './fake-growth.ts'
import { createGrowthPage } from './page.ts'
import { createPlatform } from './platform.ts'

afterEach(() => {
  dismissAllToasts()
  vi.unstubAllGlobals()
})

/** Opens an article in the write view. `answers` are those of the platform, by operation. */
async function open(answers: Record<string, () => unknown> = {}) {
  const fake = createFakeGrowth()
  const wechatGrowth = async (input: { operation: string }) => {
    const answer = await fake.answer(input)
    return answers[input.operation]?.() ?? answer
  }
  vi.stubGlobal('window', Object.assign(new EventTarget(), { dovrelDesktop: { wechatGrowth } }))
  const { articleId } = (await fake.answer({ operation: 'create' })) as { articleId: string }
  const page = createGrowthPage({ view: 'write', article: articleId, account: '' })
  const leave = page.show()
  await expect.poll(() => page.store.read().loading).toBe(false)
  return { fake, page, leave, platform: createPlatform(page, async () => {}) }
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
    const answered = ask()
    page.set({ dialog: 'manual' })
    await answered
    expect([dialog(), page.store.read().platformBusy]).toEqual(['manual', false])
    page.set({ authorization: { ...authorization, status } })
    page.set({ dialog: null })
    await new Promise(resolve => setImmediate(resolve))
    expect(dialog()).toBe(next)
    page.set({ dialog: null })
  }
  page.set({ dialog: 'account-settings' })
  await platform.bindAccount()
  expect(dialog()).toBe('wechat-auth')
  leave()
})
