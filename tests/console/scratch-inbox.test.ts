import { test } from 'vitest'
import { startHurried, press } from '../support/moves.ts'

test('profile', { timeout: 400_000 }, async () => {
  const program = await startHurried()
  const { page, cloud } = program
  try {
    await page.getByRole('link', { name: 'AI客服' }).click()
    await press(program, '对话')
    const list = page.getByRole('region', { name: '聊天列表' })
    const inspector = await page.context().newCDPSession(page)
    await inspector.send('Performance.enable', { timeDomain: 'threadTicks' })
    await inspector.send('Profiler.enable')
    const metrics = async () => Object.fromEntries((await inspector.send('Performance.getMetrics')).metrics.map(({ name, value }) => [name, value]))
    async function traced(name: string, work: () => Promise<unknown>) {
      const browser = page.context().browser()
      await browser?.startTracing(page, { categories: ['toplevel', 'devtools.timeline', 'disabled-by-default-devtools.timeline', 'disabled-by-default-devtools.timeline.stack', 'disabled-by-default-devtools.timeline.invalidationTracking'] })
      await work()
      const trace = JSON.parse(String(await browser?.stopTracing())) as { traceEvents: { name: string; ph: string; ts: number; dur?: number; tdur?: number; tid: number; pid: number; args?: { data?: { url?: string; functionName?: string; type?: string } } }[] }
      const main = trace.traceEvents.filter(e => e.name === 'thread_name' && JSON.stringify(e.args).includes('CrRendererMain')).map(e => `${e.pid}:${e.tid}`)
      const events = trace.traceEvents.filter(e => e.ph === 'X' && main.includes(`${e.pid}:${e.tid}`))
      const tasks = events.filter(e => /RunTask/.test(e.name)).sort((a, b) => (b.tdur ?? 0) - (a.tdur ?? 0)).slice(0, 8)
      for (const layout of events.filter(e => e.name === 'Layout').slice(10, 22)) console.log(name, 'L', ((layout.tdur ?? 0) / 1000).toFixed(1), JSON.stringify(layout.args).slice(0, 900))
      const why = new Map<string, number>()
      for (const e of trace.traceEvents) if (/LayoutInvalidation|ScheduleStyleInvalidation/.test(e.name)) { const d = e.args?.data as { reason?: string; nodeName?: string; stackTrace?: { functionName: string; url: string; lineNumber: number; columnNumber: number }[] }; const k = `${e.name} ${d.reason} ${d.nodeName} ${d.stackTrace?.slice(0, 3).map(f => `${f.functionName}:${f.lineNumber}:${f.columnNumber}`).join('<')}`; why.set(k, (why.get(k) ?? 0) + 1) }
      console.log(name, 'WHY', [...why].sort((a, b) => b[1] - a[1]).slice(0, 14).map(([k, v]) => `${v} ${k}`).join('\n KEY '))
      for (const task of tasks.slice(0, 2)) {
        const inside = events.filter(e => e.tid === task.tid && e.pid === task.pid && e.ts >= task.ts && e.ts + (e.dur ?? 0) <= task.ts + (task.dur ?? 0) && e !== task).sort((a, b) => (b.tdur ?? 0) - (a.tdur ?? 0)).slice(0, 5)
        console.log(name, ((task.tdur ?? 0) / 1000).toFixed(1), inside.map(e => `${e.name}(${e.args?.data?.functionName ?? e.args?.data?.type ?? ''} ${e.args?.data?.url?.split('/').at(-1) ?? ''}) ${((e.tdur ?? 0) / 1000).toFixed(1)}`).join(' | '))
      }
    }
    async function per(name: string, rounds: number, work: (at: number) => Promise<unknown>) {
      await inspector.send('Profiler.start')
      const before = await metrics()
      for (let at = 0; at < rounds; at++) await work(at)
      const after = await metrics()
      const { profile } = await inspector.send('Profiler.stop')
      const self = new Map<string, number>()
      const step = (profile.endTime - profile.startTime) / 1000 / (profile.samples?.length ?? 1)
      const nodes = new Map(profile.nodes.map(n => [n.id, n]))
      for (const id of profile.samples ?? []) { const f = nodes.get(id)?.callFrame; const k = `${f?.functionName}@${f?.url.split('/').at(-1)}:${f?.lineNumber}:${f?.columnNumber}`; self.set(k, (self.get(k) ?? 0) + step) }
      const show = (k: string) => `${k} ${(((after[k] ?? 0) - (before[k] ?? 0)) * 1000 / rounds).toFixed(2)} ms`
      console.log(name, ['TaskDuration', 'ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].map(show).join(', '), after.Nodes,
        '\n' + [...self].sort((a, b) => b[1] - a[1]).slice(0, 16).map(([k, v]) => `${(v / rounds).toFixed(2)} ${k}`).join('\n'))
    }
    const total = list.locator('header .quiet')
    await total.getByText(/[1-9]/).waitFor()
    const typed = async (at: number) => { await page.keyboard.press(at % 2 ? 'Backspace' : 'a'); await page.waitForTimeout(50) }
    await list.getByRole('button', { name: '周予安' }).click()
    const cover = page.getByRole('button', { name: /激活输入框/ })
    await page.getByRole('list', { name: '对话内容' }).waitFor()
    if (await cover.count()) await cover.click()
    await page.getByLabel('输入消息').click()
    await page.waitForTimeout(500)
    await per('short talk', 60, typed)
    await list.getByLabel('搜索对话').fill('团长老徐')
    await list.getByRole('button', { name: '团长老徐' }).click()
    const older = page.getByRole('button', { name: '加载更早消息' })
    await page.getByRole('heading', { name: '团长老徐', level: 2 }).waitFor()
    await older.waitFor()
    while (await older.count()) await older.click({ timeout: 2000 }).catch(() => {})
    if (await cover.count()) await cover.click()
    await page.getByLabel('输入消息').click()
    await page.waitForTimeout(500)
    await per('long talk', 60, typed)
    await per('again', 40, typed)
    await list.getByLabel('搜索对话').fill('')
    for (let at = Number(await total.innerText()); at < 1000; at++) cloud.order({ do: 'customer', name: `顾客${at}`, text: '在吗' })
    await total.getByText('1000', { exact: true }).waitFor()
    const more = list.getByRole('button', { name: /^加载/ })
    while (await more.count()) {
      await list.locator('.rows').evaluate(e => e.scrollTo(0, e.scrollHeight))
      await more.click({ timeout: 2000 }).catch(() => {})
    }
    await page.waitForTimeout(3000)
    await per('arriving', 6, async at => { cloud.order({ do: 'customer', name: `新客${at}`, text: '请问几点关门' }); await page.waitForTimeout(4500) })
  } finally {
    await program.stop()
  }
})
