import { readFileSync, writeFileSync } from 'node:fs'
import type { Frame, Page } from 'playwright-core'
import { writeAtomic } from '#platform/node/index.ts'

export type Row = { measured: string; beside?: string; ratio?: string; aim: string }
/** The figures of a subject, by name. */
export type Rows = Record<string, Row>

/** An aim without a unit, or in "×", refers to the ratio, any other to the measured value. */
export function isMissed({ measured, ratio = '', aim }: Row): boolean {
  const [, direction, limit, unit] = /^(at most|at least|less than) ([\d.]+) ?(.*)$/.exec(aim) ?? []
  const value = Number.parseFloat(!unit || unit === '×' ? ratio : measured)
  if (direction === 'at least') return !(value >= Number(limit))
  return !(direction === 'at most' ? value <= Number(limit) : value < Number(limit))
}

export const median = (values: number[]) =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
export const ms = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`
export const mb = (value: number) => `${(value / 1e6).toFixed(0)} MB`

/** The baseline for stores in a JSON file: reading, parsing and writing the whole file. */
export function rewriting(file: string, rounds: number) {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    const begun = performance.now()
    writeFileSync(`${file}.copy`, JSON.stringify(JSON.parse(readFileSync(file, 'utf8'))))
    times.push(performance.now() - begun)
  }
  const once = median(times)
  const size = readFileSync(file).length
  return { once, beside: `${ms(once)} (reading, parsing and writing their ${mb(size)} of JSON once)` }
}

/** The baseline for stores that write a whole file: writing it once more. */
export async function writingAgain(file: string): Promise<number> {
  const content = readFileSync(file)
  const begun = performance.now()
  await writeAtomic(`${file}.copy`, content)
  return performance.now() - begun
}

const INPUTS = 60
/** Longer than a frame and no multiple of one, so that the inputs are spread over the whole frame. */
const PAUSE_MS = 57

/**
 * Measures the median time from an input to its paint. `input` causes one key press, click or turn of the wheel, or one
 * event of the given `kinds`. The idle time before the next frame isn't counted: it says nothing about the page.
 */
export async function withinOneFrame(
  page: Page | Frame,
  input: (round: number) => Promise<unknown>,
  ...kinds: string[]
): Promise<Row> {
  const watch = await page.evaluateHandle(
    kinds => {
      const times: number[] = []
      const stop = new AbortController()
      const afterThisTask = (then: () => void) => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = then
        port2.postMessage(null)
      }
      function measure({ timeStamp }: Event) {
        // Posts tasks in a loop: the main thread is idle while they run without delay.
        let idle = 0
        let last = timeStamp
        let isPainting = false
        let hasBegun = false
        const poll = () => {
          if (isPainting) return
          const now = performance.now()
          if (hasBegun && now - last < 0.5) idle += now - last
          hasBegun = true
          last = now
          afterThisTask(poll)
        }
        afterThisTask(poll)
        requestAnimationFrame(() => {
          isPainting = true
          afterThisTask(() => times.push(performance.now() - timeStamp - idle))
        })
      }
      for (const type of kinds) addEventListener(type, measure, { capture: true, passive: true, signal: stop.signal })
      return { times, stop }
    },
    kinds.length > 0 ? kinds : ['keydown', 'pointerdown', 'wheel'],
  )
  for (let round = 0; round < INPUTS; round++) {
    await input(round)
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
  }
  const times = await watch.evaluate(({ times, stop }) => {
    stop.abort()
    return times
  })
  if (times.length < INPUTS / 2) throw new Error(`The page saw only ${times.length} of ${INPUTS} inputs`)
  return { measured: ms(median(times)), beside: `${ms(Math.max(...times))} (slowest)`, aim: 'at most 16 ms' }
}
