/*
 * Starts the program against one prepared obstacle per test, such as a broken browser, an instance
 * that is already held or a folder that can't be written, and checks the exit code and the text in
 * the terminal. Each test gets its own temporary folders and a function that runs a script as a
 * separate process with them. The takeover test calls the check for other starts within the test's
 * own process instead.
 */
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { product } from '#common/product.ts'
import { takeInstance } from '#platform/shell/chromium/instance.ts'
import { isOnlyStart } from '#start/only-start.ts'
import { dist } from './support/program.ts'

/** A terminal with its own home folder. */
function terminal() {
  const home = mkdtempSync(join(tmpdir(), 'morvia-home-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  // Longer than the maximum length of a socket's path.
  const cloud = join(home, '云'.repeat(40))
  const run = (script: string, more: Record<string, string>) =>
    new Promise<{ code: unknown; text: string }>(resolve => {
      // The test's own variables come last and win over these: the last test sets DISPLAY again
      // this way.
      const env = { ...process.env, MORVIA_HOME: home, MORVIA_CLOUD_FOLDER: cloud, DISPLAY: '', ...more }
      // Never rejects, since a failing exit is a result here: without an error the code is 0.
      // Standard output stands before the errors, whatever order they were written in.
      execFile(process.execPath, [script], { env }, (error, out, errors) =>
        resolve({ code: error?.code ?? 0, text: out + errors }),
      )
    })
  return { home, cloud, run }
}

test('a browser that can’t start gets a sentence and its own last lines', async () => {
  const { home, cloud, run } = terminal()
  const browser = join(home, 'browser')
  writeFileSync(browser, '#!/bin/sh\necho "No usable sandbox!" >&2\nexit 1\n', { mode: 0o755 })
  // The folder exists beforehand with wider rights, so the last check shows that a start narrows
  // them to 0o700 and doesn't merely create the folder that way.
  mkdirSync(cloud, { mode: 0o755 })
  const { code, text } = await run(join(dist, 'develop.js'), { SHELL_CHROMIUM: browser })
  expect(code).toBe(1)
  // A dot doesn't match a line break, so the browser's own line must follow the sentence directly
  // and be the last one.
  expect(text).toMatch(/浏览器未能启动.*\nNo usable sandbox!\n$/)
  expect(statSync(cloud).mode & 0o777).toBe(0o700)
})

test('a browser that is too old is named with what to install', async () => {
  const { home, run } = terminal()
  const browser = join(home, 'browser')
  // A fake browser that speaks the protocol, but without its newest command.
  const speak = `
    const { createReadStream, writeSync } = require('node:fs')
    createReadStream('', { fd: 3 }).on('data', data => {
      for (const text of String(data).split('\\0').filter(Boolean)) {
        const { id, method } = JSON.parse(text)
        if (method === 'Browser.close') process.exit(0)
        const error = { message: "'" + method + "' wasn't found" }
        writeSync(4, JSON.stringify(method.includes('getScreenInfos') ? { id, error } : { id, result: {} }) + '\\0')
      }
    })`
  // Node itself runs this file, by its first line. It reads commands from descriptor 3 and answers
  // on 4, with a zero byte after each message; the doubled backslash above becomes the single one
  // that the script needs.
  writeFileSync(browser, `#!${process.execPath}\n${speak}`, { mode: 0o755 })
  const { code, text } = await run(join(dist, 'develop.js'), { SHELL_CHROMIUM: browser })
  expect([code, text]).toEqual([1, expect.stringMatching(/\n本程序需要新版的 Chrome.*请安装或更新后再打开。\n$/)])
})

test('a second start says that the program runs, and builds nothing', async () => {
  const { cloud, run } = terminal()
  // Held by the test's process, so the script finds the folder taken.
  const first = await takeInstance(cloud, () => 'shown')
  onTestFinished(() => void first?.close())
  const { code, text } = await run('scripts/start.mjs', { MORVIA_DIST: 'dist-never' })
  expect([code, text]).toEqual([0, expect.stringContaining('程序已经在运行')])
  expect(statSync('dist-never-start', { throwIfNoEntry: false })).toBeUndefined()
  expect(statSync(join(cloud, 'instance')).isSocket()).toBe(true)
})

test('a start while the program is ending takes over from it', async () => {
  const { home, cloud } = terminal()
  // The check below runs in this process and reads its environment, so the variables are stubbed
  // here and not handed to a child.
  vi.stubEnv('MORVIA_HOME', home)
  vi.stubEnv('MORVIA_CLOUD_FOLDER', cloud)
  onTestFinished(() => void vi.unstubAllEnvs())
  const first = await takeInstance(cloud, () => 'shown')
  const program = await takeInstance(join(home, 'data', product.userDataFolder), () => 'ends')
  program?.once('connection', connection => {
    program.close()
    connection.end()
    // The start ends a little later than its program.
    first?.once('connection', () => first.close())
  })
  // The listener on the first instance is added once the program has been reached, so a connection
  // made to it earlier doesn't close it. It is the next one that does, and the check has to last
  // until then.
  expect(await isOnlyStart()).toBe(true)
})

test('a folder that can’t be written is named, before anything is built', async () => {
  const { home, run } = terminal()
  // A file in the folder's place stops every user, even one whom permissions wouldn't.
  const file = join(home, 'file')
  writeFileSync(file, '')
  const { code, text } = await run('scripts/start.mjs', { MORVIA_CLOUD_FOLDER: file, MORVIA_DIST: 'dist-never' })
  expect([code, text]).toEqual([1, `无法写入文件夹 ${file}，请检查它的权限和磁盘空间。\n`])
})

test.runIf(process.platform === 'linux')('all that is missing is named in one line', async () => {
  const { home, run } = terminal()
  // The home folder is empty, so no tool is found on this PATH. Node still starts, because it is
  // run by its full path.
  const { code, text } = await run('scripts/start.mjs', { PATH: home, DISPLAY: ':0', MORVIA_HEADLESS: '0' })
  expect([code, text]).toEqual([1, expect.stringMatching(/\nsudo apt-get install .*fonts-noto-cjk .*zenity.*\n$/)])
})
