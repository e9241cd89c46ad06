import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDialogs } from './dialogs.ts'
import { createScriptedUser } from './scripted-user.ts'

test.runIf(process.platform === 'linux')(
  'the system picks folders, and tells what is wrong before there is a browser',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'dialogs-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    // Notes its arguments in `asked`, and prints a folder only when asked for a directory, as if
    // the user had picked it.
    const script = `#!/bin/sh\necho "$*" > '${folder}/asked'\ncase "$*" in *--directory*) echo '${folder}' ;; esac\n`
    writeFileSync(join(folder, 'zenity'), script, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    onTestFinished(() => void vi.unstubAllEnvs())
    // The browser's own dialogs must not be used here; either call would fail the test.
    const refuse = async () => {
      throw new Error('not expected')
    }
    const own = { message: refuse, openFiles: refuse }
    const dialogs = createDialogs({ headless: false, scriptedUser: createScriptedUser(), own })
    expect(await dialogs.openDialog(null, { folder: true })).toEqual([folder])
    await dialogs.tell('工作台', '浏览器未能启动')
    // Each run overwrites `asked`, so it holds the arguments of `tell`, the last one.
    expect(readFileSync(join(folder, 'asked'), 'utf8')).toContain('--title=工作台 --text=浏览器未能启动')
  },
)
