import { execFileSync } from 'node:child_process'
import { test } from 'vitest'
import { bounds, html, startShell } from './fixture.ts'
import { startScreen } from './windows/fixture.ts'

test('pick', async () => {
  const screen = await startScreen({ managed: true })
  if (typeof screen === 'string') throw new Error(screen)
  process.env.DISPLAY = screen.display
  const setting = await startShell({ headless: false, plain: true })
  const { shell } = setting
  shell.partition().serve('app', async () => html('<title>work</title>'))
  const window = await shell.createWindow({ bounds })
  await window.page.load('app://ui/')
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  for (const filters of [[], [{ name: '图片', extensions: ['png', 'jpg'] }]]) {
    const picked = shell.openDialog(window, { multiple: true, filters }).then(
      paths => console.log('picked', paths),
      error => console.log('failed', error, error.cause),
    )
    await pause(2500)
    screen.xdotool('type', '/work/main/platform/cloud/samples/shop.jpg')
    await pause(500)
    screen.xdotool('key', 'Return')
    await pause(1500)
    execFileSync('xwd', ['-root', '-silent', '-out', '/tmp/desktop23-pick.xwd'], { env: process.env })
    screen.xdotool('key', 'Return')
    await picked
  }
  await setting.end()
  screen.stop()
})
