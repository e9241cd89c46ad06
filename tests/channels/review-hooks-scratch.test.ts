/*
 * Keeps one signed-in program open and runs the commands put into a directory, until a stop file
 * appears there. Each command gets the program and two helpers, and its log, return value or error
 * goes into a result file, so a failing command doesn't end the loop. The test's timeout limits
 * the session to 50 minutes.
 */
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { test } from 'vitest'
import { savePicture, takePictures } from '../tools/pictures.ts'
import { hurriedClock } from '../support/moves.ts'
import { startProgram } from '../support/program.ts'

test('scratch', { timeout: 3_000_000 }, async () => {
  const program = await startProgram({ clock: hurriedClock() })
  await program.signIn()
  program.page.setDefaultTimeout(15_000)
  const shot = async (name: string) => {
    const lines: string[] = []
    await takePictures(program, undefined, (picture, width, faults) => {
      const path = `/tmp/review-hooks/${name}-${width}.png`
      savePicture(path, picture)
      lines.push(path, ...faults.map(each => `  ${each}`))
    })
    return lines.join('\n')
  }
  const dir = '/tmp/review-hooks'
  writeFileSync(`${dir}/ready`, '')
  for (;;) {
    if (existsSync(`${dir}/stop`)) break
    if (existsSync(`${dir}/cmd.js`)) {
      const code = readFileSync(`${dir}/cmd.js`, 'utf8')
      // Removed before it is run, so the next round doesn't run the same command again.
      rmSync(`${dir}/cmd.js`)
      const out: string[] = []
      const log = (...all: unknown[]) => out.push(all.map(each => (typeof each === 'string' ? each : JSON.stringify(each))).join(' '))
      try {
        const run = new Function('program', 'page', 'cloud', 'shot', 'log', `return (async () => {${code}})()`)
        const value = await run(program, program.page, program.cloud, shot, log)
        if (value !== undefined) log(value)
      } catch (error) {
        log('ERROR', String(error).slice(0, 1500))
      }
      // Written under another name and then renamed, so a reader waiting for `out` doesn't find it
      // half written.
      writeFileSync(`${dir}/out.tmp`, out.join('\n'))
      renameSync(`${dir}/out.tmp`, `${dir}/out`)
    }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  rmSync(`${dir}/stop`)
  await program.stop()
})
