/*
 * Opens a file input's dialog on an X screen of its own, four times, and confirms it in a
 * different way each time. Simulated mouse clicks and keys do the work, fixed pauses let the
 * desktop keep up, and the outcome is read from screenshots and the printed `log`.
 */
import { execFileSync } from 'node:child_process'
import { test } from 'vitest'
import { bounds, html, startShell } from './fixture.ts'
import { startScreen } from './windows/fixture.ts'

test('pick', async () => {
  const screen = await startScreen({ managed: true })
  if (typeof screen === 'string') throw new Error(screen)
  process.env.DISPLAY = screen.display
  const home = '/tmp/desktop23-home'
  execFileSync('sh', ['-c', `mkdir -p ${home} && cp platform/cloud/samples/shop.jpg ${home}`])
  // Must precede `startShell`: the shell works out the system folders once, when it is created.
  process.env.HOME = home
  const setting = await startShell({ headless: false, plain: true })
  const { shell } = setting
  // Choosing the picture adds `[1,1,"shop.jpg"]`, cancelling adds an entry that starts with 2. The
  // page isn't reloaded, so entries pile up over the rounds.
  shell.partition().serve('app', async () => html('<title>work</title><input type=file style="width:800px;height:500px" onchange="log.push([1,files.length,files[0]&&files[0].name])" oncancel="log.push([2,files.length])"><script>log=[]</script>'))
  const window = await shell.createWindow({ bounds })
  await window.page.load('app://ui/')
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  for (const how of ['alt+o', 'Return', 'Tab Return', 'button']) {
    screen.xdotool('mousemove', 300, 300, 'click', 1)
    await pause(2500)
    screen.xdotool('type', '--delay', 60, '/tmp/desktop23-home/shop.jpg')
    await pause(1500)
    const look = (name: string) => execFileSync('xwd', ['-root', '-silent', '-out', `/tmp/desktop23-x-${name}.xwd`], { env: process.env })
    if (how === 'button') screen.xdotool('mousemove', 1107, 850, 'click', 1)
    else screen.xdotool('key', '--delay', 300, ...how.split(' '))
    await pause(300)
    look('a')
    await pause(2500)
    look('b')
    console.log(how, await window.page.run('log'))
  }
  await setting.end()
  screen.stop()
})
