/*
 * Compares the start to first paint with and without an updatable interface, on one local cloud
 * that serves all starts. Both kinds alternate, so that a change in the machine's speed reaches
 * both medians.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createLocalCloud } from '#platform/cloud/index.ts'
import { samples, startProgram } from '../support/program.ts'
import { median, ms, type Rows } from '../tools/measures.ts'
import { firstPaint, UNSEEN_MS } from './program.ts'

const ROUNDS = 7

/** What an updatable interface adds to a start: choosing the revision and verifying every file. */
export async function rows(): Promise<Rows> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-bench-'))
  const cloud = await createLocalCloud({ folder: join(folder, 'cloud'), samples })
  // Starts that get this file's path in their environment run with updates turned off; the others
  // get no such setting.
  const off = join(folder, 'off.json')
  writeFileSync(off, JSON.stringify({ enabled: false }))

  async function start(env: Record<string, string>): Promise<number> {
    // A new home for every start, so nothing stored by an earlier one can shorten it.
    const home = mkdtempSync(join(folder, 'home-'))
    const started = Date.now()
    const program = await startProgram({ home, cloud, env, unseen: UNSEEN_MS })
    const painted = await firstPaint(program.page)
    await program.stop()
    // Both times have to come from the same clock, here Date.now().
    return painted - started
  }
  const remote: number[] = []
  const plain: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    plain.push(await start({ MORVIA_WEB_CANDIDATE_CONFIG: off }))
    remote.push(await start({}))
  }
  await cloud.close()
  rmSync(folder, { recursive: true, force: true })
  return {
    'start to first paint': {
      measured: ms(median(remote)),
      beside: `${ms(median(plain))} (an interface without updates)`,
      ratio: (median(remote) / median(plain)).toFixed(2),
      aim: 'at most 1.1',
    },
  }
}
