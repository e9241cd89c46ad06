/*
 * Compiles a C program, lets it write its pictures as BMP files into a temporary folder, and
 * converts each of them to WebP in the assets folder. The paths are relative, so it has to run
 * from the project's root.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, parse } from 'node:path'
import { loadPicture, newSheet, webpOf } from '#platform/cloud/studio/painter.ts'

const folder = 'common/assets/posters'

/** The pictures of the local cloud's posters. Needs cc; SAMPLES (a pixel) trades time for smoothness. */
export default async function draw() {
  const work = mkdtempSync(join(tmpdir(), 'posters-'))
  try {
    const trace = join(work, 'trace')
    // `-march=native` ties the program to this machine's processor, which does no harm as it is
    // built anew each time and deleted with the folder.
    const options = ['-O3', '-ffast-math', '-march=native', '-fopenmp', '-lm']
    execFileSync('cc', ['art/posters/trace.c', ...options, '-o', trace], { stdio: 'inherit' })
    execFileSync(trace, [work, process.env.SAMPLES ?? '24', '1'], { stdio: 'inherit' })
    mkdirSync(folder, { recursive: true })
    for (const file of readdirSync(work).filter(name => name.endsWith('.bmp'))) {
      const picture = await loadPicture(join(work, file))
      const pen = await newSheet(picture.width, picture.height)
      pen.drawImage(picture, 0, 0)
      writeFileSync(join(folder, `${parse(file).name}.webp`), await webpOf(pen, 82))
    }
  } finally {
    // Removes the program and the large BMP files, even when compiling or tracing fails.
    rmSync(work, { recursive: true })
  }
}
