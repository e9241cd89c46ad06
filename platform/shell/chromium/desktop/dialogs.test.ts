import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDialogs } from './dialogs.ts'
import { createScriptedUser } from './scripted-user.ts'

test.runIf(process.platform === 'linux')('the system picks folders, and its boxes name the program', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dialogs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const script = `#!/bin/sh\necho "$*" > '${folder}/asked'\ncase "$*" in *--directory*) echo '${folder}' ;; esac\n`
  writeFileSync(join(folder, 'zenity'), script, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  let name = ''
  const dialogs = createDialogs({
    headless: false,
    scriptedUser: createScriptedUser(),
    name: () => name,
    own: null,
    systemId: () => null,
  })
  expect(await dialogs.openDialog(null, { folder: true })).toEqual([folder])
  name = '工作台'
  await dialogs.message(null, { message: '退出？' })
  expect(readFileSync(join(folder, 'asked'), 'utf8')).toContain('--title=工作台 --text=退出？')
})
