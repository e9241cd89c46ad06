/*
 * Makes a copy of the program that takes itself for a packaged Windows one, and watches it fetch
 * an update and hand over to a helper. The helper is replaced by a script that installs nothing
 * and writes down what it is told. The dialog is photographed without and with a release, and the
 * notes and requests are printed, so most of the result has to be read by a person; the exit code
 * is checked.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { chooseInMenu } from '../frame/user-menu.ts'
import { dist, samples, startProgram } from '../support/program.ts'
import { createReleaseKey, publishProgram, releaseConfigFor } from '../support/releases.ts'

test('scratch', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'updater23-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  // The build and the files written below go into this copy and leave the working folder alone.
  // Links keep their targets as written, so relative ones point into the copy.
  for (const name of [dist, 'package.json', 'icons']) cpSync(name, join(folder, name), { recursive: true, verbatimSymlinks: true })
  // Only the entry is built anew; with `emptyOutDir: false` the copied files around it stay.
  await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [{ name: 'x', transform(code, id) {
      // Plain text replacement: if the source no longer contains one of these strings, it stays as
      // it is without an error, and the program runs unpackaged or on the real system. Other
      // modules return nothing and are left unchanged.
      if (id.endsWith('start/program.ts')) return code.replace('packaged: false', 'packaged: true').replace('system: thisSystem', "system: { ...thisSystem, platform: 'win32', arch: 'x64' }")
    } }],
    ssr: { noExternal: true },
    build: { ssr: 'start/program.ts', outDir: join(folder, dist), emptyOutDir: false },
  })
  const codes = new Map<string, string>()
  const cloud = await createLocalCloud({ folder: join(folder, 'cloud'), samples, onSms: (to, code) => void codes.set(to, code) })
  const key = createReleaseKey()
  const d = join(folder, dist)
  writeFileSync(join(d, 'release-config.json'), JSON.stringify(releaseConfigFor(cloud, key)))
  mkdirSync(join(d, 'updater'), { recursive: true })
  const heard = join(folder, 'heard')
  // Answers `prepare` with `ready` and other messages with `armed`, after appending each as a JSON
  // line together with the environment, folder and executable it runs with.
  writeFileSync(join(d, 'updater/helper.mjs'), `import { appendFileSync } from 'node:fs'
process.on('message', m => { appendFileSync(${JSON.stringify(heard)}, JSON.stringify({ ...m, env: process.env.NODE_OPTIONS, cwd: process.cwd(), exec: process.execPath }) + '\\n'); process.send({ type: m.type === 'prepare' ? 'ready' : 'armed' }) })`)
  symlinkSync(join(d, `harness-runtime/${process.platform}-${process.arch}`), join(d, 'harness'))
  const program = await startProgram({ folder, cloud, codes })
  const { page } = program
  await program.signIn()
  const dialog = page.locator('[role="dialog"][aria-label="版本更新"]')
  await page.setViewportSize({ width: 1680, height: 978 }).catch(() => {})
  await chooseInMenu(page, '检查更新')
  // Nothing is published yet, so this check has to come before `publishProgram`.
  await dialog.getByText('更新服务暂不可用').waitFor()
  await page.screenshot({ path: '/tmp/updater23-1.png' })
  await dialog.getByRole('button', { name: '关闭' }).click()
  publishProgram(cloud, key, { version: '1.1.0', installers: [{ platform: 'win32', arch: 'x64', format: 'exe', content: Buffer.alloc(30_000_000, 'x') }] })
  // The delay leaves time to see and photograph the download.
  cloud.order({ do: 'delay', path: '/downloads/morvia-v1.1.0-win-x64.exe', ms: 1500 })
  // Breaks off after 12,000,000 of 30,000,000 bytes, so the rest takes a further request, which
  // shows in the list printed at the end.
  cloud.order({ do: 'cut', path: '/downloads/morvia-v1.1.0-win-x64.exe', bytes: 12_000_000 })
  await chooseInMenu(page, '检查更新')
  await dialog.getByRole('button', { name: '立即更新' }).click()
  await dialog.getByText('正在下载更新').waitFor()
  await page.screenshot({ path: '/tmp/updater23-2.png' })
  // The program ends by itself after the hand-over. Only then are the helper's notes read.
  expect(await program.ended).toBe(0)
  console.log(readFileSync(heard, 'utf8').slice(0, 6000))
  console.log(cloud.requests.filter(r => r.path.includes('downloads')))
  await cloud.close()
}, 180_000)
