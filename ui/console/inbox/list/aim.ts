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
