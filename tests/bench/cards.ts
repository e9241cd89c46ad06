/*
 * Times the card script on a padded photo and sets its median against that of the program's bare
 * start. Each round stops the started program before the script runs, and the script's files stay
 * in one temporary folder until the end.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runCardScript } from '../helper/card-script.ts'
import { samples, startProgram } from '../support/program.ts'
import { median, ms, type Rows } from '../tools/measures.ts'

const ROUNDS = 5

/** Making a product card with a photo of 2 MB, from the command to the finished file. */
export async function rows(): Promise<Rows> {
  const folder = mkdtempSync(join(tmpdir(), 'morvia-cards-'))
  const imagePath = join(folder, 'photo.jpg')
  // Padding after the end of a JPEG is ignored.
  writeFileSync(imagePath, Buffer.concat([readFileSync(join(samples, 'photo.jpg')), Buffer.alloc(2_000_000)]))
  const starts: number[] = []
  const cards: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const began = performance.now()
    const program = await startProgram()
    starts.push(performance.now() - began)
    await program.stop()

    const asked = performance.now()
    const request = { title: '今早摘的桃', price: '39 元/盒', imagePath, outputPath: join(folder, `${round}.png`) }
    const { code, said } = await runCardScript(join(folder, 'card.json'), request, folder)
    // A failed run ends the benchmark with what the script said, as its time would mean nothing.
    if (code !== 0) throw new Error(said)
    cards.push(performance.now() - asked)
  }
  rmSync(folder, { recursive: true, force: true })
  // With a start of 2 s and a card of 3 s the ratio is 1.50.
  const [card, start] = [median(cards), median(starts)]
  return {
    'a product card with a photo of 2 MB': {
      measured: ms(card),
      beside: `${ms(start)} (the program’s own start)`,
      ratio: (card / start).toFixed(2),
      aim: 'at most 2',
    },
  }
}
