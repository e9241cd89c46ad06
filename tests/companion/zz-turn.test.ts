import { writeFileSync } from 'node:fs'
import { hurriedJourney as journey, patient } from '../support/journey.ts'
import { button } from '../support/moves.ts'
import { withinOneFrame } from '../tools/measures.ts'
import { fillCalendar } from './full-calendar.ts'

journey('turn', patient, async ({ program }) => {
  const { page } = program
  await fillCalendar(program, 5000, index => (index % 1000) - 500)
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  const [next, previous] = [button(program, '下一个时间范围'), button(program, '上一个时间范围')]
  await next.click()
  const turn = (round: number) => (round % 2 ? next : previous).click()
  const out: unknown[] = [await withinOneFrame(page, turn, 'click')]
  const cdp = await page.context().newCDPSession(page)
  const events: { name: string; dur?: number; ts: number; cat: string; ph: string; args: unknown; tid: number }[] = []
  cdp.on('Tracing.dataCollected', ({ value }) => void events.push(...(value as never[])))
  await cdp.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories: ['devtools.timeline', 'blink.user_timing', 'v8.execute'] } })
  for (let round = 0; round < 20; round++) { await turn(round); await new Promise(r => setTimeout(r, 300)) }
  const done = new Promise(resolve => cdp.once('Tracing.tracingComplete', resolve))
  await cdp.send('Tracing.end')
  await done
  const sums = new Map<string, [number, number]>()
  for (const { name, dur } of events) { const [n, t] = sums.get(name) ?? [0, 0]; sums.set(name, [n + 1, t + (dur ?? 0) / 1000]) }
  out.push([...sums].sort((a, b) => b[1][1] - a[1][1]).slice(0, 25).map(([k, [n, t]]) => `${k} ${n}x ${(t / 20).toFixed(1)} ms per turn`))
  writeFileSync('/tmp/rcal/trace.json', JSON.stringify(events))
  writeFileSync('/tmp/rcal/turn.json', JSON.stringify(out, null, 1))
})
