/*
 * Gives each test file a shell in a fresh temporary folder, with helpers for bridge scripts and
 * HTML answers. `end` must be awaited, since it stops the shell and then removes the folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import type { BridgeHost } from '../index.ts'
import { type ChromiumShellOptions, createChromiumShell } from './index.ts'

/** Starts a shell with the scheme `app` for a test file. */
export async function startShell(options: Partial<ChromiumShellOptions> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'shell-test-'))
  // `shell.exit` finishes with `process.exit`, which would end the test runner too. `end`
  // therefore restores the real function after the shell's exit.
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never)
  const shell = createChromiumShell({
    program: { packaged: false, executable: process.execPath, entry: null, resources: folder },
    headless: true,
    ...options,
  })
  shell.setUserData(join(folder, 'data'))
  shell.declareScheme('app')
  await shell.ready()
  let bridges = 0
  return {
    shell,
    folder,
    /** Writes a bridge script in the form of a built one, and returns its path. */
    bridge(script: (host: BridgeHost) => void) {
      const file = join(folder, `bridge-${bridges++}.js`)
      // The function is written as its source text, so it can't use variables from the test around
      // it.
      writeFileSync(file, `var bridge = ${script}`)
      return file
    },
    async end() {
      await shell.exit(0)
      exit.mockRestore()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export const bounds = { x: 40, y: 30, width: 900, height: 600 }

export const html = (body: string, headers: Record<string, string> = {}) =>
  new Response(`<!doctype html><meta charset="utf-8">${body}`, { headers: { 'content-type': 'text/html', ...headers } })
