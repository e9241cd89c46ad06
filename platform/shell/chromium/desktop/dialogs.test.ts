import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDialogs } from './dialogs.ts'
import { createScriptedUser } from './scripted-user.ts'

test.runIf(process.platform === 'linux')('a folder is picked in the system’s own dialog', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dialogs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\ncase "$*" in *--directory*) echo '${folder}' ;; esac\n`, {
    mode: 0o755,
  })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  const dialogs = createDialogs({
    headless: false,
    scriptedUser: createScriptedUser(),
    own: null,
    systemId: () => null,
  })
  expect(await dialogs.openDialog(null, { folder: true })).toEqual([folder])
})
