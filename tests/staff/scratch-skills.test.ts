/*
 * Measures what a key press costs in the longest Markdown field of the skills editor. An employee
 * is given the template with the largest `lead` skill, then keys are pressed while Chromium's
 * tracing collects events. The totals are divided by the number of presses and printed.
 */
import { journey, patient } from '../support/journey.ts'
import { button, press } from '../support/moves.ts'
import { loadStaffTemplates } from '#ui/staff/wizard/templates/index.ts'

journey('scratch', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  const { TEMPLATE_PRESETS } = await loadStaffTemplates()
  const size = (one: object) => JSON.stringify(one).length
  // Size is the length of the JSON, largest first. A template without `lead` counts as {}, so 2
  // characters.
  const preset = Object.values(TEMPLATE_PRESETS).sort((a, b) => size(b.skills.lead ?? {}) - size(a.skills.lead ?? {}))[0]
  await page.getByRole('link', { name: 'AI客服' }).click()
  await button(program, 'AI员工').waitFor()
  cloud.order({ do: 'colleague', kind: 'staff', record: '小麦', data: { ...preset } })
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '技能矩阵')
  await press(program, /^获线/)
  const texts = page.getByRole('region', { name: '编辑·获线' }).getByRole('textbox', { name: '可编辑的 Markdown' })
  const lengths = (await texts.allInnerTexts()).map(({ length }) => length)
  console.log(lengths)
  await texts.nth(lengths.indexOf(Math.max(...lengths))).click()
  const cdp = await page.context().newCDPSession(page)
  const events: any[] = []
  cdp.on('Tracing.dataCollected', ({ value }) => events.push(...value))
  await cdp.send('Profiler.enable')
  await cdp.send('Profiler.setSamplingInterval', { interval: 200 })
  // Six presses go unmeasured to warm up. Typing and deleting take turns, so an even count leaves
  // the text as it was.
  for (const round of [0,1,2,3,4,5]) await page.keyboard.press(round % 2 ? 'Backspace' : 'a')
  // Listened for before the trace ends, or the event could be missed and the wait would never
  // finish.
  const done = new Promise(r => cdp.once('Tracing.tracingComplete', r))
  await cdp.send('Tracing.start', { categories: 'toplevel,devtools.timeline', transferMode: 'ReportEvents' } as never)
  const N = 30
  for (let round = 0; round < N; round++) { await page.keyboard.press(round % 2 ? 'Backspace' : 'a'); await page.waitForTimeout(40) }
  await cdp.send('Tracing.end')
  await done
  const by = new Map<string, number>()
  // `tdur` is thread time in microseconds, so 60,000 in total over 30 presses gives 2 ms each.
  // Nested events count in their parents too, so the rows don't add up.
  for (const e of events) if (e.ph === 'X' && e.tdur) by.set(e.name, (by.get(e.name) ?? 0) + e.tdur / 1000 / N)
  const ev = new Map<string, number[]>()
  for (const e of events) if (e.name === 'EventDispatch' && e.tdur) { const k = e.args?.data?.type; ev.set(k, [...(ev.get(k) ?? []), e.tdur / 1000]) }
  console.log([...ev].map(([n, t]) => `${n} ×${(t.length / N).toFixed(1)} med ${t.sort((a, b) => a - b)[t.length >> 1]?.toFixed(2)} sum ${(t.reduce((a, b) => a + b) / N).toFixed(2)}`).join('\n'))
  console.log([...by].sort((a, b) => b[1] - a[1]).slice(0, 24).map(([n, t]) => `${t.toFixed(2)} ${n}`).join('\n'))
})
