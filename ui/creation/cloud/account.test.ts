/*
 * Tests the guards that tie asynchronous work to one account or project. `copyOver` reads and then
 * writes through bound calls while the account changes at a chosen moment, and reports what the
 * user would be told and what was written. The last test uses `boundTo` directly with a check of
 * its own, to show that the guard isn't limited to accounts.
 */
import { expect, test, vi } from 'vitest'
import { boundTo, signedIn } from './account.ts'
import { fakeAccount } from './fixture.ts'

const sentence = '登录账号已变化，请重新操作'

/** Reads a value and writes it. `change` changes the account before, during or after the read. */
async function copyOver(change: (account: ReturnType<typeof fakeAccount>) => void, when: string) {
  const account = fakeAccount()
  const written = vi.fn()
  const read = async () => {
    if (when === 'during') change(account)
    if (when === 'failing') {
      change(account)
      throw new Error('云端连接中断')
    }
    return 'a'
  }
  const work = await signedIn(account.getSession, { sentence })
  const cloud = work.bind({ read, write: async (text: string) => written(text) })
  if (when === 'before') change(account)
  // Resolves in either case: to an empty string on success, else to the error as text, so that a
  // test can compare both endings.
  const ending = cloud
    .read()
    .then(text => {
      if (when === 'after') change(account)
      return cloud.write(text)
    })
    .then(() => '', String)
  return { said: await ending, written }
}

test.each(['before', 'during', 'failing', 'after'])(
  'a change %s a call ends the work with its sentence',
  async when => {
    const changes = [
      (account: ReturnType<typeof fakeAccount>) => account.signIn('b'),
      // The same user, signed in anew.
      (account: ReturnType<typeof fakeAccount>) => account.signIn('a'),
      (account: ReturnType<typeof fakeAccount>) => account.signIn(null),
    ]
    // In the failing case too the sentence of the account must win: the check after the call
    // throws from `finally` and so replaces the connection error.
    for (const change of changes) {
      const { said, written } = await copyOver(change, when)
      expect(said).toContain(sentence)
      expect(written).not.toHaveBeenCalled()
    }
    // The counterpart without a change: the write goes through, and a failed read keeps its own
    // error.
    const { said, written } = await copyOver(() => {}, when)
    expect([said, written.mock.calls]).toEqual(when === 'failing' ? ['Error: 云端连接中断', []] : ['', [['a']]])
  },
)

test('another project ends the work as another account does', async () => {
  let project = 'p1'
  const check = () => {
    if (project !== 'p1') throw new Error('账号或项目已经切换')
  }
  const order = vi.fn(async () => 'job')
  const work = boundTo(check, {
    order,
    async upload() {
      project = 'p2'
      return 'asset'
    },
  })
  expect(await work.order()).toBe('job')
  // The upload itself switches the project, so the check after it fails and `order` isn't reached.
  // The one recorded call is that of the line above.
  await expect(work.upload().then(work.order)).rejects.toThrow('账号或项目已经切换')
  expect(order).toHaveBeenCalledOnce()
})
