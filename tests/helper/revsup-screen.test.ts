/*
 * Signs two accounts in turn into a program started on a screen and logs along the way, with
 * milliseconds, the process ids of its browsers and of its helper host. Both lists come from `ps`
 * and are narrowed by `mine`, which the test takes from the user data path before the first
 * listing. It checks no values: only a failed start, a wait that times out or another thrown error
 * fails it.
 */
import { spawnSync } from 'node:child_process'
import { test } from 'vitest'
import { startOnScreen } from '../support/screen.ts'

let mine = 'x'
/**
 * Chromium gives its child processes a `--type=` argument, so leaving those lines out keeps one id
 * for each browser.
 */
const browsers = () =>
  spawnSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .stdout.split('\n')
    .filter(
      line =>
        /chromium-partitions\/[0-9a-f]+/.test(line) && !line.includes('--type=') && line.includes(mine),
    )
    .map(line => line.trim().split(' ')[0])
const children = () =>
  spawnSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .stdout.split('\n')
    .filter(line => line.includes(mine) && line.includes('host-entry'))
    .map(line => line.trim().split(' ')[0])

test('screen', async () => {
  const started = await startOnScreen()
  if (typeof started === 'string') throw new Error(started)
  const { program } = started
  mine = program.userData.split('/').find(part => part.startsWith('morvia-screen')) ?? 'x'
  const log = (...values: unknown[]) => console.log(Math.round(performance.now()), ...values)
  try {
    await program.signIn()
    log('signed in', browsers(), children())
    await program.page.getByRole('link', { name: '生意帮手' }).click()
    log('clicked')
    await program.page.locator('[data-onboarding-ready=true]').waitFor({ timeout: 60_000 })
    log('usable', browsers(), children())
    await program.page.getByRole('link', { name: '工作台' }).first().click()
    await program.signIn('13800000002')
    log('other account', browsers(), children())
    // Twelve waits of 700 ms follow the processes for about 8.4 seconds after the change of
    // account.
    for (let i = 0; i < 12; i++) {
      await new Promise(r => setTimeout(r, 700))
      log(browsers(), children())
    }
    await program.page.getByRole('link', { name: '生意帮手' }).click()
    log('clicked')
    await program.page.locator('[data-onboarding-ready=true]').waitFor({ timeout: 60_000 })
    spawnSync('import', ['-display', started.screen.display, '-window', 'root', '/tmp/revsup-screen.png'])
    log('usable', browsers(), children())
    await new Promise(r => setTimeout(r, 500))
    spawnSync('import', ['-version'])
  } finally {
    log('stopping')
    await started.stop()
    log('stopped')
  }
}, 200_000)
