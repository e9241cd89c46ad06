// Runs the project's own commands, several at once where they don't wait for each other.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { root } from './setup.mjs'

/** Run with Node instead of npm's commands: on Windows those need a shell, which would split paths with spaces. */
const PROGRAMS = { biome: '@biomejs/biome/bin/biome', tsc: 'typescript/bin/tsc', vitest: 'vitest/vitest.mjs' }

/** Runs a command, prints its output in one piece at the end, and resolves to whether it succeeded. */
function run([name, ...args]) {
  return new Promise(resolve => {
    const started = performance.now()
    const child = spawn(process.execPath, [join(root, 'node_modules', PROGRAMS[name]), ...args], {
      cwd: root,
      env: { ...process.env, ...(process.stdout.isTTY ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' }) },
    })
    const output = []
    child.stdout.on('data', part => output.push(part))
    child.stderr.on('data', part => output.push(part))
    child.on('error', error => output.push(Buffer.from(`${error.message}\n`)))
    child.on('close', code => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? '✓' : '✗'} ${[name, ...args].join(' ')} (${seconds} s)`)
      process.stdout.write(Buffer.concat(output))
      resolve(code === 0)
    })
  })
}

/** Runs all commands in parallel. Resolves to whether all of them succeeded. */
export async function succeed(...commands) {
  const outcomes = await Promise.all(commands.map(run))
  return !outcomes.includes(false)
}

/** The same, but exits when one fails. */
export async function all(...commands) {
  if (!(await succeed(...commands))) process.exit(1)
}

export const checks = [
  ['biome', 'check', '--error-on-warnings', '.'],
  ['tsc', '-p', '.'],
  ['tsc', '-p', 'ui'],
  ['tsc', '-p', 'ui/helper/chat'],
  ['tsc', '-p', 'tests'],
  ['vitest', 'run', '--project', 'unit'],
]
