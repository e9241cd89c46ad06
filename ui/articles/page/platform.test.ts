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

test.each([
  [coverMissing, '封面生成'],
  ['微信草稿最多 32 张图片（含封面），请删减后同步', undefined],
])('a sync that ends with “%s” offers %s', async (sentence, offer) => {
  const fake = createFakeGrowth()
  vi.stubGlobal('window', Object.assign(new EventTarget(), { dovrelDesktop: { wechatGrowth: fake.answer } }))
  const { articleId } = (await fake.answer({ operation: 'create' })) as { articleId: string }
  const page = createGrowthPage({ view: 'write', article: articleId, account: '' })
  const leave = page.show()
  await expect.poll(() => page.store.read().loading).toBe(false)
  fake.refusals.syncTo = sentence
  await createPlatform(page, async () => {}).syncToAccount('account')
  expect(toastStore.read().map(({ text, action }) => [text, action?.label])).toEqual([[sentence, offer]])
  leave()
})
