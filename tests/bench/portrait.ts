import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { samples, startProgram } from '../support/program.ts'
import { median, ms, type Rows } from '../tools/measures.ts'

const ROUNDS = 5
const config = { preset: 'natural', smooth: 60, whiten: 40, clarity: 20 }

/** The first preview of a video starts the portrait scripts; the second one finds them running. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  const film = join(program.home, 'shop.mp4')
  copyFileSync(join(samples, 'shop.mp4'), film)

  async function preview(sourceId: string, seconds: number) {
    const started = performance.now()
    await program.call('portraitPreview', { sourceId, config, seconds })
    return performance.now() - started
  }
  const [firsts, seconds]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    await program.dialogs.answer('open', [film])
    // Choosing a video again ends the scripts of the last one.
    const { id } = (await program.call('portraitChoose')) as { id: string }
    firsts.push(await preview(id, 1))
    seconds.push(await preview(id, 2))
  }
  await program.stop()
  const [first, second] = [median(firsts), median(seconds)]
  return {
    'a second portrait preview': {
      measured: ms(second),
      beside: `${ms(first)} (the first)`,
      ratio: (second / first).toFixed(2),
      aim: 'less than 1',
    },
  }
}
