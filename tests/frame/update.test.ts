/*
 * Runs a copy of the program whose updater is replaced by a script, and leads it through offers,
 * refusals and a finished installation. `buildUpdatable` makes the copy, `startUpdatable` starts
 * it together with a local server, and the updater's steps ask this server and wait. `goOn`
 * answers one request, so the test decides when a step ends and can look at the dialog in between.
 */
import { once } from 'node:events'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import type { UpdateState } from '#common/bridge/index.ts'
import { chooseInMenu } from '../support/moves.ts'
import { dist, startProgram } from '../support/program.ts'

/** A copy of the built program with the scripted updater instead of the real one. */
async function buildUpdatable(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-updatable-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  for (const name of [dist, 'package.json', 'icons']) cpSync(name, join(folder, name), { recursive: true })
  // Builds only `start/program.ts` anew, into the copied output. The alias matches the whole
  // import path, so whatever leads to `/updater/controller.ts` gets the script instead.
  // Dependencies are bundled, as the folder has no `node_modules`, and `emptyOutDir` is off to
  // keep the copied files.
  await build({
    configFile: false,
    logLevel: 'warn',
    resolve: {
      alias: [{ find: /^.*\/updater\/controller\.ts$/, replacement: resolve('tests/frame/scripted-updater.ts') }],
    },
    ssr: { noExternal: true },
    build: {
      ssr: 'start/program.ts',
      outDir: join(folder, dist),
      emptyOutDir: false,
      rollupOptions: { output: { format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name]-[hash].cjs' } },
    },
  })
  return folder
}

async function startUpdatable() {
  const waiting: ServerResponse[] = []
  const script = createServer((_, response) => waiting.push(response)).listen(0, '127.0.0.1')
  // Port 0 lets the system choose one, which is known only once the server listens.
  await once(script, 'listening')
  const UPDATE_SCRIPT = `http://127.0.0.1:${(script.address() as AddressInfo).port}/`
  const program = await startProgram({ folder: await buildUpdatable(), env: { UPDATE_SCRIPT } })
  onTestFinished(async () => {
    // The program goes first: a step still waiting would otherwise see its request break off.
    await program.stop()
    script.close().closeAllConnections()
  })
  /** Lets the updater continue with its next step. `found` is the result of a check. */
  async function goOn(found: Partial<UpdateState> = {}) {
    // The server's own handler runs before this wait ends, so the response is already in
    // `waiting`.
    if (waiting.length === 0) await once(script, 'request')
    waiting.shift()?.end(JSON.stringify(found))
  }
  return { program, goOn }
}

test('an update is put off, asked for, held up by unsaved work, and followed to its end', async () => {
  const { program, goOn } = await startUpdatable()
  const { page } = program
  await program.signIn()
  // Found by attributes, not by role: another dialog may hide it from the accessibility tree.
  const dialog = page.locator('[role="dialog"][aria-label="版本更新"]')
  const press = (name: string) => dialog.getByRole('button', { name }).click()
  const offer = { status: 'available', version: '2.4.0' } as const

  for (const [found, sentence, button] of [
    [{ status: 'current' }, '当前版本 V2.3.0', '我知道了'],
    [{ status: 'unavailable' }, '当前设备暂无可用更新', '我知道了'],
    [{ status: 'error', errorPhase: 'check', error: '检查更新超时，请稍后重试' }, '检查更新失败', '关闭'],
  ] as const) {
    await chooseInMenu(page, '检查更新')
    await goOn(found)
    await dialog.getByText(sentence).waitFor()
    await press(button)
  }

  // The program checks automatically when the network is back.
  const comeOnline = async () => {
    await page.evaluate(() => dispatchEvent(new Event('online')))
    await goOn(offer)
    // The answer has no `manual`, so the false that `check` published at its start is still there
    // and proves that nobody asked.
    await expect.poll(() => program.call('getUpdateState')).toMatchObject({ ...offer, manual: false })
  }
  await comeOnline()
  await press('稍后')
  await comeOnline()
  await chooseInMenu(page, '检查更新')
  // The offer was put off, so the second automatic check shows nothing, and the one just asked for
  // has no answer yet.
  expect(await dialog.count()).toBe(0)
  await goOn(offer)
  await dialog.getByText('Morvia AI 有新版本').waitFor()

  // The mark stays on this very element. Found again below, it shows that the dialog outlived the
  // change of user without being built anew.
  await dialog.evaluate(element => element.setAttribute('data-seen', ''))
  await program.call('logout')
  await program.signIn('13900000002')
  await page.getByText('139****0002').waitFor()
  await dialog.and(page.locator('[data-seen]')).waitFor()
  await press('稍后')

  async function install() {
    // Answers a check that must have been started before. The 42% below is the published 41.6,
    // rounded.
    await goOn(offer)
    await press('立即更新')
    for (const sentence of ['42%', '正在准备安装', '正在保存当前工作']) {
      await dialog.getByText(sentence).waitFor()
      await page.keyboard.press('Escape')
      expect([await dialog.count(), await dialog.getByRole('button').count()]).toEqual([1, 0])
      await goOn()
    }
  }
  await chooseInMenu(page, '我的资料')
  await page.getByLabel('IP 名称').fill('小满面包房')
  await chooseInMenu(page, '检查更新')
  await install()
  await dialog.getByText('更新暂未完成').waitFor()
  await dialog.getByText(/^请先保存“我的资料”里的修改/).waitFor()
  await press('关闭')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await page.getByText('已保存', { exact: true }).waitFor()

  // Work in an open dialog is named, as no screen shows it with a button to save.
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  // Started before the dialog opens and answered in `install`, when the title is already typed.
  await chooseInMenu(page, '检查更新')
  await page.getByRole('button', { name: '手动添加' }).click()
  await page.getByLabel('选题标题').fill('收摊以后')
  await install()
  await dialog.getByText('请先保存或关闭打开的弹窗，再重新检查更新').waitFor()
  await press('关闭')
  expect(await page.getByLabel('选题标题').inputValue()).toBe('收摊以后')
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()

  await chooseInMenu(page, '检查更新')
  await goOn({ status: 'error', errorPhase: 'check', error: '检查更新超时，请稍后重试' })
  await press('重新检查')
  await install()
  await dialog.getByText('完成后会自动打开客户端。').waitFor()
  await goOn()
  expect(await program.ended).toBe(0)
})
