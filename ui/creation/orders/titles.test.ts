/*
 * Runs the title controller against an in-memory storage, a replaceable cloud and a plain page
 * object, and checks which keys were sent, which title the page got and what the user was told. A
 * test makes the cloud fail, answers lookups by key, and starts a second controller on the same
 * storage to stand for a restarted page. The stored request is the link between such controllers,
 * so several tests end by checking whether it has been removed.
 */
import { expect, test } from 'vitest'
import { memoryStorage } from '#ui/kit/storage/fixture.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { idOf } from '../model/workflow/fixture.ts'
import type { TitleDraft } from '../model/workflow/title.ts'
import { createTitleRequestController } from './titles.ts'

/**
 * Carries `status` and `code` on the error itself, since the controller tells its cases apart by
 * them and not by the message.
 */
const failure = (status: number, code?: string) => Object.assign(new Error(`status ${status}`), { status, code })
/**
 * The controller takes only this pair of 404 and code to mean that the request never arrived;
 * another lookup error leaves the outcome unclear.
 */
const neverArrived = () => Promise.reject(failure(404, 'TEXT_REQUEST_NOT_FOUND'))
/**
 * Has the same id as the answers of `request`, because the controller rejects a result whose id
 * differs from that of its request.
 */
const result = { id: idOf('1'), kind: 'title', provider: 'qwen', text: '小满面包房 #早餐' }

function setUp() {
  const storage = memoryStorage()
  const cloud = {
    keys: [] as string[],
    generate: async (): Promise<unknown> => result,
    lookup: (_key: string): Promise<unknown> => neverArrived(),
  }
  const page = { draft: { copy: '早安', title: '', textProvider: 'qwen', titleRevision: 1 } as TitleDraft, title: '' }
  const notices: string[] = []
  let keys = 0
  let locked = false
  // Each call makes a new controller, while storage, page, lock and key counter are shared, so a
  // second call acts as a restart.
  const start = () =>
    createTitleRequestController({
      owner: 'ann:p',
      storage,
      snapshot: () => ({ generation: 1, user: { id: 'ann', phone_masked: '' }, reason: 'login' }),
      draft: () => page.draft,
      acquire() {
        if (locked) return undefined
        locked = true
        return () => {
          locked = false
        }
      },
      generate(_copy, _provider, key) {
        // Noted before the answer is known, so `keys` also counts sends that fail and repeated
        // sends under the same key.
        cloud.keys.push(key)
        return cloud.generate()
      },
      lookup: key => cloud.lookup(key),
      apply(draft, text) {
        // A draft of an older revision leaves the title alone, and the comparison below then
        // yields false unless the page already shows that very text.
        if (draft.titleRevision === page.draft.titleRevision) page.title = text
        return page.title === text
      },
      notice: (text, isError) => notices.push(isError ? `! ${text}` : text),
      uuid: () => `title-key-${++keys}`,
    })
  const request =
    (status: string, more = {}) =>
    async (key: string) => ({
      id: idOf('1'),
      key,
      kind: 'title',
      status,
      ...more,
    })
  return { storage, cloud, page, notices, start, request }
}

test('a title is asked for once and taken over', async () => {
  const { storage, cloud, page, notices, start } = setUp()
  const titles = start()
  // The first call takes the lock and sets `running` before it waits for anything, so the second
  // returns without a request or a notice.
  await Promise.all([titles.submit(), titles.submit()])
  expect([cloud.keys, page.title, notices]).toEqual([['title-key-1'], result.text, ['标题已生成']])
  expect(storage.keys()).toEqual([])
  // With no stored request left, a copy of blanks is refused before anything is sent.
  page.draft = { ...page.draft, copy: ' ' }
  await titles.submit()
  expect(notices.at(-1)).toBe('! 请先填写文案')
})

test('a lost answer is looked up, now and after a restart', async () => {
  const { cloud, page, notices, start, request } = setUp()
  cloud.generate = () => Promise.reject(failure(503))
  cloud.lookup = request('pending')
  await start().submit()
  // The stored request makes this second press a lookup: the key count at the end of the test is
  // still 1.
  await start().submit()
  expect(notices).toEqual(Array(2).fill('标题请求仍在处理中，请稍后再次核对'))
  cloud.lookup = () => Promise.reject(failure(500))
  await start().resume()
  // The failed lookup leaves the record in place, which is why the next `resume` can still fetch
  // the title.
  expect(notices.at(-1)).toBe('! status 500')
  cloud.lookup = request('succeeded', { result })
  await start().resume()
  expect([cloud.keys.length, page.title, notices.at(-1)]).toEqual([1, result.text, '标题已生成'])
})

test('a request that never arrived goes out again under its key, but not for another copy', async () => {
  const { storage, cloud, page, notices, start } = setUp()
  cloud.generate = () => Promise.reject(failure(503))
  await start().submit()
  expect(notices).toEqual(['! status 503'])
  await start().resume()
  await start().submit()
  // Two notices come from three calls: `resume` finds no request in the cloud and may not send
  // one, so it says nothing. The press after it sends again under the stored key.
  expect([cloud.keys, notices.length]).toEqual([Array(2).fill('title-key-1'), 2])
  // With other texts the old key must not be used again. This press only looks up, drops the
  // record and tells the user; a new title would take one more press.
  page.draft = { ...page.draft, copy: '晚安', titleRevision: 2 }
  await start().submit()
  expect([cloud.keys.length, notices.at(-1)]).toEqual([2, '未发现原标题请求，当前稿件已修改；再次点击可生成新标题'])
  expect(storage.keys()).toEqual([])
})

// The third column holds the keys newly sent: none when the kept title fits, one when the copy has
// changed and the kept request is dropped.
test.each([
  ['the same texts', '早安', [], result.text],
  ['another copy', '晚安', ['title-key-1'], '新标题'],
])('the title of a one-click video is taken over by the next press, with %s', async (_, copy, paid, title) => {
  const { storage, cloud, page, start, request } = setUp()
  cloud.lookup = request('succeeded', { result })
  cloud.generate = async () => ({ ...result, text: '新标题' })
  await start().keep(`${idOf('1')}-title`, page.draft)
  // The kept draft has revision 1 and the page now 3. For equal texts the controller moves the
  // stored draft to revision 3, without which `apply` would turn the title down.
  page.draft = { ...page.draft, copy, titleRevision: 3 }
  // A kept request of a video is left alone here, as only a press may take it over.
  await start().resume()
  expect(page.title).toBe('')
  await start().submit()
  expect([cloud.keys, page.title, storage.keys()]).toEqual([paid, title, []])
})

test('the title of the latest one-click video is the one that the next press takes over', async () => {
  const { cloud, page, start, request } = setUp()
  const titles = start()
  await titles.keep(`${idOf('1')}-title`, page.draft)
  page.draft = { ...page.draft, copy: '晚安', titleRevision: 3 }
  // Replaces the first kept request. Had that one stayed, its copy would differ from the page's,
  // and the press would have sent a key of its own.
  await titles.keep(`${idOf('2')}-title`, page.draft)
  cloud.lookup = request('succeeded', { result })
  await titles.submit()
  expect([cloud.keys, page.title]).toEqual([[], result.text])
})

test('a title that comes too late, or not at all, changes nothing', async () => {
  const { cloud, page, notices, start, request } = setUp()
  cloud.generate = async () => {
    // The draft moves from revision 1 to 2 while the title is under way, so `apply` refuses it.
    // The record is removed all the same, and the next press starts a new request.
    page.draft = { ...page.draft, title: '自己写的', titleRevision: 2 }
    return result
  }
  await start().submit()
  cloud.generate = () => Promise.reject(failure(503))
  cloud.lookup = request('failed')
  await start().submit()
  // The result's id differs from the request's, so it counts as an unclear outcome with an error,
  // not as a title.
  cloud.lookup = request('succeeded', { result: { ...result, id: idOf('2') } })
  await start().submit()
  expect([page.title, notices]).toEqual([
    '',
    [
      '原标题请求已完成，当前稿件已修改，未覆盖标题',
      '! 原标题请求已失败；再次点击可重新生成',
      '! 标题结果与原请求不符',
    ],
  ])
})

test('a page that is gone leaves its title to the next one; a broken record stops all', async () => {
  const { storage, cloud, page, notices, start, request } = setUp()
  const titles = start()
  cloud.generate = async () => {
    titles.dispose()
    return result
  }
  // The lock is released even though the controller was disposed of meanwhile; otherwise the next
  // one could not start.
  await titles.submit()
  expect([page.title, notices]).toEqual(['', []])
  cloud.lookup = request('succeeded', { result })
  await start().resume()
  expect([cloud.keys.length, page.title]).toEqual([1, result.text])
  // The record belongs to another owner and lacks its key and draft. The controller stops with an
  // error before it sends, so the key count stays at 1.
  await storage.set(storageKeys.titleRequest('ann:p'), '{"version":1,"owner":"bob"}')
  await start().submit()
  expect([cloud.keys.length, notices.at(-1)]).toEqual([1, '! 标题请求记录无效，请检查本地存储'])
})
