import { type MouseEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** Reaction time in milliseconds, between seeing a row and pressing on it. */
const REACTION = 500
/** Pixels by which a hand moves the pointer unintentionally while pressing. */
const TREMBLE = 4

/**
 * Finds the row that a press was aimed at. A new message may move another row under the resting pointer right before
 * the press: for half a second the row that was there before counts, unless the pointer has moved since.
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
    /** The next position counts as a move, even if it is the same. */
    leave() {
      rest = { ...rest, x: Number.POSITIVE_INFINITY }
    },
    /** The user has scrolled other rows under the pointer on purpose. */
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
 * Handlers for the scrolling element of a list with rows of equal height that reorders itself. They decide which row a
 * mouse press opens; the keyboard opens the focused row, wherever it has moved.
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
  /** True if mouseup has opened the row already: the click that follows is ignored. */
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
    /**
     * Opens the row on mouseup: the browser fires no click if another row has moved under the pointer since mousedown.
     */
    onMouseUpCapture(event: MouseEvent) {
      const press = pressed.current
      pressed.current = undefined
      if (!press || placeOf(event) !== press.place) return
      settled.current = true
      const { id } = press.row
      // Moves the focus along, so that the next key press doesn't go to the row that has taken the place.
      list.current?.querySelector<HTMLElement>(`[data-row="${id}"] button`)?.focus({ preventScroll: true })
      onPress(rows.find(row => row.id === id) ?? press.row)
    },
    onClickCapture(event: MouseEvent) {
      if (event.detail > 0 && settled.current) event.stopPropagation()
    },
  }
}
