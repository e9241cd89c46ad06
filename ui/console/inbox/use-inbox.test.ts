/*
 * Checks how typed texts move between the composer's box and the queue of texts being sent,
 * without rendering or requests. `begin` sets up two queued texts and one in the box; the tests
 * then report arrivals and ends of sending in different orders and look at both places.
 */
import { expect, test } from 'vitest'
import { createTypedTexts } from './use-inbox.ts'

/** 海盐卷 and 九块 are being sent, and 刚出炉 is being typed. */
function begin() {
  const typed = createTypedTexts()
  const type = (text: string) => typed.texts.set({ 林: text })
  const send = (text: string) => {
    type(text)
    return typed.take('林')
  }
  const [first, second] = [send('海盐卷'), send('九块')]
  type('刚出炉')
  return { typed, type, first, second, box: () => typed.texts.read().林 }
}

test('what arrives leaves the next words alone', () => {
  const { typed, first, second, box } = begin()
  typed.arrived('林', '海盐卷')
  // The arrival already took this text off the queue, so settling it does nothing; otherwise 九块
  // would come back too.
  typed.settle('林', first)
  expect([box(), typed.isOutgoing('林', second)]).toEqual(['刚出炉', true])
})

test('what was not sent comes back with all that was to follow it, and goes once its arrival is known', () => {
  const { typed, first, second, box } = begin()
  typed.settle('林', first)
  expect([box(), typed.isOutgoing('林', second)]).toEqual(['海盐卷\n九块\n刚出炉', false])
  // The queue is empty by now, so the text is removed from the start of the box.
  typed.arrived('林', '海盐卷')
  expect(box()).toBe('九块\n刚出炉')
})

test('a text that turns out to have arrived is not sent again by a press that came before the answer', () => {
  const { typed, type, first } = begin()
  typed.settle('林', first)
  const more = typed.take('林')
  // The joined text is on the queue again, and only its first line is cut off.
  typed.arrived('林', '海盐卷')
  expect(more.typed).toBe('九块\n刚出炉')
  typed.settle('林', more)
  type('海盐卷')
  const again = typed.take('林')
  typed.arrived('林', '海盐卷')
  expect(typed.isOutgoing('林', again)).toBe(false)
})

test('a search goes with the choice of its quick reply, and comes back unless something was typed since', () => {
  const { typed, type, first, box } = begin()
  // Empties the queue, or `putBack` would return those texts instead of the search.
  typed.settle('林', first)
  const after = (text: string, next: string) => {
    type(text)
    const putBack = typed.takeSearch('林', text)
    const left = box()
    if (next) type(next)
    putBack()
    return [left, box()]
  }
  expect([after('/退', ''), after('/退', '在的'), after('您好', '')]).toEqual([
    ['', '/退'],
    ['', '在的'],
    ['您好', '您好'],
  ])
  // A word that was still being composed went on.
  type('/退')
  typed.compose(true)
  // The removal waits for the composition to end and compares then: the box holds /退货, not /退, so
  // it stays.
  typed.takeSearch('林', '/退')
  type('/退货')
  typed.compose(false)
  expect(box()).toBe('/退货')
  // What was to follow the reply waits with it.
  type('/退')
  const putBack = typed.takeSearch('林', '/退')
  type('到了给我打电话')
  const next = typed.take('林')
  putBack()
  expect([box(), typed.isOutgoing('林', next)]).toEqual(['到了给我打电话', false])
})

test('nothing changes the box in the middle of a word', () => {
  const { typed, type, first, box } = begin()
  typed.compose(true)
  // The queue empties at once; only the change to the box waits, and it reads the box when it
  // runs, so 的 is kept.
  typed.settle('林', first)
  type('刚出炉的')
  expect(box()).toBe('刚出炉的')
  typed.compose(false)
  expect(box()).toBe('海盐卷\n九块\n刚出炉的')
})

test('the window asks before it closes while a text hasn’t reached its customer, not for a search', () => {
  const typed = createTypedTexts()
  const holding = (text: string) => {
    typed.texts.set({ 林: text })
    return typed.hasUnsent()
  }
  expect(['', ' \n', '/退', '您好'].map(holding)).toEqual([false, false, false, true])
  const sent = typed.take('林')
  // The box holds only a search, but 您好 is still on the queue.
  expect([holding('/退'), typed.isOutgoing('林', sent)]).toEqual([true, true])
  typed.arrived('林', '您好')
  expect(typed.hasUnsent()).toBe(false)
})
