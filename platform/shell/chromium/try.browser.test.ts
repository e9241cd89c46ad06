/*
 * Takes one page through a session from start to end and prints times and results to read. It
 * fails only if a step throws or takes too long. The times up to loading count from `t0`, and
 * shutting down is timed separately.
 */
import { expect, test } from 'vitest'
import { bounds, startShell } from './fixture.ts'
test('x', async () => {
  const t0 = performance.now()
  const { shell, bridge, end } = await startShell()
  console.log('ready', performance.now() - t0)
  shell.partition().serve('app', async (request, url) => new Response(`<!doctype html><title>x</title><body>${url} ${request.url}<script>document.title=typeof desk</script>`, { headers: { 'content-type': 'text/html' } }))
  shell.partition().headers(() => ({ 'Content-Security-Policy': "default-src 'self' 'unsafe-inline'" }))
  shell.answer('echo', (call, v) => ({ v, url: call.url, main: call.mainFrame }))
  shell.answer('fail', () => { throw new Error('登录') })
  const w = await shell.createWindow({ bounds, bridge: bridge(host => { host.expose('desk', { echo: v => host.invoke('echo', v), fail: () => host.invoke('fail'), on: f => host.on('e', f) }) }) })
  console.log('window', performance.now() - t0)
  await w.page.load('app://ui/index.html')
  console.log('loaded', performance.now() - t0, w.page.url)
  console.log(await w.page.run('document.title + document.body.textContent + location.href'))
  // Sends an address and bytes through the bridge and back; the constructor's name shows whether
  // the bytes are still a typed array.
  console.log(await w.page.run('desk.echo({a:[1,"app://ui/x"], b: new Uint8Array([1,2,3])}).then(v => JSON.stringify(v)+ v.v.b.constructor.name)'))
  console.log(await w.page.run('desk.fail().catch(e => e.message)'))
  // Sorts 1000 round trips, so index 500 gives the median and 990 the 99th percentile. Large
  // values are sent four times each, which shows a slower first run separately.
  console.log(await w.page.run(`(async()=>{const d=desk,t=[];for(let i=0;i<1000;i++){const a=performance.now();await d.echo(i);t.push(performance.now()-a)}t.sort((a,b)=>a-b);const T=async f=>{const r=[];for(let i=0;i<4;i++){const a=performance.now();await f();r.push(Math.round(performance.now()-a))}return r};
 return JSON.stringify({median:+t[500].toFixed(2),p99:+t[990].toFixed(2),mb10:await T(()=>d.echo(new Uint8Array(1e7))),text:await T(()=>d.echo('a'.repeat(1e7)))})})()`))
  console.log(shell.displays(), w.bounds(), w.contentSize())
  const t1 = performance.now()
  await end()
  console.log('end', performance.now() - t1)
})
