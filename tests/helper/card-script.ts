/*
 * Runs the product image script in a child process under the same Node executable and returns its
 * exit code with its trimmed output, or its error output if it failed.
 */
import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { dist } from '../support/program.ts'

const script = 'main/helper/host/plugins/merchant-advisor/skills/merchant-product-image/scripts/render-card.mjs'

/** Runs the skill's script on a request, as the helper's shell commands do. */
export async function runCardScript(file: string, request: object, temporary: string) {
  writeFileSync(file, JSON.stringify(request))
  const env = {
    ...process.env,
    TMPDIR: temporary,
    MORVIA_DESKTOP_EXECUTABLE: process.execPath,
    MORVIA_DESKTOP_APP_ENTRY: join(process.cwd(), dist, 'program.cjs'),
  }
  const child = spawn(process.execPath, [script, file], { env, stdio: ['ignore', 'pipe', 'pipe'] })
  const ended = new Promise<number | null>(resolve => child.on('close', resolve))
  // Both streams are read while the child runs, since a full pipe would block it before it could
  // close.
  const [output, trouble, code] = await Promise.all([text(child.stdout), text(child.stderr), ended])
  // A child ended by a signal has the code null and so counts as failed.
  return { code, said: (code === 0 ? output : trouble).trim() }
}
