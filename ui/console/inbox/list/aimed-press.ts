import { type MouseEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** Milliseconds between a look at a row and the press on it. */
const REACTION = 500
/** A hand that presses moves the pointer by a few pixels without meaning it. */
const TREMBLE = 4

/**
 * Finds the row that a press on a list means. News may put another row under a resting pointer right before the press:
 * for half a second the row that stood there before is meant, unless the pointer has moved since.
 */
export function createAim<Row>() {
  let orders: { since: number; rows: readonly Row[] }[] = []
  let rest = { x: 0, y: 0, since: 0 }
  return {
    show(rows: readonly Row[], now: number) {
      const oldest = orders.findLastIndex(({ since }) => since <= now - REACTION)
      orders = [...orders.slice(Math.max(0, oldest)), { since: now, rows }]
    },
    move(x: number, y: number, now: number) {
      if (Math.hypot(x - rest.x, y - rest.y) > TREMBLE) rest = { x, y, since: now }
    },
    /** Wherever it comes back, it has moved. */
    leave() {
      rest = { ...rest, x: Number.POSITIVE_INFINITY }
    },
    /** Other rows have come under the pointer because the user wished it. */
    scroll(now: number) {
      rest = { ...rest, since: now }
    },
    at(place: number, now: number): Row | undefined {
      const seen = Math.max(now - REACTION, rest.since)
      const order = orders.findLast(({ since }) => since <= seen) ?? orders[0]
      return order?.rows[place] ?? orders.at(-1)?.rows[place]
    },
  }
}

type Identified = { id: string }

/**
 * Handlers for the scroller of a list whose rows are all of one height and change places by themselves. They settle which
 * row a press of the pointer opens; the keyboard opens the row that has the focus, wherever it stands by then.
 */
export function useAimedPress<Row extends Identified>(options: {
  rows: readonly Row[]
  height: number
  list: RefObject<HTMLElement | null>
  onPress(row: Row): void
}) {
  const { rows, height, list, onPress } = options
  const [aim] = useState(createAim<Row>)
  const pressed = useRef<{ place: number; row: Row }>(undefined)
  /** The press has opened its row already: the click that may follow says nothing new. */
  const settled = useRef(false)
  useLayoutEffect(() => aim.show(rows, performance.now()), [aim, rows])

  const placeOf = ({ clientY }: MouseEvent) =>
    Math.floor((clientY - (list.current?.getBoundingClientRect().top ?? 0)) / height)
  const move = ({ clientX, clientY, timeStamp }: MouseEvent) => aim.move(clientX, clientY, timeStamp)

  return {
    onMouseMove: move,
    onMouseLeave() {
      aim.leave()
      pressed.current = undefined
    },
    onScroll: ({ timeStamp }: { timeStamp: number }) => aim.scroll(timeStamp),
    onMouseDownCapture(event: MouseEvent) {
      move(event)
      settled.current = false
      const isInList = event.target instanceof Node && list.current?.contains(event.target)
      const place = placeOf(event)
      const row = isInList && event.button === 0 ? aim.at(place, event.timeStamp) : undefined
      pressed.current = row && { place, row }
    },
    /** No click follows where another row has come under the pointer since it went down. */
    onMouseUpCapture(event: MouseEvent) {
      const press = pressed.current
      pressed.current = undefined
      if (!press || placeOf(event) !== press.place) return
      settled.current = true
      const { id } = press.row
      // The focus goes along: the next key must not meet the row that has taken the place.
      list.current?.querySelector<HTMLElement>(`[data-row="${id}"] button`)?.focus({ preventScroll: true })
      onPress(rows.find(row => row.id === id) ?? press.row)
    },
    onClickCapture(event: MouseEvent) {
      if (event.detail > 0 && settled.current) event.stopPropagation()
    },
  }
}
