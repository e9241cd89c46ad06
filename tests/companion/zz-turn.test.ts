/*
 * Profiles the page while it reads a calendar of 5000 topics eight times, and writes the time of
 * each read and the 25 costliest functions to a JSON file.
 */
import { writeFileSync } from 'node:fs'
import { hurriedJourney as journey, patient } from '../support/journey.ts'
import { button } from '../support/moves.ts'
import { fillCalendar } from './full-calendar.ts'

journey('turn', patient, async ({ program }) => {
  const { page } = program
  await fillCalendar(program, 5000, index => (index % 1000) - 500)
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  await button(program, '下一个时间范围').waitFor()
  // Lets the work of opening the screen settle, so that it doesn't end up in the profile.
  await page.waitForTimeout(3000)
  const out: unknown[] = []
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Profiler.enable')
  // The interval is in microseconds and has to be set before the profiler starts.
  await cdp.send('Profiler.setSamplingInterval', { interval: 500 })
  await cdp.send('Profiler.start')
  out.push(await page.evaluate(async () => {
    const bridge = (window as unknown as { dovrelDesktop: { mentorAgent(i: unknown): Promise<{ topics: { version: number }[] }> } }).dovrelDesktop
    const found: number[] = []
    for (let i = 0; i < 8; i++) {
      const b = performance.now()
      await bridge.mentorAgent({ operation: 'companion', action: 'read', input: {} })
      found.push(Math.round(performance.now() - b))
    }
    return found
  }))
  const { profile } = await cdp.send('Profiler.stop')
  const by = new Map(profile.nodes.map(node => [node.id, node]))
  const self = new Map<string, number>()
  profile.samples?.forEach((id, i) => {
    const f = by.get(id)?.callFrame
    const k = `${f?.functionName} ${f?.url.split('/').at(-1)}:${f?.lineNumber}:${f?.columnNumber}`
    // Sums the time by function, with line and column keeping namesakes apart. The deltas are in
    // microseconds: dividing by 1000 gives milliseconds and by 8 the share of one read, so 16000
    // counts as 2 ms.
    self.set(k, (self.get(k) ?? 0) + (profile.timeDeltas?.[i] ?? 0) / 8000)
  })
  out.push([...self].sort((a, b) => b[1] - a[1]).slice(0, 25).map(([k, v]) => `${v.toFixed(1)} ms ${k}`))
  writeFileSync('/tmp/rcal/turn.json', JSON.stringify(out, null, 1))
})
