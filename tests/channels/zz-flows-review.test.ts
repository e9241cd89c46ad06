/*
 * Keeps a hurried program open and runs the scripts that are put at /tmp/rf/cmd.js, one after
 * another, until /tmp/rf/stop exists. Each run leaves its log and its error, if there was one, in
 * /tmp/rf/out. It runs only with REVIEW_FLOWS set.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { test } from 'vitest'
import { startHurried } from '../support/moves.ts'
import * as moves from '../support/moves.ts'
import * as measures from '../tools/measures.ts'
import * as pictures from '../tools/pictures.ts'
import * as factories from '#common/channels/flows/factories.ts'

test.runIf(process.env.REVIEW_FLOWS)('review', { timeout: 3_000_000 }, async () => {
  const program = await startHurried()
  // Tells that commands can come. The folder has to exist, since writing doesn't create it.
  writeFileSync('/tmp/rf/ready', '1')
  const AsyncFunction = (async () => {}).constructor as any
  // Later spreads win where names repeat; `state` keeps values from one script to the next.
  const scope: any = { program, page: program.page, cloud: program.cloud, ...moves, ...measures, ...pictures, ...factories, state: {} }
  while (!existsSync('/tmp/rf/stop')) {
    if (existsSync('/tmp/rf/cmd.js')) {
      const code = readFileSync('/tmp/rf/cmd.js', 'utf8')
      // Removed before it runs, so a script runs once even if it throws.
      rmSync('/tmp/rf/cmd.js')
      const lines: string[] = []
      const log = (...v: any[]) => lines.push(v.map(x => typeof x === 'string' ? x : JSON.stringify(x, null, 1)).join(' '))
      try {
        const names = Object.keys(scope)
        await new AsyncFunction(...names, 'log', code)(...names.map(n => scope[n]), log)
      } catch (e: any) { lines.push('ERR ' + (e?.stack ?? e)) }
      writeFileSync('/tmp/rf/out', lines.join('\n'))
    }
    await new Promise(r => setTimeout(r, 100))
  }
  await program.stop()
})
