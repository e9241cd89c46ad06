import { rmSync } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { messageOf } from '#common/failure.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { renderCard } from './render.ts'

const MOST_MS = 30_000

const say = (stream: Writable, line: string) => new Promise<void>(done => stream.write(`${line}\n`, () => done()))

/** Entry point of the program when it renders a single product card. It prints the outcome and exits. */
export async function run(shell: DesktopShell, requestFile: string | undefined): Promise<never> {
  shell.stayWithoutWindows()
  let folder = ''
  // The browser uses this folder until it has exited.
  const tidy = () => folder && rmSync(folder, { recursive: true, force: true })
  process.once('exit', tidy)
  // Ends a hanging renderer; the caller reads the exit code.
  const limit = setTimeout(() => {
    process.off('exit', tidy)
    process.exit(1)
  }, MOST_MS)
  let code = 1
  try {
    folder = await mkdtemp(join(shell.folders.temp, 'morvia-card-'))
    shell.setUserData(folder)
    await shell.ready()
    await say(process.stdout, JSON.stringify(await renderCard(shell, requestFile ?? '')))
    code = 0
  } catch (error) {
    await say(process.stderr, messageOf(error))
  }
  clearTimeout(limit)
  return shell.exit(code)
}
