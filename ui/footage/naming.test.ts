/*
 * Drives `createNaming` with fake timers and a rename whose promises the test settles by hand, so
 * that typing, leaving and late answers come in an exact order. `sent` records the requests, and
 * `shown` gives the typed text or else the stored name.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNaming } from './naming.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A project whose new names are answered one after another, by `answer`. */
function namingOf(name: string) {
  const project = { name }
  const sent: string[] = []
  const waiting: ((isRenamed: boolean) => void)[] = []
  const naming = createNaming({
    name: () => project.name,
    rename(wanted) {
      sent.push(wanted)
      return new Promise<boolean>(resolve => waiting.push(resolve)).then(isRenamed => {
        if (isRenamed) project.name = wanted
        return isRenamed
      })
    },
  })
  async function answer(isRenamed = true) {
    waiting.shift()?.(isRenamed)
    // Lets the promises behind the answer settle, while a pause of 1000 ms that is still pending
    // doesn't fire.
    await vi.advanceTimersByTimeAsync(0)
  }
  const rest = () => vi.advanceTimersByTimeAsync(1000)
  return { ...naming, sent, answer, rest, shown: () => naming.store.read().typed ?? project.name }
}

test('a name is saved after a pause, and no answer changes what is typed meanwhile', async () => {
  const { type, leave, sent, answer, rest, shown } = namingOf('实拍剪辑')
  type('周')
  type('周末')
  await rest()
  type('周末的门')
  await answer()
  expect([sent, shown()]).toEqual([['周末'], '周末的门'])

  await rest()
  type('周末的门店 ')
  leave()
  // '周末的门' was still unanswered when leaving sent '周末的门店'. This answer belongs to the older
  // request, so the text keeps its trailing space until the second answer comes.
  await answer()
  expect(shown()).toBe('周末的门店 ')
  await answer()
  expect([sent.slice(1), shown()]).toEqual([['周末的门', '周末的门店'], '周末的门店'])
})

test('a blank name gives way to the stored one, and a refused name can be sent again', async () => {
  const { type, leave, sent, answer, rest, shown } = namingOf('实拍剪辑')
  type(' ')
  await rest()
  expect(shown()).toBe(' ')
  leave()
  expect([sent, shown()]).toEqual([[], '实拍剪辑'])

  type('周末')
  leave()
  // Sends nothing, as the wanted name equals the one under way. The refusal below clears that, so
  // the next leave sends it again.
  leave()
  await answer(false)
  expect([sent, shown()]).toEqual([['周末'], '周末'])
  leave()
  await answer()
  expect([sent, shown()]).toEqual([['周末', '周末'], '周末'])
})
